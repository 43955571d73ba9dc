import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { AgentRuntimeSnapshot } from '@tevu/contracts/runtime-snapshot';
import { emptySidebarLayout } from '@tevu/contracts/sidebar-layout';
import { expect, test } from 'vitest';
import { visibleProjectEvent } from './space-view.ts';

const owned: Record<string, readonly string[]> = { agent: ['ann'], channel: ['news'], thread: ['chat'] };
const scope = {
  context: { hostId: 'local', spaceId: 'garden', principalId: 'me' },
  owns: (kind: string, id: string) => owned[kind]?.includes(id) ?? false,
  resourceIds: (kind: string) => new Set(owned[kind]),
};
const place = { agentId: 'ann', threadId: 'chat', turnId: 'turn' };
const elsewhere = [
  { ...place, agentId: 'ben' },
  { ...place, threadId: 'foreign' },
];
const snapshot: AgentRuntimeSnapshot = {
  agents: [],
  activeTurns: [place, ...elsewhere],
  work: [],
  latestMessages: [],
  attentionComplete: true,
  pendingPrompts: [],
  pendingApprovals: [],
  pendingBrowserTakeovers: [],
  failedTurns: [{ agentId: 'ben', turnId: 'turn' }],
};
const layout = { ...emptySidebarLayout(), agentAssignments: { ann: 's', ben: 's' }, agentOrder: ['ben', 'news', 'ann'] };

test.each<[string, AgentEvent, AgentEvent | null]>([
  [
    'a snapshot',
    { type: 'runtime-snapshot', snapshot },
    { type: 'runtime-snapshot', snapshot: { ...snapshot, activeTurns: [place], failedTurns: [] } },
  ],
  [
    'a layout',
    { type: 'sidebar-layout-changed', layout },
    { type: 'sidebar-layout-changed', layout: { ...layout, agentAssignments: { ann: 's' }, agentOrder: ['news', 'ann'] } },
  ],
  ['a foreign agent', { type: 'memories-changed', agentId: 'ben' }, null],
  ['a foreign channel', { type: 'channels-changed', channelId: 'sport', revision: 1 }, null],
  ['a pin in a foreign task', { type: 'message-pins-changed', ownerId: 'ben:thread:1' }, null],
])('a window of one space does not hear of %s', (_name, event, expected) => {
  expect(visibleProjectEvent(event, scope)).toEqual(expected);
});

test.each<AgentEvent>([
  { type: 'turn-started', ...place, origin: 'user' },
  { type: 'message-pins-changed', ownerId: 'ann:thread:1' },
  { type: 'channels-changed', channelId: 'news', revision: 1 },
  { type: 'error', code: 'provider', message: 'gone' },
  { type: 'vault-changed' },
])('it hears of its own and of what is for all: $type', (event) => {
  expect(visibleProjectEvent(event, scope)).toBe(event);
});
