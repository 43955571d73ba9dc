/** How an event may be changed while it waits for a busy page. */
export interface Joining<Value> {
  /** An event joins the last one that waits under the same key. */
  readonly key: string;
  /** One value in the place of both, where the earlier one stands; null when they must stay two. */
  readonly join: (waiting: Value, next: Value) => Value | null;
  /** About how long it is as text, and what is left of it once too much waits. Without them it is always sent whole. */
  readonly length?: (value: Value) => number;
  readonly cut?: (value: Value) => Value;
}

export interface EventOptions<Value> {
  /** What the event is about. Events about different subjects may change places; one without a subject never does. */
  readonly subject?: string | undefined;
  readonly joining?: Joining<Value> | undefined;
}

export interface JoiningOptions<Value> extends EventOptions<Value> {
  readonly joining: Joining<Value>;
}

interface Entry {
  readonly subject: string | undefined;
  readonly text: string | null;
  readonly joined: { value: unknown; length: number; readonly joining: Joining<unknown>; readonly write: Write } | null;
  readonly received: (() => void) | undefined;
}
type Write = (value: unknown) => string;

/** What may wait of the events that can be cut. */
const LONGEST_WAIT = 4_194_304;

/**
 * Messages that wait until their page has time. They keep their order, but an event joins an earlier one of its key when nothing
 * stands between them that must not change places with it. So a slow page gets the newest state, and not the way there.
 */
export class PageQueue {
  readonly #longestWait: number;
  #entries: Entry[] = [];
  /** By key, the entries that can still be joined. */
  readonly #open = new Map<string, Entry>();
  #length = 0;

  constructor(longestWait: number = LONGEST_WAIT) {
    this.#longestWait = longestWait;
  }

  get isEmpty(): boolean {
    return this.#entries.length === 0;
  }

  /** A message that is sent as it is. `received` is called once the page has it, or will never get it. */
  add(text: string, { subject, received }: { readonly subject?: string | undefined; readonly received?: () => void } = {}): void {
    for (const [key, open] of this.#open) {
      if (subject === undefined || open.subject === undefined || open.subject === subject) this.#open.delete(key);
    }
    this.#entries.push({ subject, text, joined: null, received });
  }

  /** An event that is written when its turn comes, so nobody may change its value meanwhile. */
  addJoining<Value>(value: Value, { subject, joining }: JoiningOptions<Value>, write: (value: Value) => string): void {
    const { key, length = () => 0 } = joining;
    const waiting = this.#open.get(key)?.joined;
    const both = waiting ? joining.join(waiting.value as Value, value) : null;
    if (waiting && both !== null) {
      this.#length += length(both) - waiting.length;
      Object.assign(waiting, { value: both, length: length(both) });
    } else {
      const joined = { value, length: length(value), joining: joining as Joining<unknown>, write: write as Write };
      const entry = { subject, text: null, joined, received: undefined };
      this.#length += joined.length;
      this.#entries.push(entry);
      this.#open.set(key, entry);
    }
    if (this.#length > this.#longestWait) this.#cut();
  }

  /** The next messages, together about as long as `longest`, or one that is longer. */
  take(longest: number): { readonly texts: string[]; readonly received: () => void } {
    const taken: Entry[] = [];
    const texts: string[] = [];
    let total = 0;
    for (const entry of this.#entries) {
      if (total > longest) break;
      const text = entry.text ?? entry.joined!.write(entry.joined!.value);
      if (texts.length > 0 && total + text.length > longest) break;
      total += text.length;
      texts.push(text);
      taken.push(entry);
    }
    this.#forget(taken);
    return { texts, received: () => tellReceived(taken) };
  }

  clear(): void {
    const entries = this.#entries;
    this.#forget(entries);
    tellReceived(entries);
  }

  #forget(entries: readonly Entry[]): void {
    this.#entries = this.#entries.slice(entries.length);
    for (const entry of entries) {
      if (!entry.joined) continue;
      this.#length -= entry.joined.length;
      const { key } = entry.joined.joining;
      if (this.#open.get(key) === entry) this.#open.delete(key);
    }
  }

  #cut(): void {
    this.#length = 0;
    for (const { joined } of this.#entries) {
      if (!joined) continue;
      const { cut, length = () => 0 } = joined.joining;
      if (cut) joined.value = cut(joined.value);
      joined.length = length(joined.value);
      this.#length += joined.length;
    }
  }
}

const tellReceived = (entries: readonly Entry[]): void => {
  for (const { received } of entries) received?.();
};
