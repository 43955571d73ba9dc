/**
 * The messages of one chat, as far as the window knows them, put together from three sources that overtake each other:
 *
 * - pages: a stretch of the chat without gaps, as it was when the host read it;
 * - snapshots: the newest messages and all of the running turn, but of the older ones only some;
 * - deltas: text by which a message has grown.
 *
 * Each message knows the revision at which its content held, so nothing older replaces it. A page counts as if it had arrived
 * the moment it was read: what has happened since is applied once more on top of it. So the order of arrival does not matter, and
 * the chat is always what a fresh load would show.
 */
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { ConversationDelta, ConversationPage, ConversationSnapshot } from '@tevu/contracts/conversation-snapshot';
import { ownValue } from '@tevu/contracts/runtime-values';
import { isSameValue } from './stored-record.ts';

export type ChatEvent =
  | { readonly type: 'snapshot'; readonly snapshot: ConversationSnapshot }
  | { readonly type: 'delta'; readonly delta: ConversationDelta };
export type History = ConversationPage['pageInfo'];

interface Entry {
  readonly message: ConversationMessage;
  readonly revision: number;
}
/** Messages without a gap between them, oldest first. */
interface Stretch {
  readonly ids: readonly string[];
  /** Null as long as only snapshots tell of the chat: then there may be gaps. */
  readonly older: History | null;
}
/** A page on its way. */
export interface PageRead {
  readonly firstEvent: number;
}
export interface ChatChanges {
  /** Messages came, went or moved. */
  listChanged: boolean;
  /** Messages with new content. */
  readonly touched: Set<string>;
  /** Messages that were said just now. */
  readonly arrived: ConversationMessage[];
}

/** The revision of a message whose text may have a hole: it does not grow until it is told whole. */
const INCOMPLETE = -1;
/** There is more, but the way to it is lost: it is found again around the oldest message. */
const LOST_HISTORY: History = { hasOlder: true, olderCursor: null };
/** What a chat keeps that nobody looks at. */
const KEPT_MESSAGES = 50;

const idsOf = ({ messages }: { readonly messages: readonly ConversationMessage[] }): string[] => messages.map(({ id }) => id);
/** What stands in a stretch above the place where the other one begins, if it does so in there. */
const leadingTo = (stretch: readonly string[], earlier: readonly string[]): string[] => {
  const isInStretch = new Set(stretch);
  // A message may have moved from one to the other.
  return earlier.slice(0, Math.max(0, earlier.indexOf(stretch[0] ?? ''))).filter((id) => !isInStretch.has(id));
};
const noChanges = (): ChatChanges => ({ listChanged: false, touched: new Set(), arrived: [] });

export class ChatLog {
  threadId: string | null = null;
  activeTurnId: string | null = null;
  /** What quoted messages said that are not among the others; null for one that exists no more. */
  readonly quoted = new Map<string, ConversationMessage | null>();
  readonly #entries = new Map<string, Entry>();
  /** Reaches to the newest message. */
  #tail: Stretch = { ids: [], older: null };
  /** Around an older message, with a gap before the newest ones. Shown in place of those. */
  #window: Stretch | null = null;
  /** At which the tail was complete. */
  #revision = -1;
  readonly #reads = new Set<PageRead>();
  #events: ChatEvent[] = [];
  #changes: ChatChanges = noChanges();

  get isLoaded(): boolean {
    return this.#tail.older !== null;
  }
  get isWindowed(): boolean {
    return this.#window !== null;
  }
  /** What lies before the first of the shown messages. The same object for as long as that is the same. */
  get history(): History {
    return this.#shown.older ?? LOST_HISTORY;
  }
  /** The messages to show, oldest first. */
  get messages(): ConversationMessage[] {
    return this.#messagesOf(this.#shown);
  }
  /** Whatever is shown: the newest messages, oldest first. */
  get newestMessages(): ConversationMessage[] {
    return this.#messagesOf(this.#tail);
  }
  get #shown(): Stretch {
    return this.#window ?? this.#tail;
  }
  message(id: string): ConversationMessage | undefined {
    return this.#entries.get(id)?.message;
  }
  /** What has changed since the last call. */
  takeChanges(): ChatChanges {
    const changes = this.#changes;
    this.#changes = noChanges();
    return changes;
  }

  /** Call it when a page is asked for, and `endRead` when its answer has been applied or came to nothing. */
  beginRead(): PageRead {
    const read = { firstEvent: this.#events.length };
    this.#reads.add(read);
    return read;
  }
  endRead(read: PageRead): void {
    this.#reads.delete(read);
    if (this.#reads.size === 0) this.#events = [];
  }

  applyEvent(event: ChatEvent): void {
    if (this.#reads.size > 0) this.#events.push(event);
    this.#apply(event);
  }

  /** The newest messages. Those that were loaded before them stay where the two meet. */
  applyLatestPage(page: ConversationPage, read: PageRead): void {
    this.#takePage(page);
    const ids = idsOf(page);
    const before = this.isLoaded ? leadingTo(ids, this.#tail.ids) : [];
    this.#setTail({ ids: [...before, ...ids], older: before.length > 0 ? this.#tail.older : page.pageInfo });
    this.#revision = page.revision;
    this.#takeState(page);
    this.#replay(read);
  }

  /** Leaves the messages around an older one. */
  showNewest(): void {
    if (this.#window) this.#changes.listChanged = true;
    this.#window = null;
  }

  /** A page from before the shown messages, or around the first of them. */
  applyOlderPage(page: ConversationPage, read: PageRead): void {
    this.#takePage(page);
    const { ids } = this.#shown;
    const isShown = new Set(ids);
    const stretch = { ids: [...idsOf(page).filter((id) => !isShown.has(id)), ...ids], older: page.pageInfo };
    if (this.#window) this.#window = stretch;
    else this.#setTail(stretch);
    this.#join();
    this.#replay(read);
  }

  /** Shows the messages around an older one; where they meet the newest ones, all of them. */
  applyPageAround(page: ConversationPage, read: PageRead): void {
    this.#takePage(page);
    this.#window = { ids: idsOf(page), older: page.pageInfo };
    this.#join();
    this.#replay(read);
  }

  /** Events were missed: what is known is shown until the next page, which then replaces all of it. */
  loseTrack(): void {
    for (const [id, { message }] of this.#entries) this.#entries.set(id, { message, revision: INCOMPLETE });
    this.#tail = { ids: this.#tail.ids, older: null };
    this.#revision = -1;
  }

  /** Lets go of all but the newest messages. */
  trim(): void {
    this.#window = null;
    if (this.#tail.ids.length > KEPT_MESSAGES) {
      const ids = this.#tail.ids.slice(-KEPT_MESSAGES);
      for (const id of ids) {
        const quote = this.message(this.message(id)?.replyToMessageId ?? '');
        if (quote) this.quoted.set(quote.id, quote);
      }
      this.#setTail({ ids, older: this.#tail.older && LOST_HISTORY });
    }
    const kept = new Set(this.#tail.ids);
    for (const id of [...this.#entries.keys()]) if (!kept.has(id)) this.#entries.delete(id);
    const isQuoted = new Set(this.newestMessages.map(({ replyToMessageId }) => replyToMessageId));
    for (const id of [...this.quoted.keys()]) if (!isQuoted.has(id)) this.quoted.delete(id);
    this.#changes.listChanged = true;
  }

  #messagesOf({ ids }: Stretch): ConversationMessage[] {
    return ids.flatMap((id) => this.message(id) ?? []);
  }

  #setTail(tail: Stretch): void {
    this.#tail = tail;
    this.#changes.listChanged = true;
  }

  #put(message: ConversationMessage, revision: number): void {
    const known = this.#entries.get(message.id);
    const isSame = known !== undefined && isSameValue(known.message, message);
    // Whoever keeps what it made of a message finds the same object.
    this.#entries.set(message.id, { message: isSame ? known.message : message, revision });
    if (!isSame) this.#changes.touched.add(message.id);
  }

  #takePage({ messages, references, revision }: ConversationPage): void {
    for (const message of messages) {
      if ((this.#entries.get(message.id)?.revision ?? INCOMPLETE) < revision) this.#put(message, revision);
    }
    for (const { replyToMessageId: quote } of messages) {
      if (quote && !this.#entries.has(quote)) this.quoted.set(quote, ownValue(references, quote) ?? null);
    }
    this.#changes.listChanged = true;
  }

  #takeState({ threadId, activeTurnId }: ConversationSnapshot): void {
    this.threadId = threadId;
    this.activeTurnId = activeTurnId;
  }

  #replay({ firstEvent }: PageRead): void {
    for (const event of this.#events.slice(firstEvent)) this.#apply(event);
  }

  #apply(event: ChatEvent): void {
    if (event.type === 'delta') this.#grow(event.delta);
    else this.#takeSnapshot(event.snapshot);
  }

  #grow({ messageId: id, turnId, createdAt, delta, revision }: ConversationDelta): void {
    const known = this.#entries.get(id);
    if (known) {
      if (known.revision === INCOMPLETE || revision <= known.revision) return;
      this.#entries.set(id, { message: { ...known.message, text: known.message.text + delta }, revision });
      this.#changes.touched.add(id);
      return;
    }
    // A message of which the beginning is not known waits for the page or snapshot that brings it whole.
    if (!this.isLoaded || revision <= this.#revision) return;
    const message: ConversationMessage = { id, turnId, author: 'assistant', text: delta, createdAt, status: 'streaming' };
    this.#put(message, revision);
    this.#setTail({ ...this.#tail, ids: [...this.#tail.ids, id] });
    this.#changes.arrived.push(message);
  }

  #takeSnapshot(snapshot: ConversationSnapshot): void {
    const { messages, revision } = snapshot;
    const isNewest = revision >= this.#revision;
    const before = this.#tail.ids;
    const ids = isNewest ? this.#idsAfter(snapshot) : before;
    const isListed = new Set(ids);
    for (const message of messages) {
      const known = this.#entries.get(message.id);
      if (known ? revision < known.revision : !isListed.has(message.id)) continue;
      this.#put(message, revision);
      if (!known && before.length > 0) this.#changes.arrived.push(message);
    }
    if (!isNewest) return;
    this.#revision = revision;
    this.#takeState(snapshot);
    if (ids.length === before.length && ids.every((id, index) => id === before[index])) return;
    this.#setTail({ ids, older: this.#tail.older });
    this.#join();
  }

  /**
   * The newest messages, once the snapshot is taken in. It leaves older messages out, except single ones that the host happens
   * to hold, which stand at its beginning. So a message that it lacks exists no more only when it belongs to the running turn.
   */
  #idsAfter(snapshot: ConversationSnapshot): readonly string[] {
    const told = idsOf(snapshot);
    const { ids, older } = this.#tail;
    if (older === null) return told.slice(-KEPT_MESSAGES);
    const { activeTurnId } = snapshot;
    const isTold = new Set(told);
    const isLeftOut = (id: string) => !isTold.has(id) && (activeTurnId === null || this.message(id)?.turnId !== activeTurnId);
    const above = ids.slice(0, ids.findLastIndex(isLeftOut) + 1);
    const isAbove = new Set(above);
    const isHeld = new Set(ids);
    const firstHeld = told.findIndex((id) => isHeld.has(id));
    const startsAt = told.findIndex((id, index) => !isAbove.has(id) && (index >= firstHeld || !older.hasOlder));
    const newest = startsAt === -1 ? [] : told.slice(startsAt);
    const isNewest = new Set(newest);
    return [...above.filter((id) => !isNewest.has(id) && (isTold.has(id) || isLeftOut(id))), ...newest];
  }

  /** The shown stretch has come to the newest messages: from now on it grows with them. */
  #join(): void {
    if (!this.#window || !this.isLoaded) return;
    const { ids, older } = this.#window;
    const isInTail = new Set(this.#tail.ids);
    const before = leadingTo(this.#tail.ids, ids);
    if (before.length === 0 && !ids.every((id) => isInTail.has(id))) return;
    this.#window = null;
    this.#setTail(before.length === 0 ? this.#tail : { ids: [...before, ...this.#tail.ids], older });
  }
}
