/*
 * Checks the wording, the silence and the request keys of agent notifications. The sample events
 * hold only some of the real fields and are cast to `AgentEvent`, so a field that the code starts
 * to read must be added here too. One table sends events through `bodyOf`, which reduces a
 * notification to its body or null, and a second test compares keys.
 */
import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { ServerNotificationLevel } from '@tevu/contracts/servers';
import { translateFor } from '@tevu/i18n/translate-for';
import { expect, it } from 'vitest';
import { notificationForAgentEvent, notificationRequestKey } from './agent-notifications.ts';

const turn = { agentId: 'otto', threadId: 'chat', turnId: 'turn' };
const question = {
  type: 'prompt',
  requestId: 7,
  ...turn,
  questions: [{ question: '**Which** invoice?' }],
} as unknown as AgentEvent;
const approval = {
  type: 'approval',
  approval: { ...turn, requestId: 'r', kind: 'command', command: 'push --token=secret\n  now', reason: 'Publish' },
} as unknown as AgentEvent;
const done = (more: object = {}) =>
  ({ type: 'turn-completed', ...turn, status: 'completed', origin: 'user', ...more }) as AgentEvent;

const agents = [{ id: 'otto', name: 'Otto', notifications: true, threadId: 'chat' }];
/**
 * The reply has a heading, a list sign, a link and code signs, so one expected sentence covers
 * several replacements at once.
 */
const preview = { reply: '## Done\n\n- All [sums](x) are `right`.', redact: (text: string) => text.replace('secret', '…') };
const bodyOf = (event: AgentEvent, level: ServerNotificationLevel, hasPreview = true, list = agents) =>
  notificationForAgentEvent({
    event,
    level,
    agents: list,
    translate: translateFor('en'),
    preview: hasPreview ? preview : null,
  })?.body ?? null;

// The columns are the row's name, the event, the level, whether previews may show, and the
// expected body, where null means no notification.
it.each([
  ['a question in words', question, 'needs-me', true, 'Which invoice?'],
  ['a question without words', question, 'needs-me', false, 'Has a question'],
  ['a command, masked and on one line', approval, 'needs-me', true, 'Asks to: push --token=… now'],
  ['no command without previews', approval, 'needs-me', false, 'Asks for your approval'],
  ['an answer', done(), 'all', true, 'Done All sums are right.'],
  ['a failed turn', done({ status: 'failed' }), 'all', true, 'Could not start'],
  ['no answer to whom only questions matter', done(), 'needs-me', true, null],
  ['no turn that nobody waits for', done({ quiet: true }), 'all', true, null],
  ['no stopped turn', done({ status: 'interrupted' }), 'all', true, null],
  ['nothing', question, 'nothing', true, null],
] as const)('tells of %s', (_what, event, level, hasPreview, expected) => {
  expect(bodyOf(event, level, hasPreview)).toBe(expected);
  // Each row runs again with the agent's own switch off, which has to give null whatever the level
  // is.
  expect(bodyOf(event, level, hasPreview, [{ ...agents[0]!, notifications: false }])).toBeNull();
});

it('knows the notification that an answer ends', () => {
  const resolved = { type: 'agent-input-resolved', kind: 'approval', requestId: 'r', agentId: 'otto' } as const;
  expect(notificationRequestKey('local', resolved)).toBe(notificationRequestKey('local', approval));
  // Request ids may repeat between servers, so the server id has to change the key.
  expect(notificationRequestKey('other', resolved)).not.toBe(notificationRequestKey('local', approval));
  expect(notificationRequestKey('local', done())).toBeNull();
});
