/**
 * A program may remember its answers under other ids than those with which it streamed them. What the chat has already is
 * completed where it stands: nothing shows twice, and nothing is deleted.
 */
import { FEED_TAIL_MARK } from '@tevu/contracts/conversation-item-types';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';

export interface ShownItem {
  /** The time under which the chat shows it. */
  readonly at: string;
  /** The message to write; null when the chat has all of it. */
  readonly missing: ConversationMessage | null;
}

/** An answer of the chat, with the continuations that it was written in. */
interface StoredAnswer {
  readonly itemType: string | undefined;
  readonly messages: ConversationMessage[];
}

const SPOKEN: readonly (string | undefined)[] = [undefined, 'final_answer', 'agentMessage', 'commentary'];
const isThought = (itemType: string | undefined): boolean => itemType === 'commentary';

export class TurnMerge {
  readonly #answers = new Map<string, StoredAnswer>();

  /** `stored`: what the chat has of the turn's answers and thoughts, in the order of time. */
  constructor(stored: readonly ConversationMessage[]) {
    for (const message of stored) {
      if (!SPOKEN.includes(message.itemType)) continue;
      const [answerId = message.id] = message.id.split(FEED_TAIL_MARK);
      const answer = this.#answers.get(answerId) ?? { itemType: message.itemType, messages: [] };
      answer.messages.push(message);
      this.#answers.set(answerId, answer);
    }
  }

  /** Each answer of the chat takes one of the program's. */
  merge(imported: ConversationMessage): ShownItem {
    const twin = this.#twinOf(imported);
    const last = twin?.[1].messages.at(-1);
    if (twin === null || last === undefined) return { at: imported.createdAt, missing: imported };
    const [answerId, { messages }] = twin;
    this.#answers.delete(answerId);
    const shown = messages.map(({ text }) => text).join('');
    const added = imported.text.startsWith(shown) ? imported.text.slice(shown.length) : '';
    const isWhole = added === '' && last.status === 'completed';
    return { at: last.createdAt, missing: isWhole ? null : { ...last, text: last.text + added, status: 'completed' } };
  }

  #twinOf({ id, itemType, text }: ConversationMessage): readonly [string, StoredAnswer] | null {
    const named = this.#answers.get(id);
    if (named !== undefined) return [id, named];
    const words = text.trim();
    const found = [...this.#answers].find(([, answer]) => {
      const shown = answer.messages
        .map((message) => message.text)
        .join('')
        .trim();
      const isSameText = shown !== '' && (words.startsWith(shown) || shown.startsWith(words));
      return isSameText && isThought(answer.itemType) === isThought(itemType);
    });
    return found ?? null;
  }
}
