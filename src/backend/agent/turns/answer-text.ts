/**
 * The text of a streamed answer. Programs repeat it whole when it grows, also when others have written below it meanwhile: what
 * is new then goes into a continuation, a message of its own, so that nothing people have read moves.
 */
import { FEED_TAIL_MARK } from '@tevu/contracts/conversation-item-types';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import { otherTurnSortsAfter } from '../../conversations/display-order.ts';

/** 0 for the answer's own message, n for its n-th continuation, -1 for any other. */
const generationOf = (messageId: string, answerId: string): number => {
  if (messageId === answerId) return 0;
  const tail = messageId.startsWith(answerId + FEED_TAIL_MARK) ? messageId.slice((answerId + FEED_TAIL_MARK).length) : '';
  return /^[1-9]\d{0,8}$/.test(tail) ? Number(tail) : -1;
};

/** The answer's own message and its continuations. */
export const messagesOf = (messages: readonly ConversationMessage[], answerId: string): ConversationMessage[] =>
  messages.filter(({ id }) => generationOf(id, answerId) >= 0);

/** The message that grows: the answer's newest continuation, or its own. */
export const liveMessage = (messages: readonly ConversationMessage[], answerId: string): ConversationMessage | null => {
  let live: ConversationMessage | null = null;
  let newest = -1;
  for (const message of messages) {
    const generation = generationOf(message.id, answerId);
    if (generation > newest) [live, newest] = [message, generation];
  }
  return live;
};

/** The text of the answer that stands in front of the live message. */
const textBefore = (messages: readonly ConversationMessage[], answerId: string, live: ConversationMessage): string => {
  const end = generationOf(live.id, answerId);
  const texts: string[] = [];
  for (const { id, text } of messages) {
    const generation = generationOf(id, answerId);
    if (generation >= 0 && generation < end) texts[generation] = text;
  }
  return texts.join('');
};

const fork = (
  messages: ConversationMessage[],
  answerId: string,
  live: ConversationMessage,
  text: string,
): ConversationMessage => {
  const generation = generationOf(live.id, answerId) + 1;
  if (live.text === '') messages.splice(messages.indexOf(live), 1);
  else live.status = 'completed';
  const { turnId, itemType } = live;
  const continuation: ConversationMessage = {
    id: `${answerId}${FEED_TAIL_MARK}${generation}`,
    ...(turnId !== undefined && { turnId }),
    author: 'assistant',
    text,
    createdAt: new Date().toISOString(),
    status: 'streaming',
    ...(itemType !== undefined && { itemType }),
  };
  messages.push(continuation);
  return continuation;
};

/** Gives the answer its whole text, and answers the message that carries the end of it. */
export const settleText = (
  messages: ConversationMessage[],
  answerId: string,
  live: ConversationMessage,
  text: string,
): ConversationMessage => {
  const before = textBefore(messages, answerId, live);
  const shown = before + live.text;
  if (text === shown) return live;
  if (text.startsWith(shown) && otherTurnSortsAfter(messages, live)) {
    return fork(messages, answerId, live, text.slice(shown.length));
  }
  live.text = text.startsWith(before) ? text.slice(before.length) : text;
  return live;
};
