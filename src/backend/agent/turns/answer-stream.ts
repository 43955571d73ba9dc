import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { ConversationSnapshot } from '@tevu/contracts/conversation-snapshot';
import { isIdentifier } from '@tevu/contracts/ipc-bounded-values';
import { isOneOf, isString } from '@tevu/contracts/runtime-values';
import type { Conversations } from '../../conversations/conversations.ts';
import { markRegisteredSecrets, maskStreamedText } from '../../core/logger.ts';
import type { ThreadItem } from '../../providers/clients/contract.ts';
import { liveMessage, messagesOf, settleText } from './answer-text.ts';
import type { RunningTurn, ShownItem } from './running-turns.ts';

/** Leaves room for the mark and number of a continuation. */
const ITEM_ID_LIMIT = 100;
const PHASES = ['commentary', 'final_answer'] as const;
/** Many times what a model can say at once. A program that never stops would fill the memory of every window. */
const LONGEST_ANSWER = 2_000_000;
const CUT_MARK = '\n\n…';

/** Writes what an agent says and thinks into its chat, while it does. */
export class AnswerStream {
  readonly #conversations: Conversations;

  constructor(conversations: Conversations) {
    this.#conversations = conversations;
  }

  /** The next piece of an item's text. */
  append(turn: RunningTurn, itemId: string, piece: string): void {
    const { runtime, deltas } = this.#conversations;
    const { agentId, threadId: publicThreadId, externalThreadId, turnId } = turn;
    const snapshot = runtime.ensureSnapshot(agentId, publicThreadId);
    const item = this.#itemOf(turn, snapshot, itemId);
    const length = item.length ?? 0;
    if (length >= LONGEST_ANSWER) return;
    const masked = maskStreamedText((item.held ?? '') + piece);
    item.held = masked.held;
    const text = masked.shown.slice(0, LONGEST_ANSWER - length);
    item.length = length + text.length;
    if (text === '') return;
    const live = liveMessage(snapshot.messages, item.messageId);
    if (live === null) {
      // The first words come with everything else that the pages must know of the message.
      snapshot.messages.push(newAnswer(turnId, item, text));
      runtime.emitMessages(snapshot, [item.messageId]);
      return;
    }
    live.text += text;
    const { id: messageId, createdAt } = live;
    deltas.buffer({ externalThreadId, turnId, messageId, text, agentId, publicThreadId, createdAt });
  }

  /** An answer or a thought as its program has it now. One without text shows with its first words. */
  apply(turn: RunningTurn, { id, text: whole, phase }: ThreadItem, completed: boolean): void {
    const { runtime, deltas } = this.#conversations;
    const snapshot = runtime.ensureSnapshot(turn.agentId, turn.threadId);
    const { messages } = snapshot;
    const item = this.#itemOf(turn, snapshot, id);
    if (isOneOf(phase, PHASES)) item.itemType = phase;
    if (completed) deltas.flushItem(turn.externalThreadId, turn.turnId, item.messageId);
    let live = liveMessage(messages, item.messageId);
    const before = live?.id ?? item.messageId;
    const said = !isString(whole) ? '' : completed ? markRegisteredSecrets(whole) : maskStreamedText(whole).shown;
    const text = said.length > LONGEST_ANSWER ? said.slice(0, LONGEST_ANSWER) + CUT_MARK : said;
    if (text !== '') {
      item.length = text.length;
      if (live === null) {
        live = newAnswer(turn.turnId, item, text);
        messages.push(live);
      } else live = settleText(messages, item.messageId, live, text);
    }
    if (live === null) return;
    if (item.itemType !== undefined) live.itemType = item.itemType;
    live.status = completed ? 'completed' : 'streaming';
    runtime.emitMessages(snapshot, [before, live.id]);
  }

  /** The program begins anew with what it has not finished: what was shown of it is taken back. */
  takeBackUnfinished(turn: RunningTurn): void {
    const { runtime, deltas } = this.#conversations;
    deltas.flushTurn(turn.turnId);
    const snapshot = runtime.ensureSnapshot(turn.agentId, turn.threadId);
    const { messages } = snapshot;
    for (const [itemId, { messageId }] of [...turn.items]) {
      if (liveMessage(messages, messageId)?.status !== 'streaming') continue;
      for (const message of messagesOf(messages, messageId)) messages.splice(messages.indexOf(message), 1);
      turn.items.delete(itemId);
    }
    runtime.emitConversation(snapshot, 'turn.answer-taken-back', { turnId: turn.turnId });
  }

  #itemOf(turn: RunningTurn, { messages, threadId }: ConversationSnapshot, itemId: string): ShownItem {
    const known = turn.items.get(itemId);
    if (known !== undefined) return known;
    // Some programs number the items of each turn anew.
    const isFree = () => {
      const loaded = messages.find(({ id }) => id === itemId);
      return loaded ? loaded.turnId === turn.turnId : this.#conversations.queries.storedMessageIds(threadId, [itemId]).size === 0;
    };
    const fits = isIdentifier(itemId) && itemId.length <= ITEM_ID_LIMIT;
    const item = { messageId: fits && isFree() ? itemId : crypto.randomUUID() };
    turn.items.set(itemId, item);
    return item;
  }
}

const newAnswer = (turnId: string, { messageId, itemType }: ShownItem, text: string): ConversationMessage => ({
  id: messageId,
  turnId,
  author: 'assistant',
  text,
  createdAt: new Date().toISOString(),
  status: 'streaming',
  ...(itemType !== undefined && { itemType }),
});
