import { isConversationMessage } from '@tevu/contracts/conversation-message';
import { Effect } from 'effect';
import { describe, expect, test, vi } from 'vitest';
import { runCauseEffect } from '../core/effect-boundary.ts';
import { AppServerError } from '../providers/clients/contract.ts';
import { QueueControls, type SteerableTurn } from './queue-controls.ts';
import { temporaryMailbox } from './testing/temporary-mailbox.ts';

describe('mail that becomes a turn', () => {
  test('counts as the owner’s only while nothing else joined the turn', async () => {
    const { mailbox, say, tell } = await temporaryMailbox();
    const chatStart = { threadId: 'chat', messageVersion: '1', action: { isAuthorCurrent: () => true } };
    const mine = say('ann', 'Run the queue', { chatStart });
    mailbox.markStarting([mine]);
    expect(mailbox.chatTaskStartSource('ann', 'turn-1')).toBeNull();
    mailbox.latchMixedBatch('turn-1', [mine]);
    mailbox.markRunning(mine, 'turn-1');
    expect(mailbox.chatTaskStartSource('ann', 'turn-1')).toMatchObject({ deliveryId: mine, threadId: 'chat' });
    expect(mailbox.turnTookUnattendedSteer('turn-1')).toBe(false);

    tell('ben', ['ann'], 'Do this too');
    const [steered = ''] = mailbox.queuedDeliveryIds('ann');
    mailbox.markSteering(steered, 'turn-1');
    expect(mailbox.turnTookUnattendedSteer('turn-1')).toBe(true);
    expect(mailbox.chatTaskStartSource('ann', 'turn-1')).toBeNull();
    expect(mailbox.getDelivery(mine)?.mixedTurn).toBe(true);
  });

  test('a batch is marked before the first of its messages runs', async () => {
    const { mailbox, say, tell } = await temporaryMailbox();
    const mine = say('ann', 'Hello');
    tell('ben', ['ann'], 'An answer');
    const batch = mailbox.queuedDeliveryIds('ann');
    mailbox.markStarting(batch);
    mailbox.latchMixedBatch('turn', batch);
    mailbox.markRunning(mine, 'turn');
    expect(mailbox.getDelivery(mine)?.mixedTurn).toBe(true);
  });

  test('a message that was stopped on its way to the program is not handed over', async () => {
    const { mailbox, reopen, say } = await temporaryMailbox();
    const [one, other] = [say('ann', 'one'), say('ann', 'other')];
    mailbox.markStarting([one, other]);
    mailbox.markHandedOver([one]);
    mailbox.settleDeliveries([other], 'interrupted');
    expect(() => mailbox.markHandedOver([one, other])).toThrow('This message is no longer waiting.');
    const restarted = await reopen();
    expect(restarted.unresolvedDeliveries()).toMatchObject([{ delivery: { id: one, status: 'starting' }, handedOver: true }]);
    restarted.returnUnstarted([one]);
    expect(restarted.nextQueued('ann')).toMatchObject({ delivery: { id: one }, handedOver: undefined });
  });

  test('a failed message starts once more when its sender asks, with an attempt that had no turn too', async () => {
    const { mailbox, say } = await temporaryMailbox();
    const id = say('ann', 'Hello');
    mailbox.markStarting([id]);
    mailbox.failBeforeTurn([id], 'attempt-1', 'The program did not start.');
    const row = mailbox.conversationMessages('ann')[0];
    expect(row).toMatchObject({ id, status: 'failed', turnId: 'attempt-1' });
    const later = say('ann', 'Later');
    const retry = (failedAttemptId: string) =>
      runCauseEffect(
        mailbox.retryFailedMessage({ agentId: 'ann', threadId: 'chat', deliveryId: id, failedAttemptId }, undefined, () => true),
      );
    await expect(retry('attempt-2')).rejects.toThrow('This message cannot be sent again.');
    expect([await retry('attempt-1'), await retry('attempt-1')]).toEqual([true, false]);
    expect(mailbox.queuedDeliveryIds('ann')).toEqual([later, id]);
    expect(mailbox.getDelivery(id)).toMatchObject({ explicitRetry: true, typedInWindow: undefined });
  });

  test.each([
    { when: 'the program takes it', answer: Effect.void, status: 'running', afterLateShow: 'running' },
    {
      when: 'the program refuses it',
      answer: Effect.fail({ cause: new AppServerError('no active turn to steer') }),
      status: 'queued',
      afterLateShow: 'queued',
    },
    {
      when: 'the program does not answer',
      answer: Effect.fail({ cause: new Error('time-out') }),
      status: 'queued',
      // It has the message after all, which must not start once more.
      afterLateShow: 'running',
    },
    { when: 'a person may no longer write', refusal: 'No.', answer: Effect.void, status: 'queued', afterLateShow: 'queued' },
  ])('a message for the running turn ends where it belongs: $when', async ({ answer, refusal, status, afterLateShow }) => {
    const { mailbox, say } = await temporaryMailbox();
    const id = say('ann', 'Also this');
    const scheduleDrain = vi.fn();
    const guard = vi.fn();
    const turn: SteerableTurn = {
      turnId: 'turn',
      threadId: 'chat',
      canSteer: true,
      steer: (_message, assertDispatch) => {
        if (refusal) guard.mockThrow(new Error(refusal));
        return Effect.try({ try: assertDispatch, catch: (cause) => ({ cause }) }).pipe(Effect.andThen(answer));
      },
    };
    const controls = new QueueControls({
      mailbox,
      runningTurn: () => turn,
      publishQueue: () => {},
      scheduleDrain,
      taskThreadId: () => null,
    });
    await runCauseEffect(controls.steer({ agentId: 'ann', deliveryId: id, expectedTurnId: 'turn' }, guard));
    expect(mailbox.getDelivery(id)?.delivery.status).toBe(status);
    expect(mailbox.getDelivery(id)?.delivery.steerFallback).toBe(status === 'queued' ? 'steer-failed' : undefined);
    expect(scheduleDrain).toHaveBeenCalledWith('ann');
    mailbox.markRunning(id, 'turn');
    expect(mailbox.getDelivery(id)?.delivery.status).toBe(afterLateShow);
  });

  test('the chats of both agents show a message between them, in a form that pages read', async () => {
    const { mailbox, say, tell } = await temporaryMailbox();
    const id = say('ann', 'Ask Ben', { desktopSendId: '7f3b1c9e-52f0-4c55-9a33-0f9a4f0c6d21' });
    mailbox.markStarting([id]);
    mailbox.markRunning(id, 'turn');
    const messageId = tell('ann', ['ben'], 'How are you?', { sourceTurnId: 'turn', expectsReply: false });
    tell('ann', ['ann'], 'A brief for my own task', { taskId: 'task', sourceTurnId: 'turn' });
    const [ann, ben] = ['ann', 'ben'].map((agentId) => mailbox.conversationMessages(agentId));
    expect([...(ann ?? []), ...(ben ?? [])].every(isConversationMessage)).toBe(true);
    expect(ann).toMatchObject([
      { id, author: 'user', turnId: 'turn', delivery: { status: 'running' } },
      { id: messageId, author: 'agent', turnId: 'turn', exchange: { direction: 'outgoing', recipientAgentIds: ['ben'] } },
    ]);
    expect(ben).toMatchObject([
      { id: mailbox.queuedDeliveryIds('ben')[0], exchange: { direction: 'incoming', messageId, expectsReply: false } },
    ]);
    expect(mailbox.senderAgentIdsForRecipient('ben')).toEqual(['ann']);

    mailbox.setReaction('ann', id, { kind: 'agent', agentId: 'ben' }, '🎉');
    for (const emoji of ['👀', '👍']) mailbox.setReaction('ann', id, { kind: 'user' }, emoji);
    expect(mailbox.reactionsFor('ann').get(id)).toEqual([
      { emoji: '👍', actor: { kind: 'user' } },
      { emoji: '🎉', actor: { kind: 'agent', agentId: 'ben' } },
    ]);
    mailbox.setReaction('ann', id, { kind: 'user' }, null);
    expect(mailbox.reactionsFor('ann').get(id)).toHaveLength(1);
  });
});
