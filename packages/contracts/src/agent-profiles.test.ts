/*
 * Checks how profile drafts are cleaned and refused, and how the requests around them are read: to
 * generate a profile, to save one and to ask a side question. One valid draft is spread into
 * variants for the profile tests. A last test covers the byte budget of an agent's essential
 * memories.
 */
import { describe, expect, it } from 'vitest';
import { decodeAgentProfileDraft, parseGenerateAgentProfile, parseSaveAgentProfile } from './agent-profiles.ts';
import { isAgentMemorySelectionState } from './memories.ts';
import { parseAskSideQuestion } from './side-questions.ts';

/**
 * The spaces around the description make trimming visible, and the absent starterPrompts show that
 * a missing list becomes an empty one.
 */
const draft = { name: 'Ada', title: '', description: ' Plans. ', avatarSeed: 'ada', avatarHue: 30, sectionId: null };

describe('a generated profile', () => {
  it('is cleaned, with a long name cut', () => {
    // The name has 95 letters once trimmed and comes back as 79 letters plus the ellipsis, 80
    // characters in all. Of the prompts, the empty text and the number are dropped and the spaces
    // trimmed; the ten that remain are cut to six, one plan and five x.
    const written = { ...draft, name: `  ${'n'.repeat(95)}`, starterPrompts: ['', 1, ' Plan my week ', ...Array(9).fill('x')] };
    const profile = decodeAgentProfileDraft(written);
    expect(profile.name).toBe(`${'n'.repeat(79)}…`);
    expect(profile.description).toBe('Plans.');
    expect(profile.starterPrompts).toEqual(['Plan my week', 'x', 'x', 'x', 'x', 'x']);
    expect(decodeAgentProfileDraft(draft).starterPrompts).toEqual([]);
  });
  // A description is refused where a name would be cut. The blank name is trimmed to an empty text
  // first and then fails the check for a name.
  it.each([
    ['a long description', { ...draft, description: 'd'.repeat(2500) }],
    ['no name', { ...draft, name: '  ' }],
    ['no record', 'Ada'],
  ])('is refused with %s', (_name, value) => {
    expect(() => decodeAgentProfileDraft(value)).toThrow('The generated profile is invalid. Try revising your prompt.');
  });
});

describe('a request', () => {
  // Repeats go, and the order of first appearance stays: title, name. The empty name is accepted
  // because a draft sent along with a prompt may still be unfinished.
  it('for a profile keeps each locked field once', () => {
    const request = parseGenerateAgentProfile({
      prompt: ' A planner ',
      draft: { ...draft, name: '' },
      locked: ['title', 'name', 'title'],
    });
    expect(request).toMatchObject({ prompt: 'A planner', locked: ['title', 'name'] });
    expect(() => parseGenerateAgentProfile({ prompt: ' ' })).toThrow('Provide a valid profile prompt and draft.');
  });
  it('to save one needs the id of the operation', () => {
    const operationId = 'f3b1c1f0-93ab-4e57-a0c5-1f6a3c2b7d10';
    expect(parseSaveAgentProfile({ operationId, draft }).draft.description).toBe('Plans.');
    // The replacement turns the UUID's version digit from 4 into 1 and leaves the rest alone, so
    // the version is what gets refused.
    expect(() => parseSaveAgentProfile({ operationId: operationId.replace('-4e', '-1e'), draft })).toThrow(
      'Provide a valid reviewed profile.',
    );
  });
  it('for a side answer carries at most 20 earlier turns', () => {
    const ask = (turns: number) => ({
      agentId: 'a',
      question: ' Why? ',
      earlier: Array(turns).fill({ question: 'q', answer: 'a', more: 1 }),
    });
    // Matching length and index 0 checks the count and a sample turn without writing out all
    // twenty.
    expect(parseAskSideQuestion(ask(20))).toMatchObject({
      question: 'Why?',
      earlier: { length: 20, 0: { question: 'q', answer: 'a' } },
    });
    expect(() => parseAskSideQuestion(ask(21))).toThrow('Provide a valid side question.');
  });
});

// The budget is inclusive: 8192 of 8192 bytes passes and 8193 does not. The same memory chosen
// twice is refused even though the byte count fits.
it('keeps essential memories within their budget', () => {
  const choice = { memoryId: 'm', inclusion: 'essential', userControlled: false, revision: 0 };
  const state = { selections: [choice], usedBytes: 8192, budgetBytes: 8192 };
  expect(isAgentMemorySelectionState(state)).toBe(true);
  expect(isAgentMemorySelectionState({ ...state, usedBytes: 8193 })).toBe(false);
  expect(isAgentMemorySelectionState({ ...state, selections: [choice, choice] })).toBe(false);
});
