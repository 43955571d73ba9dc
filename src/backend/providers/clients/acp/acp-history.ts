/**
 * Reads a stored conversation. A program that loads a session tells all that was said in it once more; this cuts what it tells
 * into turns and hands them over piece by piece, so that a long conversation is never held whole.
 */
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import type { HistoryFragment, ThreadItem } from '../contract.ts';
import { mergedToolCall, toolItem } from './acp-tool-items.ts';

/**
 * With this many fragments waiting, the next one makes the replay fail instead of letting memory
 * grow.
 */
const MOST_WAITING = 2000;

/**
 * Answering false ends the reading without an error; a rejection makes `finish` fail.
 */
type Consumer = (fragment: HistoryFragment) => Promise<boolean>;

/**
 * `items` holds what has not been handed over yet, in the order of first appearance. `calls` keeps
 * the raw state of each tool call, which later updates are merged into. `parts` numbers the
 * agent's messages for their ids.
 */
interface OpenTurn {
  readonly id: string;
  readonly items: Map<string, ThreadItem>;
  readonly calls: Map<string, DynamicRecord>;
  hasOutput: boolean;
  userMessageId: string | null;
  parts: number;
}

const textOf = (content: unknown): string => {
  const { type, text } = isDynamicRecord(content) ? content : {};
  return type === 'text' && isString(text) ? text : '';
};

/**
 * `hear` takes updates without waiting and builds the open turn from them; `#drain` passes
 * finished pieces to the consumer at its own pace. `finish` must be called after the last update,
 * or the last turn is never closed.
 */
export class AcpHistoryReplay {
  readonly #consume: Consumer;
  /**
   * Settled by `end` alone. Neither `finish` nor a failure touches it.
   */
  readonly #done = Promise.withResolvers<void>();
  #queue: HistoryFragment[] = [];
  #draining: Promise<void> = Promise.resolve();
  #isDraining = false;
  /**
   * Stopped means that the consumer wants no more, and `finish` then succeeds. A failure is kept
   * apart because `finish` throws it.
   */
  #isStopped = false;
  #failure: unknown = null;
  #turn: OpenTurn | null = null;
  #turns = 0;

  constructor(consume: Consumer) {
    this.#consume = consume;
  }

  /** Settles when nobody reads the session any more. */
  get done(): Promise<void> {
    return this.#done.promise;
  }
  end(): void {
    this.#done.resolve();
  }

  hear(update: DynamicRecord): void {
    if (this.#isStopped || this.#failure !== null) return;
    switch (update.sessionUpdate) {
      case 'user_message_chunk':
        this.#userChunk(update);
        break;
      case 'agent_message_chunk':
        this.#agentChunk(update, 'final_answer');
        break;
      case 'agent_thought_chunk':
        this.#agentChunk(update, 'commentary');
        break;
      case 'tool_call':
      case 'tool_call_update':
        this.#toolCall(update);
        break;
      default:
        return;
    }
  }

  /** When the program has told everything. */
  async finish(): Promise<void> {
    // A turn is otherwise closed by the next user message, and after the last one none comes. This
    // has to precede the wait, so that its fragments are waited for, too.
    this.#finishTurn();
    await this.#draining;
    if (this.#failure !== null) throw this.#failure;
  }

  #userChunk({ content, messageId }: DynamicRecord): void {
    const id = isString(messageId) ? messageId : null;
    // A message may arrive in chunks: "Hel" with the id `m1` and then "lo" without an id make one
    // "Hello". Once the agent has answered, a user chunk opens a new turn, even under the same id.
    const isSameMessage = this.#turn !== null && !this.#turn.hasOutput && (id === null || id === this.#turn.userMessageId);
    if (!isSameMessage) {
      this.#finishTurn();
      this.#turns += 1;
      this.#turn = {
        ...{ id: id ?? `history-${this.#turns}`, items: new Map(), calls: new Map() },
        ...{ hasOutput: false, userMessageId: id, parts: 0 },
      };
    }
    const turn = this.#turn as OpenTurn;
    const itemId = `${turn.id}:user`;
    const [part] = (turn.items.get(itemId)?.content as { readonly text: string }[] | undefined) ?? [];
    const text = (part?.text ?? '') + textOf(content);
    // Setting a key that is there keeps its place in the map, so the order of the items stays.
    turn.items.set(itemId, { type: 'userMessage', id: itemId, content: [{ type: 'text', text }] });
  }

  #agentChunk({ content, messageId }: DynamicRecord, phase: string): void {
    const turn = this.#turn;
    // Output before the first user message belongs to no turn and is dropped.
    if (!turn) return;
    turn.hasOutput = true;
    const last = [...turn.items.values()].at(-1);
    const isSame =
      last?.type === 'agentMessage' && last.phase === phase && (!isString(messageId) || last.messageId === messageId);
    // A new part lets the earlier messages go. In the turn `m1`, a thought gets the id `m1:1` and
    // the answer after it `m1:2`.
    if (!isSame) {
      this.#flushItems();
      turn.parts += 1;
    }
    const id = isSame ? last.id : `${turn.id}:${turn.parts}`;
    const text = (isSame ? String(last.text) : '') + textOf(content);
    turn.items.set(id, { type: 'agentMessage', id, phase, text, ...(isString(messageId) && { messageId }) });
  }

  #toolCall(update: DynamicRecord): void {
    const turn = this.#turn;
    const { toolCallId: id } = update;
    if (!turn || !isString(id)) return;
    turn.hasOutput = true;
    const call = mergedToolCall(turn.calls.get(id) ?? {}, update);
    turn.calls.set(id, call);
    const item = toolItem(id, call);
    turn.items.set(id, item);
    // Any other status counts as final, and the call is handed over at once. One in progress waits
    // for its next update or the end of the turn.
    if (item.status !== 'in_progress') this.#flushItem(id);
  }

  /**
   * Removed before it is queued, so an item is not handed over a second time when the turn ends.
   */
  #flushItem(id: string): void {
    const turn = this.#turn;
    const item = turn?.items.get(id);
    if (!turn || !item) return;
    turn.items.delete(id);
    turn.calls.delete(id);
    this.#enqueue({ turnId: turn.id, recordsOnly: true, items: [item], complete: false });
  }
  /** Messages before this one grow no more; tool calls may still end. */
  #flushItems(): void {
    for (const { id } of [...(this.#turn?.items.values() ?? [])].filter(({ type }) => type.endsWith('Message')))
      this.#flushItem(id);
  }

  /**
   * Hands over what is left, calls in progress included, and then an empty fragment with
   * `complete` set, which marks the end of the turn. That one must come last.
   */
  #finishTurn(): void {
    if (!this.#turn) return;
    for (const id of [...this.#turn.items.keys()]) this.#flushItem(id);
    this.#enqueue({ turnId: this.#turn.id, recordsOnly: true, items: [], complete: true });
    this.#turn = null;
  }

  #enqueue(fragment: HistoryFragment): void {
    if (this.#isStopped || this.#failure !== null) return;
    if (this.#queue.length >= MOST_WAITING) {
      this.#abort(new Error('ACP history consumer is too slow.'));
      return;
    }
    this.#queue.push(fragment);
    // One drain runs at a time, which keeps the fragments in order. A running one picks up what
    // was just added.
    if (!this.#isDraining) this.#draining = this.#drain();
  }

  async #drain(): Promise<void> {
    this.#isDraining = true;
    try {
      for (let next = this.#queue.shift(); next && this.#failure === null; next = this.#queue.shift()) {
        // After a false, the emptied queue ends the loop at its next step, and `hear` and
        // `#enqueue` ignore whatever follows.
        if (await this.#consume(next)) continue;
        this.#isStopped = true;
        this.#queue = [];
      }
    } catch (failure) {
      this.#abort(failure);
    } finally {
      // Without this, a fragment that comes after a pause would wait for a drain that no longer
      // runs.
      this.#isDraining = false;
    }
  }

  #abort(failure: unknown): void {
    // The first failure is the one that `finish` reports; later ones do not replace it.
    this.#failure ??= failure;
    this.#queue = [];
  }
}
