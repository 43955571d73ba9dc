/*
 * Checks against a real temporary database how mail of side tasks moves, returns and is deleted,
 * and how protected sends end when the store is reopened. Each test gets its own mailbox from
 * `temporaryMailbox` and drives deliveries through the same calls a running turn makes. Failures
 * of the Effect-based methods are read as rejected promises through `runCauseEffect`, while the
 * plain methods throw directly.
 */
import { describe, expect, test } from 'vitest';
import { runCauseEffect } from '../core/effect-boundary.ts';
import { temporaryMailbox } from './testing/temporary-mailbox.ts';

describe('mail of side tasks', () => {
  test('a waiting message moves into a task once, and waiting answers come back to the chat', async () => {
    const { mailbox, say, tell } = await temporaryMailbox();
    const id = say('ann', 'Look into this');
    const toBoth = say('ann', 'Both of you', { recipientAgentIds: ['ann', 'ben'] });
    await runCauseEffect(mailbox.moveToTask('ann', id, 'task'));
    // Both ids are still queued for ann, so it is the rule on what may move that refuses them.
    // `toBoth` has two recipients and therefore two deliveries, and only a message with exactly
    // one can move.
    for (const refused of [id, toBoth]) {
      await expect(runCauseEffect(mailbox.moveToTask('ann', refused, 'task'))).rejects.toThrow('Only a message of yours');
    }
    expect(mailbox.nextQueued('ann', 'task')?.delivery.id).toBe(id);
    expect(mailbox.listQueue('ann').deliveries.map((delivery) => delivery.id)).toEqual([toBoth]);

    mailbox.markStarting([id]);
    mailbox.markRunning(id, 'task-turn');
    // The question carries no taskId of its own, only the turn it came from. That turn belongs to
    // a delivery of the task, which lets `answerTaskId` name 'task' for ben's reply.
    const request = tell('ann', ['ben'], 'Do you know?', { sourceTurnId: 'task-turn' });
    expect(mailbox.conversationMessages('ann').map(({ text }) => text)).toEqual(['Both of you']);
    const taskId = mailbox.answerTaskId('ben', request, ['ann']) ?? undefined;
    expect(taskId).toBe('task');
    tell('ben', ['ann'], 'Yes', { replyToMessageId: request, taskId });
    // The first message is running by now and ben's answer comes from another agent, so nothing is
    // left once teammates are filtered out.
    expect(mailbox.queuedTaskMessages('ann', 'task', { teammateAnswers: false })).toEqual([]);
    expect(await runCauseEffect(mailbox.returnTaskAnswers('ann', 'task'))).toBe(1);
    expect(mailbox.listQueue('ann').deliveries.at(-1)?.text).toBe('Yes');
  });

  test('a task goes with its messages and files, or stays whole', async () => {
    const { attach, mailbox, say } = await temporaryMailbox();
    const file = await attach('notes');
    say('ann', 'In the task', { taskId: 'task', draftIds: [file.id] });
    // Runs as the step inside the delete's write, after the rows are gone, so its throw has to
    // bring them back.
    const refuse = () => {
      throw new Error('The task still runs.');
    };
    await expect(runCauseEffect(mailbox.deleteTaskMessages('ann', 'task', refuse))).rejects.toThrow('still runs');
    expect([mailbox.hasTaskMessages('ann', 'task'), mailbox.hasUnfinishedDelivery('ann'), file.exists()]).toEqual([
      true,
      true,
      true,
    ]);
    await runCauseEffect(mailbox.deleteTaskMessages('ann', 'task', () => {}));
    expect([mailbox.hasTaskMessages('ann', 'task'), mailbox.hasUnfinishedDelivery('ann'), file.exists()]).toEqual([
      false,
      false,
      false,
    ]);
  });
});

test('a send to a protected account is admitted once, and ends with this run of the host', async () => {
  const { mailbox, reopen, say } = await temporaryMailbox();
  const admission = { accountId: 'default', revision: 1, admissionId: 'a' };
  const send = () => say('ann', 'Hello', { protectedClaude: { admission, hostRunId: 'run' }, idempotencyKey: 'user-send:1' });
  // One delivery will be handed over and the other never leaves the queue, so that the reopened
  // store has to tell the two apart.
  const [used, unused] = [send(), say('ben', 'Hi', { protectedClaude: { admission, hostRunId: 'run' } })];
  mailbox.assertUserSendAdmission('user-send:1', admission);
  expect(() => mailbox.assertUserSendAdmission('user-send:1')).toThrow('another admission');
  mailbox.markStarting([used]);
  mailbox.recordClaudeHandoff(used);
  // The first handoff used up the admission, so a second one for the same delivery must throw.
  expect(() => mailbox.recordClaudeHandoff(used)).toThrow('no unused admission');
  const restarted = await reopen();
  // Reopening ends both deliveries, even the one that was only queued; the outcome records whether
  // the input had been handed over.
  expect([used, unused].map((id) => restarted.conversationDelivery(id)?.delivery)).toMatchObject([
    { status: 'interrupted', claudeStopOutcome: 'response-interrupted' },
    { status: 'interrupted', claudeStopOutcome: 'not-sent' },
  ]);
});
