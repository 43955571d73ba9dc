/**
 * Codex tells of most words whether they are the answer or comment on the work. Some models leave that out: then what the agent
 * says before more work and more words is a comment.
 */
import { isOneOf } from '@tevu/contracts/runtime-values';
import type { ProviderNotification, ProviderNotificationParams, ThreadItem } from '../contract.ts';

type ItemParams = ProviderNotificationParams['item/completed'];

const NO_WORK: readonly string[] = ['agentMessage', 'userMessage', 'plan', 'hookPrompt', 'contextCompaction'];
const PHASES = ['commentary', 'final_answer'] as const;

const isUnmarked = ({ type, phase }: ThreadItem): boolean => type === 'agentMessage' && !isOneOf(phase, PHASES);
const isAnswer = ({ type, phase }: ThreadItem): boolean => type === 'agentMessage' && phase !== 'commentary';

/** What a turn said last without a mark, and whether work has followed. */
interface LastWords {
  readonly params: ItemParams;
  isComment: boolean;
}

const marked = ({ params }: LastWords, phase: (typeof PHASES)[number]): ProviderNotification => ({
  method: 'item/completed',
  params: { ...params, item: { ...params.item, phase } },
});

/** Of running turns. */
export class CodexPhases {
  readonly #lastWords = new Map<string, LastWords>();

  /** The notification, and before it what has become clear of earlier words. */
  follow(notification: ProviderNotification): readonly ProviderNotification[] {
    if (notification.method === 'turn/completed') {
      const { turn } = notification.params;
      const last = this.#lastWords.get(turn.id);
      this.#lastWords.delete(turn.id);
      // Nothing was said after the work, so these words were the answer.
      return last?.isComment ? [marked(last, 'final_answer'), notification] : [notification];
    }
    if (notification.method !== 'item/started' && notification.method !== 'item/completed') return [notification];
    const { turnId, item } = notification.params;
    const last = this.#lastWords.get(turnId);
    if (isAnswer(item)) {
      this.#lastWords.delete(turnId);
      if (isUnmarked(item) && notification.method === 'item/completed') {
        this.#lastWords.set(turnId, { params: notification.params, isComment: false });
      }
    } else if (last && !last.isComment && !NO_WORK.includes(item.type)) {
      last.isComment = true;
      return [marked(last, 'commentary'), notification];
    }
    return [notification];
  }

  clear(): void {
    this.#lastWords.clear();
  }
}

/** The same for the items of a turn that has ended. */
export const withPhases = (items: readonly ThreadItem[]): ThreadItem[] => {
  const lastAnswer = items.findLastIndex(isAnswer);
  const lastWork = items.findLastIndex(({ type }, index) => index < lastAnswer && !NO_WORK.includes(type));
  return items.map((item, index) => (isUnmarked(item) && index < lastWork ? { ...item, phase: 'commentary' } : item));
};
