/*
 * Checks the wording helpers for chat markers against their English texts. Each case hands plain
 * marker data and the shared `t` to one helper and compares the sentence that comes back, so no
 * component is drawn.
 */
import { createFormat } from '@tevu/i18n/format';
import { currentText } from '@tevu/ui/text.tsx';
import { expect, it } from 'vitest';
import type { AgentMessageMarker, ConnectorSendMarker } from '../../model/action-marker.ts';
import { connectorSendReason, counterpartName, formatRangeEnd, routineHistoryLabel } from './marker-words.ts';

const { t } = currentText();
const agents = [{ id: 'faye', name: 'Faye' }];
/**
 * The source `gone` is absent from `agents`, so an incoming message must end in the text for an
 * agent that is no longer available, while an outgoing one looks at its targets only.
 */
const message = (targets: readonly string[], direction: AgentMessageMarker['direction'] = 'outgoing'): AgentMessageMarker => ({
  kind: 'agent-message',
  timestamp: '2026-03-14T09:41:00Z',
  direction,
  messageId: 'm1',
  sourceAgentId: 'gone',
  targetDeliveries: targets.map((agentId) => ({ id: agentId, agentId, status: 'running' })),
  status: 'in-progress',
});

it('names whoever is at the other end', () => {
  expect(counterpartName(message(['faye']), agents, t)).toBe('Faye');
  expect(counterpartName(message(['faye', 'pip']), agents, t)).toBe('2 agents');
  expect(counterpartName(message([]), agents, t)).toBe('0 agents');
  expect(counterpartName(message(['faye'], 'incoming'), agents, t)).toBe('Agent no longer available');
});

// `constructor` is a name that plain objects inherit. It must give the general refusal, just as a
// missing code does, which holds only while the lookup accepts own keys alone.
it.each([
  ['rate_limited', 30, 'too many messages, try again in 30 s'],
  ['rate_limited', undefined, 'too many messages'],
  ['timeout', undefined, 'no connection'],
  ['constructor', undefined, 'the service refused it'],
  [undefined, undefined, 'the service refused it'],
])('explains %s (%s)', (code, retryAfterSeconds, reason) => {
  const send = { kind: 'connector-send', delivery: 'not_sent', code, retryAfterSeconds } as ConnectorSendMarker;
  expect(connectorSendReason(send, t)).toBe(reason);
});

it('tells a run that goes on from one that starts', () => {
  expect([routineHistoryLabel('running', undefined, t), routineHistoryLabel('running', 'needs-attention', t)]).toEqual([
    'Started',
    'Continued',
  ]);
});

// These times carry no zone, so they are read as local time and the days compare alike wherever
// the test runs.
it('names the day of an end only when it is another one', () => {
  const format = createFormat('en', 'en-GB');
  const end = (start: string, at: string) => formatRangeEnd(start, at, t, format);
  expect(end('2026-03-14T09:00:00', '2026-03-14T09:30:00')).toBe('9:30');
  expect(end('2026-03-14T23:00:00', '2026-03-15T00:30:00')).toMatch(/15 Mar 2026/);
  expect(end('2026-03-14T23:00:00', 'soon')).toBe('unknown time');
});
