/*
 * Runs the guards of the island, the dock, team events and the sidebar layout over one table of
 * values to take and one to refuse, then checks project paths. The valid samples at the top are
 * shared by both tables. Many refused rows spread such a sample and change one field, so a sample
 * must itself stay valid for its refusal to prove anything.
 */
import { expect, it } from 'vitest';
import { isBrowserDockAction, isBrowserDockPresentation } from './browser-dock.ts';
import { isDynamicIslandAction, isDynamicIslandPresentation } from './dynamic-island.ts';
import { projectRelativePath } from './projects.ts';
import { emptySidebarLayout, isSidebarLayoutSnapshot } from './sidebar-layout.ts';
import { isTeamRealtimeEvent } from './team-events.ts';

const agent = { id: 'a', name: 'Scout', avatarSeed: 'a', avatarHue: null, avatarUrl: null };
const working = { agent, task: 'Reading', turnId: null };
/**
 * The kind 'group' needs a group name: the same item with a null group is refused, while a null
 * text is fine.
 */
const friend = {
  ownerId: 'o',
  kind: 'group',
  chatId: 'g',
  messageId: 'm',
  sender: { id: 'b', name: 'Bo' },
  group: 'Team',
  text: null,
};
const shown = { serverId: 'local' };
const ofAgent = { serverId: 'local', agentId: 'a' };
/**
 * Idle with the user in control is accepted; switching only the island's control to 'agent' while
 * nothing is working is refused.
 */
const dock = {
  agent: { ...agent, title: '', description: '' },
  agents: [],
  skills: [],
  mcpServers: [],
  draft: { text: '', revision: 0 },
  focusRequest: 0,
  sendShortcut: 'enter',
  working: false,
  deliveries: [],
  hold: null,
  editingDeliveryId: null,
  canSteer: false,
  steerSupported: false,
  canRunAsTask: false,
  island: { kind: 'activity', control: 'user' },
  handoffPending: false,
  canHandoff: true,
};
/**
 * Goes from 'a' to 'b', and the event's memberIds must list them in that order: ['b', 'a'] is
 * refused.
 */
const direct = { id: 'm', threadId: 't', senderMemberId: 'a', recipientMemberId: 'b', text: '', createdAt: '', sequence: 0 };
/**
 * The order names the section next to 'people' and 'unassigned'. The refused row puts a second 's'
 * in place of 'people', so its length stays three and counting entries would not catch it.
 */
const layout = { ...emptySidebarLayout(), sections: [{ id: 's', name: 'Work' }], order: ['s', 'people', 'unassigned'] };

it.each([
  ['an island at work', isDynamicIslandPresentation, { ...shown, mode: 'working', working: [working], moreCount: 2 }],
  ['a message of a group', isDynamicIslandPresentation, { ...shown, mode: 'friend', item: friend, moreCount: 0 }],
  [
    'one answer to one question',
    isDynamicIslandAction,
    { type: 'answer-prompt', ...ofAgent, requestId: 1, answers: { q: ['yes'] } },
  ],
  ['a dock', isBrowserDockPresentation, dock],
  ['a cancelled card', isBrowserDockAction, { type: 'answer-prompt', requestId: 'r', answers: {} }],
  ['a link to a page', isBrowserDockAction, { type: 'open-link', url: 'https://a.example/' }],
  ['a message to a member', isTeamRealtimeEvent, { type: 'team-direct-message', message: direct, memberIds: ['a', 'b'] }],
  ['a layout', isSidebarLayoutSnapshot, layout],
])('takes %s', (_name, test, value) => expect(test(value)).toBe(true));

// Empty answers are refused for the island, though the dock takes them as a cancelled card.
it.each([
  ['a fourth agent at work', isDynamicIslandPresentation, { ...shown, mode: 'working', working: Array(4).fill(working) }],
  [
    'a group without a name',
    isDynamicIslandPresentation,
    { ...shown, mode: 'friend', item: { ...friend, group: null }, moreCount: 0 },
  ],
  [
    'two answers to one question',
    isDynamicIslandAction,
    { type: 'answer-prompt', ...ofAgent, requestId: 1, answers: { q: ['a', 'b'] } },
  ],
  ['no answer at all', isDynamicIslandAction, { type: 'answer-prompt', ...ofAgent, requestId: 1, answers: {} }],
  ['a message of blanks', isDynamicIslandAction, { type: 'send-message', ...ofAgent, text: ' ', clientMessageId: 'c' }],
  ['an agent that does nothing', isBrowserDockPresentation, { ...dock, island: { kind: 'activity', control: 'agent' } }],
  ['a link to a file', isBrowserDockAction, { type: 'open-link', url: 'file:///etc/passwd' }],
  ['a link to another program', isBrowserDockAction, { type: 'open-link', url: 'ssh://a.example' }],
  [
    'a message to oneself',
    isTeamRealtimeEvent,
    { type: 'team-direct-typing', senderMemberId: 'a', recipientMemberId: 'a', typing: true },
  ],
  ['a message to somebody else', isTeamRealtimeEvent, { type: 'team-direct-message', message: direct, memberIds: ['b', 'a'] }],
  ['a layout without its people', isSidebarLayoutSnapshot, { ...layout, order: ['s', 's', 'unassigned'] }],
  ['a chat that stands twice', isSidebarLayoutSnapshot, { ...layout, agentOrder: ['a', 'a'] }],
])('refuses %s', (_name, test, value) => expect(test(value)).toBe(false));

it('keeps a path inside its project', () => {
  // Accepted paths come back unchanged, with doubled or trailing slashes kept. Dots matter only as
  // a whole segment, so '...' and 'a..b' pass.
  for (const path of ['docs/a.md', '', 'a/', 'a//b', '...', 'a..b']) expect(projectRelativePath(path)).toBe(path);
  for (const path of ['/etc', 'C:x', 'c:/x', 'a\\b', './a', 'a/../b', '..', 'a\0', 'a'.repeat(1025)]) {
    // The call is wrapped in a function so that expect can catch what it throws.
    expect(() => projectRelativePath(path)).toThrow('Invalid project path.');
  }
});
