import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { LinkState } from '@tevu/contracts/link-state';
import { expect, test } from 'vitest';
import { agentRecord } from '../turns/testing/scripted-turns.ts';
import { AgentEvents } from './agent-events.ts';
import { LinkRecoveries } from './link-recoveries.ts';

test('an outage that has ended is told to the chats whose work it held up', () => {
  const events = new AgentEvents();
  const waiting = new Set<string>();
  const agents = ['ann', 'ben'].map((id) => agentRecord(id, { threadId: `chat-of-${id}` }));
  const recoveries = new LinkRecoveries({
    events,
    agents: { list: () => agents as never },
    mailbox: { hasUnfinishedDelivery: (id) => waiting.has(id) },
  });
  const told: AgentEvent[] = [];
  events.subscribe((event) => event.type === 'link-recovery' && told.push(event));
  const show = (modelLink?: LinkState) =>
    events.emit({ type: 'status', status: { providers: [{ id: 'claude', ...(modelLink && { modelLink }) }] } } as never);
  const about = { layer: 'model', subject: 'Claude', reason: 'network', reference: null } as const;
  const down: LinkState = { phase: 'reconnecting', ...about, attempt: 1, of: 3, nextInSec: null, since: 1000 };
  const up: LinkState = { phase: 'recovered', layer: 'model', subject: 'Claude' };

  for (const state of [down, up, undefined]) show(state);
  expect(told).toEqual([]);

  show(down);
  waiting.add('ann');
  for (const state of [down, up, up, undefined]) show(state);
  const targets = [{ agentId: 'ann', threadId: 'chat-of-ann' }];
  expect(told).toMatchObject([{ providerId: 'claude', subject: 'Claude', startedAt: 1000, targets }]);
  expect(recoveries.of('ann', 'chat-of-ann')).toMatchObject([{ targets }]);
  expect(recoveries.of('ben', 'chat-of-ben')).toEqual([]);
});
