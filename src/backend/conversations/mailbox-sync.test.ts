import { expect, test } from 'vitest';
import { combinedPromptInput, teammatePrompt } from '../agent/prompts/teammate-prompts.ts';
import { message, temporaryConversations } from './testing/temporary-conversations.ts';

test('a message between agents stands in both chats, and both show what becomes of it', async () => {
  const { sync, mailbox, runtime, tell, emitted } = await temporaryConversations();
  const messageId = tell('ann', ['ben'], 'Please check.');
  sync.emitQueue('ann');
  runtime.ensureSnapshot('ann');
  sync.emitQueue('ben');
  const [delivery] = mailbox.listQueue('ben').deliveries;
  const deliveryId = delivery?.id ?? '';
  const shownTo = (agentId: string) =>
    runtime
      .ensureSnapshot(agentId)
      .messages.map(({ id, exchange }) => [id, exchange?.direction, exchange?.deliveries[0]?.status]);
  expect(shownTo('ann')).toEqual([[messageId, 'outgoing', 'queued']]);
  expect(shownTo('ben')).toEqual([[deliveryId, 'incoming', 'queued']]);

  emitted('conversation');
  mailbox.markStarting([deliveryId]);
  mailbox.markRunning(deliveryId, 'turn');
  mailbox.settleDeliveries([deliveryId], 'completed');
  sync.emitQueue('ben');
  expect(shownTo('ann')).toEqual([[messageId, 'outgoing', 'completed']]);
  expect(shownTo('ben')).toEqual([[deliveryId, 'incoming', 'completed']]);
  expect(emitted('conversation').map(({ snapshot }) => snapshot.agentId)).toEqual(['ben', 'ann']);
  sync.emitQueue('ben');
  expect(emitted('conversation')).toEqual([]);
  expect(emitted('queue-changed').at(-1)?.snapshot.deliveries).toMatchObject([{ id: deliveryId, status: 'completed' }]);
});

test('a chat that was not in memory shows its newest mail, its reactions and the places in the queue', async () => {
  const { sync, mailbox, agents, say, restarted } = await temporaryConversations();
  const first = say('ann', 'first');
  const second = say('ann', 'second');
  sync.emitQueue('ann');
  mailbox.cancelNow('ann', first);
  mailbox.setReaction('ann', second, { kind: 'agent', agentId: 'ben' }, '👀');
  mailbox.setReaction('ann', second, { kind: 'user' }, '👍');
  const threadId = agents.list()[0]?.threadId ?? null;
  const page = restarted().sync.readConversationPage('ann', threadId);
  expect(page.messages).toMatchObject([
    { id: first, delivery: { status: 'cancelled', position: null } },
    { id: second, delivery: { status: 'queued', position: 1 }, reaction: '👍', reactions: [{ emoji: '👍' }, { emoji: '👀' }] },
  ]);
});

test('what a program remembers of messages between agents is not shown again as words of the person', async () => {
  const { sync, runtime, tell } = await temporaryConversations(['ann', 'ben', 'cleo']);
  const sent = ['ben', 'cleo'].map((senderAgentId) => {
    const text = `From ${senderAgentId}`;
    const messageId = tell(senderAgentId, ['ann'], text);
    const prompt = teammatePrompt({ senderAgentId, messageId, replyToMessageId: null, expectsReply: true, text }, '', []);
    return [{ type: 'text', text: prompt } as const];
  });
  const [input] = combinedPromptInput(sent, [], new Map());
  const remembered = input?.type === 'text' ? input.text : '';
  sync.emitQueue('ann');
  const chat = runtime.ensureSnapshot('ann');
  const words = `${remembered} And my own words.`;
  chat.messages.push(message('copy', { author: 'user', text: remembered }), message('mine', { author: 'user', text: words }));
  expect(sync.syncMailboxMessages(chat)).toBe(true);
  expect(chat.messages.map(({ text }) => text).sort()).toEqual(['From ben', 'From cleo', words]);
});

test('old mail stays where it stands, further up than memory reaches', async () => {
  const { sync, mailbox, runtime, say } = await temporaryConversations();
  const old = say('ann', 'long ago');
  sync.emitQueue('ann');
  mailbox.markStarting([old]);
  mailbox.settleDeliveries([old], 'completed');
  sync.emitQueue('ann');
  const chat = runtime.ensureSnapshot('ann');
  const now = Date.now();
  for (let number = 1; number <= 100; number += 1) {
    chat.messages.push(message(`new ${number}`, { createdAt: new Date(now + number * 1000).toISOString() }));
  }
  runtime.emitConversation(chat);
  expect(sync.syncMailboxMessages(chat)).toBe(false);
  expect(chat.messages.some(({ id }) => id === old)).toBe(false);
});

test('catches up later when a turn could not be marked as running', async () => {
  const { sync, mailbox, runtime, say, errors } = await temporaryConversations();
  const delivery = say('ann', 'Go');
  mailbox.markStarting([delivery]);
  runtime.change({ agentId: 'ann' }, {}, (chat) => {
    chat.activeTurnId = 'turn';
  });
  sync.retryDeliveryReconciliation('ann', 'turn', [delivery]);
  expect(mailbox.getDelivery(delivery)?.delivery.status).toBe('starting');
  await Promise.resolve();
  expect(runtime.ensureSnapshot('ann').messages).toMatchObject([{ turnId: 'turn', delivery: { status: 'running' } }]);
  sync.retryDeliveryReconciliation('nobody');
  await Promise.resolve();
  expect(errors).toEqual([]);
});
