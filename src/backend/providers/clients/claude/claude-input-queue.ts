/** What a session of Claude is told. Its SDK takes one message after the other, whenever the program is ready for it. */
import type { SDKUserMessage } from '@anthropic-ai/claude-agent-sdk';

const CLOSED = 'Claude input queue is closed.';

interface Entry {
  /** Nothing when the message may no longer be sent. */
  readonly take: () => SDKUserMessage | null;
  readonly closed?: () => void;
}
type Pull = (result: IteratorResult<SDKUserMessage, undefined>) => void;
const END = { value: undefined, done: true } as const;

export class AsyncMessageQueue implements AsyncIterable<SDKUserMessage> {
  readonly #pending: Entry[] = [];
  readonly #pulls: Pull[] = [];
  #isClosed = false;

  push(message: SDKUserMessage): void {
    this.#add({ take: () => message });
  }

  /** Settles when the program has the message. The check runs in that moment: a throw refuses it. */
  pushGuarded(message: SDKUserMessage, assertDispatch: () => void): Promise<void> {
    return new Promise((resolve, reject) => {
      const closed = () => reject(new Error(CLOSED));
      if (this.#isClosed) return closed();
      this.#add({
        closed,
        take: () => {
          try {
            assertDispatch();
          } catch (refusal) {
            reject(refusal);
            return null;
          }
          queueMicrotask(resolve);
          return message;
        },
      });
    });
  }

  close(): void {
    if (this.#isClosed) return;
    this.#isClosed = true;
    for (const { closed } of this.#pending.splice(0)) closed?.();
    for (const pull of this.#pulls.splice(0)) pull(END);
  }

  [Symbol.asyncIterator](): { next(): Promise<IteratorResult<SDKUserMessage, undefined>> } {
    return {
      next: () =>
        new Promise((resolve) => {
          for (let entry = this.#pending.shift(); entry; entry = this.#pending.shift()) {
            const message = entry.take();
            if (message) return resolve({ value: message, done: false });
          }
          if (this.#isClosed) resolve(END);
          else this.#pulls.push(resolve);
        }),
    };
  }

  #add(entry: Entry): void {
    if (this.#isClosed) throw new Error(CLOSED);
    const pull = this.#pulls.shift();
    if (!pull) {
      this.#pending.push(entry);
      return;
    }
    const message = entry.take();
    if (message) pull({ value: message, done: false });
    else if (this.#isClosed) pull(END);
    else this.#pulls.unshift(pull);
  }
}
