/*
 * Checks the order of precedence behind the sidebar's agent marks. The first test lays a few
 * activity fields over an empty base and compares the state of agent 'a'; most cases set two
 * competing facts to show which one wins. The second feeds overlapping requests of four agents to
 * agentWaits and checks the single wait that remains for each.
 */
import type { QueueDelivery } from '@tevu/contracts/queue';
import { expect, it } from 'vitest';
import type { Turns } from '../conversation/turns.ts';
import { type AgentActivity, agentWaits, sidebarAgentState } from './agent-states.ts';

/**
 * An agent without any activity. Cases override whole fields of it, so a case names only what
 * matters to it.
 */
const nothing: AgentActivity = {
  waits: new Map(),
  activeTurns: {},
  queues: {},
  failedTurns: {},
  // Undefined means that no message is starting; another value would count as work.
  startingMessage: () => undefined,
  usageLimits: {},
  unreadReplies: {},
  recentReplies: {},
  withHelpers: new Set(),
};
/** Messages of routines in the agent's queue. */
const routines = (...deliveries: [status: QueueDelivery['status'], turnId?: string][]) => ({
  queues: {
    a: {
      agentId: 'a',
      deliveries: deliveries.map(([status, turnId = null]) => ({ status, turnId, sender: { kind: 'routine' } }) as QueueDelivery),
    } as AgentActivity['queues'][string],
  },
});

// In the running routine case the agent also has an active turn 'u', so the routine must win over
// plain work as well as over the failures. In the next case three deliveries failed, but only the
// two of turn 't' match the last failed turn, so the count is 2 and 'old' is left out.
it.each<[what: string, activity: Partial<AgentActivity>, expected: object | null]>([
  ['nothing', {}, null],
  ['a wait before everything', { waits: new Map([['a', { reason: 'approval' }]]), activeTurns: { a: 't' } }, { kind: 'waiting' }],
  ['work before what is unread', { activeTurns: { a: 't' }, unreadReplies: { a: 2 } }, { kind: 'working' }],
  ['a limit', { usageLimits: { a: { resetsAt: 5 } }, failedTurns: { a: 't' } }, { kind: 'limited', resetsAt: 5 }],
  ['a failure before what is unread', { failedTurns: { a: 't' }, unreadReplies: { a: 2 } }, { kind: 'failed' }],
  ['what is unread', { unreadReplies: { a: 2 }, recentReplies: { a: true } }, { kind: 'unread', count: 2 }],
  ['an answer', { recentReplies: { a: true } }, { kind: 'responded' }],
  [
    'a running routine before failed ones',
    { ...routines(['running'], ['failed', 't'], ['failed', 't']), activeTurns: { a: 'u' }, failedTurns: { a: 't' } },
    { kind: 'routine', phase: 'running', count: 1 },
  ],
  [
    'failed routines of the turn that failed last',
    { ...routines(['failed', 't'], ['failed', 't'], ['failed', 'old'], ['queued']), failedTurns: { a: 't' } },
    { kind: 'routine', phase: 'failed', count: 2 },
  ],
  ['a routine that waits', routines(['failed', 'old'], ['queued']), { kind: 'routine', phase: 'queued', count: 1 }],
])('shows %s', (_what, activity, expected) => {
  const state = sidebarAgentState('a', { ...nothing, ...activity });
  // Null needs its own check, since toMatchObject compares objects. The other cases list only the
  // fields they care about.
  if (expected === null) expect(state).toBeNull();
  else expect(state).toMatchObject(expected);
});

// Agent 'a' has its takeover listed first and still gets the question, so kind decides, not
// position. For 'b' the takeover beats the approval. The prompt of 'c' is already submitted and
// yields no wait, so its approval counts, with the command 'ls' as detail because the reason is
// null. Agent 'd' has only a delegation approval, which carries no detail.
it('names what the person is asked first: a question, then a takeover, then what is to be allowed', () => {
  const request = (agentId: string, more: object) => ({ requestId: agentId, agentId, ...more });
  const question = { type: 'prompt', questions: [{ question: 'Which one?' }] };
  // The cast allows partial requests: only the fields that agentWaits reads are filled in.
  const waits = agentWaits({
    pendingPrompts: [
      request('a', { type: 'browser-takeover' }),
      request('a', question),
      request('b', { type: 'browser-takeover' }),
      request('c', { ...question, submitted: true }),
    ],
    approvals: [request('b', { reason: 'Publish' }), request('c', { reason: null, command: 'ls' })],
    delegationApprovals: [request('d', {})],
  } as unknown as Turns);
  // Turned into an object for the comparison, so the order of the agents in the map is not tested.
  expect(Object.fromEntries(waits)).toEqual({
    a: { reason: 'question', detail: 'Which one?' },
    b: { reason: 'takeover' },
    c: { reason: 'approval', detail: 'ls' },
    d: { reason: 'approval' },
  });
});
