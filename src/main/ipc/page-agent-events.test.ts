import type { AgentEvent, ScopedAgentEvent } from '@tevu/contracts/agent-events';
import { type Joining, PageQueue } from '@tevu/shell/page-queue';
import { expect, test } from 'vitest';
import { message, temporaryConversations } from '../../backend/conversations/testing/temporary-conversations.ts';
import { ChatLog } from '../../renderer/src/features/conversation/model/chat-log.ts';
import { ChatEvents, optionsOf } from './page-agent-events.ts';

const PIECE = 'A piece of an answer. ';
const approval = { type: 'approval', approval: { agentId: 'ann', requestId: 1 } } as unknown as AgentEvent;

/** A turn that writes many answers, and a page that hears of them whenever it has time. */
const runTurn = async (answers: number, hearsAfter: (answer: number) => boolean) => {
  const { runtime, deltas, takeEvents } = await temporaryConversations();
  const events = new ChatEvents((snapshot) => runtime.knownBefore(snapshot));
  const queue = new PageQueue(30_000);
  const log = new ChatLog();
  const sent: string[] = [];
  let text = 0;
  const hear = () => {
    const { texts } = queue.take(Number.POSITIVE_INFINITY);
    for (const each of texts) {
      const event = JSON.parse(each) as AgentEvent;
      sent.push(event.type);
      if (event.type !== 'conversation-changed') continue;
      text += [...event.messages, ...event.growth].reduce((sum, one) => sum + one.text.length, 0);
      if (event.isCut) log.loseTrack();
      log.applyEvent({ type: 'changes', changes: event });
    }
  };
  const post = () => {
    for (const event of takeEvents().map((whole) => events.numbered(events.forPages(whole), queue))) {
      const { subject, joining } = optionsOf(event) ?? {};
      const value = { serverId: 'local', event };
      if (joining === undefined) queue.add(JSON.stringify(event), { subject });
      else
        queue.addJoining(value, { subject, joining: joining as Joining<ScopedAgentEvent> }, (one) => JSON.stringify(one.event));
    }
  };

  const chat = runtime.ensureSnapshot('ann');
  chat.activeTurnId = 'turn';
  chat.messages.push(message('question', { author: 'user', turnId: 'turn' }));
  runtime.emitConversation(chat);
  for (let number = 0; number < answers; number += 1) {
    const id = `answer-${number}`;
    chat.messages.push(message(id, { text: PIECE, status: 'streaming', turnId: 'turn' }));
    runtime.emitConversation(chat);
    const answer = chat.messages.find((one) => one.id === id)!;
    for (let piece = 0; piece < 10; piece += 1) {
      answer.text += PIECE;
      const { createdAt } = answer;
      const place = { externalThreadId: 'x', turnId: 'turn', messageId: id, agentId: 'ann', publicThreadId: chat.threadId! };
      deltas.buffer({ ...place, text: PIECE, createdAt });
      deltas.flushTurn('turn');
    }
    answer.status = 'completed';
    runtime.emitConversation(chat);
    post();
    if (number === 1) queue.add(JSON.stringify(approval));
    if (hearsAfter(number)) hear();
  }
  hear();
  const written = chat.messages.reduce((sum, one) => sum + one.text.length, 0);
  return { log, sent, shown: log.messages, messages: chat.messages, timesSent: text / written };
};

test('a page gets the text of a long turn twice at most, and ends with the same chat', async () => {
  const { shown, messages, timesSent } = await runTurn(60, () => true);
  expect(shown).toEqual(messages.slice(-50));
  expect(timesSent).toBeLessThanOrEqual(2);
});

test('a page that is busy for a while gets one event for all of it, in order with what it must not miss', async () => {
  const { sent, shown, messages, timesSent } = await runTurn(40, (answer) => answer === 30);
  expect(sent).toEqual(['conversation-changed', 'approval', 'conversation-changed', 'conversation-changed']);
  expect(shown).toEqual(messages);
  expect(timesSent).toBe(1);
});

test('a page that is busy for too long is told to read the chat again, and gets every question', async () => {
  const { log, sent } = await runTurn(120, () => false);
  expect(sent.toSorted()).toEqual(['approval', 'conversation-changed', 'conversation-changed']);
  expect(log.isLoaded).toBe(false);
});
