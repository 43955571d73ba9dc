import type { AgentProfileDraft } from '@tevu/contracts/agent-profiles';
import { expect, test } from 'vitest';
import {
  changedDraftFields,
  createFirstAgentDraft,
  draftFromProfile,
  profileFromDraft,
  uniqueName,
} from './agent-profile-draft.ts';
import { createProfileSubmissions } from './setup/profile-submissions.ts';

const written: AgentProfileDraft = {
  name: 'Atlas',
  title: 'Plans trips',
  description: 'Plan trips.',
  avatarSeed: 'atlas',
  avatarHue: 55,
  sectionId: 'travel',
  starterPrompts: ['Where to?'],
};

test.each([
  ['Atlas', ['atlas ', 'ATLAS 2'], 'Atlas 3'],
  [' Pip ', ['Atlas'], ' Pip '],
  ['a'.repeat(80), ['a'.repeat(80)], `${'a'.repeat(78)} 2`],
])('a new agent gets a name that nobody has: %s', (name, taken, expected) => {
  expect(uniqueName(name, taken)).toBe(expected);
});

test('a profile that is written anew leaves alone what the person changed', () => {
  const before = createFirstAgentDraft(null);
  const after = { ...before, name: 'Atlas', title: 'My guide', starterPrompts: ['Hello'] };
  const changed = changedDraftFields(before, after);
  expect(changed).toEqual(['name', 'title']);
  const draft = draftFromProfile(after, written, changed, ['Atlas']);
  expect(profileFromDraft(draft, 'New agent')).toEqual({ ...written, title: 'My guide' });
  expect(draftFromProfile(before, written, [], ['Atlas']).name).toBe('Atlas 2');
});

test('what is saved again after a lost answer is the same save, unless the person chose another model', () => {
  const submissionOf = createProfileSubmissions();
  const luna = { provider: 'codex', model: 'luna' } as const;
  const sol = { provider: 'codex', model: 'sol' } as const;
  const first = submissionOf(written, luna, false);
  expect(submissionOf({ ...written }, sol, false)).toBe(first);
  const chosen = submissionOf(written, sol, true);
  expect(chosen).toMatchObject({ draft: written, ...sol });
  expect(chosen.operationId).not.toBe(first.operationId);
  expect(submissionOf(written, luna, true)).toBe(first);
  expect(submissionOf({ ...written, title: 'Other' }, luna, true).operationId).not.toBe(first.operationId);
});
