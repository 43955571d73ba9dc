/*
 * Checks the decoders for friend and group messages, profiles, notifications and work requests.
 * Most cases start from a small valid object, spread one change over it and look at what comes
 * out. Two outcomes are told apart throughout: an optional part that cannot be read is dropped and
 * the rest survives, while a broken required field, or an unknown key in something the person
 * sends, throws. The fixtures at the top are shared by several tests, so a change to one of them
 * shifts many expectations.
 */
import { describe, expect, it } from 'vitest';
import {
  decodeSocialGroup,
  decodeSocialGroupSendInput,
  decodeSocialGroupUpdateInput,
  decodeSocialNotificationState,
  decodeSocialSendInput,
} from './social-groups.ts';
import { decodeSocialEnvelope, isSocialReactionEmoji, readSocialGuestCall } from './social-messages.ts';
import {
  decodeSocialMe,
  decodeSocialProfileInput,
  decodeSocialSharedModel,
  hasSocialNickMention,
  socialModelLabel,
} from './social-profiles.ts';
import { decodeSocialWorkRequestState, decodeSocialWorkReviewInput, decodeSocialWorkTrustRule } from './social-work.ts';

const uuid = '3f2b8c1e-5d4a-4b6c-8d7e-9f0a1b2c3d4e';
/**
 * The smallest readable message. It is also the expected result wherever an added block is
 * dropped.
 */
const envelope = { v: 1, id: 'm', text: 'Hi', files: [], senderAccountId: null };
/**
 * The server in the link and serverId must name the same server; a case below breaks just that.
 */
const invite = {
  inviteUrl: 'tevu://join?api=x&server=s1&fingerprint=f&invite=t',
  serverId: 's1',
  projectId: 'p',
  hostName: 'Host',
  projectName: 'Project',
  role: 'editor',
  canRun: true,
  expiresAt: '2026-01-01T00:00:00Z',
  grant: 'g'.repeat(43),
};
/**
 * Its target is the account that the sending tests write to. A model of null must be spelled out,
 * as leaving the key undefined makes the request unreadable.
 */
const work = {
  requestId: uuid,
  targetAccountId: 'ada',
  model: null,
  task: 'Look',
  contextMessageIds: ['m'],
  mode: 'agent-reply',
};

describe('a message', () => {
  it('keeps the blocks that fit', () => {
    const full = {
      ...envelope,
      format: 'markdown',
      reactions: [{ accountId: 'a', emoji: '👍🏽' }],
      projectInvite: invite,
      workRequest: work,
    };
    // Unknown keys disappear both on the message and inside its work request, so a newer sender
    // stays readable.
    expect(decodeSocialEnvelope({ ...full, newer: 1, workRequest: { ...work, newer: 1 } })).toEqual(full);
    // The older spelling with underscores is moved to the current key and does not remain beside
    // it.
    expect(decodeSocialEnvelope({ ...envelope, reply_to_message_id: 'old' })).toEqual({ ...envelope, replyToMessageId: 'old' });
  });

  // Each row spoils one optional block. The result must equal the bare envelope: the block is
  // gone, nothing is thrown and the text stays.
  it.each([
    ['an invitation to another server', { projectInvite: { ...invite, serverId: 's2' } }],
    ['an invitation under a disguised name', { projectInvite: { ...invite, hostName: 'Ho\u202Est' } }],
    [
      'an agent without a name',
      { agentReply: { invocationId: null, agent: { ownerAccountId: 'a', agentPublicId: 'b', name: ' ' } } },
    ],
    ['a reply to two messages', { workRequest: { ...work, contextMessageIds: ['a', 'b'] } }],
    ['a wish for a model without the key', { workRequest: { ...work, model: undefined } }],
  ])('loses %s, and keeps its text', (_name, block) => expect(decodeSocialEnvelope({ ...envelope, ...block })).toEqual(envelope));

  // Fields of the envelope itself are not dropped like blocks; a wrong one refuses the whole
  // message.
  it.each([
    ['of a group that it does not name', { v: 2 }],
    ['of a version that is text', { v: '1' }],
    ['with a broken file', { files: [{ id: 'f', name: 'a', size: -1, sha256: '' }] }],
  ])('is refused: one %s', (_name, change) =>
    expect(() => decodeSocialEnvelope({ ...envelope, ...change })).toThrow(/^Invalid /),
  );

  // One visible emoji can consist of several code points, joined or followed by a variation
  // selector, so counting characters would not do.
  it.each(['👍', '❤️', '👩‍💻'])('may be answered with %s', (value) => expect(isSocialReactionEmoji(value)).toBe(true));
  // The digit is here because Unicode gives digits the Emoji property too; a test for that
  // property alone would accept it.
  it.each(['', 'a', '👍👍', '1'])('may not be answered with %j', (value) => expect(isSocialReactionEmoji(value)).toBe(false));

  // The nick is passed with a space, an at sign and capitals, which must not matter. A mention
  // counts only as a whole word: a longer nick, an accented letter after it, or a letter, slash or
  // second at sign before it rules it out.
  it.each([
    ['Ask @Ada_L!', true],
    ['Ask @ada_lovelace', false],
    ['mail me@ada_l', false],
    ['x/@ada_l', false],
    ['@ada_lé', false],
    ['@@ada_l', false],
  ])('calls its reader: %s', (text, called) => expect(hasSocialNickMention(text, ' @ADA_L')).toBe(called));

  // An unreadable call gives undefined instead of an error, here for an unknown reason and for an
  // empty name.
  it('forgets a stored call that cannot be read', () => {
    const call = { agentId: 'a', name: 'Scout', status: 'failed' };
    expect(readSocialGuestCall({ ...call, reason: 'no-answer' })).toEqual({ ...call, reason: 'no-answer' });
    expect(readSocialGuestCall({ ...call, reason: 'bored' })).toBeUndefined();
    expect(readSocialGuestCall({ ...call, name: '', status: 'answering' })).toBeUndefined();
  });
});

describe('sending', () => {
  const send = { accountId: 'ada', text: 'Hi', workRequest: work };
  it('asks only the person it writes to', () => {
    expect(decodeSocialSendInput(send)).toEqual(send);
    expect(() => decodeSocialSendInput({ ...send, accountId: 'bo' })).toThrow('Invalid workRequest.');
    // Sending is stricter than reading: the extra key that is dropped from a received work request
    // is refused here.
    expect(() => decodeSocialSendInput({ ...send, workRequest: { ...work, extra: 1 } })).toThrow('Invalid workRequest.');
    // An empty text is allowed, and a group may carry a request for ada since there is no single
    // recipient to compare.
    expect(decodeSocialGroupSendInput({ groupId: 'g', text: '', workRequest: work }).workRequest).toEqual(work);
    expect(() => decodeSocialGroupSendInput({ groupId: 'g', text: '', fileIds: Array(11).fill('f') })).toThrow(
      'Invalid fileIds.',
    );
  });

  it('reads groups and people of older and newer services', () => {
    const person = { accountId: 'a', nick: 'a', displayName: 'A', avatar: null };
    const group = { id: 'g', name: 'G', ownerId: 'a', rev: 1, createdAt: '' };
    // Shows two repairs at once: 25 members are cut to 20, and the unreadable workRequests value
    // is dropped without losing the person.
    const read = decodeSocialGroup({ ...group, members: Array(25).fill({ ...person, workRequests: 'yes' }) });
    expect(read).toEqual({ ...group, avatar: null, members: Array(20).fill(person) });
    const me = { accountId: 'a', email: null, suggestedName: null, suggestedAvatar: null, profile: null };
    // A missing shareModel is read as true.
    expect(decodeSocialMe(me)).toEqual({ ...me, shareModel: true });
    expect(decodeSocialSharedModel({ shareModel: true, model: '  ' })).toEqual({ shareModel: true, model: null });
    // The limit counts code points, not string length: 320 emoji pass with a length of 640, while
    // 321 plain letters fail.
    expect(decodeSocialProfileInput({ nick: 'a', displayName: 'A', bio: '😀'.repeat(320) }).bio).toHaveLength(640);
    expect(() => decodeSocialProfileInput({ nick: 'a', displayName: 'A', bio: 'b'.repeat(321) })).toThrow('Invalid bio.');
    expect(() => decodeSocialGroupUpdateInput({ groupId: 'g' })).toThrow('Invalid group update.');
    expect(decodeSocialGroupUpdateInput({ groupId: 'g', avatar: null })).toEqual({ groupId: 'g', avatar: null });
  });

  it('notifies of nothing that a page did not spell right', () => {
    const state = {
      ownerId: 'a',
      enabled: true,
      showText: true,
      muted: ['friend:b'],
      unread: 0,
      requests: 0,
      names: { b: 'Bo' },
      groups: {},
    };
    expect(decodeSocialNotificationState(state)).toEqual(state);
    // The error names the field that failed, and the whole state is refused, not just the one
    // entry.
    expect(() => decodeSocialNotificationState({ ...state, muted: ['enemy:b'] })).toThrow('Invalid muted.');
  });
});

describe('work for a friend', () => {
  const state = {
    id: uuid,
    chat: { kind: 'friend', id: 'ada' },
    requesterAccountId: 'bo',
    targetAccountId: 'ada',
    requestMessageId: 'm',
    state: 'failed',
    rev: 1,
    updatedAt: '2026-01-01T00:00:00Z',
  };
  it('keeps its state when a detail is wrong', () => {
    const estimate = { minUsd: 2, maxUsd: 1, basis: 'api' };
    // Three details are wrong: free text as the reason of a failure, a minimum above the maximum,
    // and a step of 81 characters. They vanish and the state remains.
    expect(decodeSocialWorkRequestState({ ...state, reason: 'my own words', estimate, step: 's'.repeat(81) })).toEqual(state);
    // The same free text is kept once the state is declined, so what a reason may say depends on
    // the state.
    expect(decodeSocialWorkRequestState({ ...state, state: 'declined', reason: 'my own words' }).reason).toBe('my own words');
    // The revision is no mere detail: 0 refuses the whole state.
    expect(() => decodeSocialWorkRequestState({ ...state, rev: 0 })).toThrow('Invalid work request state.');
  });

  it('runs by exact rules only', () => {
    const model = { provider: 'codex', id: 'm', providerAccountId: null };
    // Sits exactly on both upper limits, 100 a day and 1000 dollars, so the first two changes
    // below go just past them.
    const rule = {
      ruleId: 'r',
      peerAccountId: 'bo',
      chat: state.chat,
      agentId: 'a',
      model,
      maxPerDay: 100,
      maxEstimateUsd: 1000,
      reviewBeforeSend: true,
      createdAt: '2026-01-01',
    };
    expect(decodeSocialWorkTrustRule(rule)).toEqual(rule);
    // Nothing is dropped or repaired in a rule; even an unknown key, on the rule or within its
    // model, refuses it.
    for (const change of [
      { maxPerDay: 101 },
      { maxEstimateUsd: 1000.5 },
      { model: undefined },
      { model: { ...model, x: 1 } },
      { x: 1 },
    ]) {
      expect(() => decodeSocialWorkTrustRule({ ...rule, ...change })).toThrow(/^Invalid /);
    }
    // Editing without the new text is refused, and the error names the missing field.
    expect(() => decodeSocialWorkReviewInput({ requestId: uuid, action: 'edit' })).toThrow('Invalid text.');
  });
});

// The family is put in front unless the model already carries it, in whatever case. Runs of spaces
// shrink to one, a blank name or a control character gives null, and 100 characters are cut to 80.
it.each([
  ['Claude', ' claude-sonnet ', 'claude-sonnet'],
  ['GPT', '5  mini', 'GPT 5 mini'],
  ['GPT', '  ', null],
  ['GPT', '5\u0007', null],
  ['', 'x'.repeat(100), 'x'.repeat(80)],
])('friends see the model "%s" "%s" as %s', (family, model, label) => {
  expect(socialModelLabel(family, model)).toBe(label);
});
