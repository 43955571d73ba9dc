/**
 * The messages of one chat, as far as the window knows them, put together from sources that overtake each other:
 *
 * - pages: a stretch of the chat without gaps, as it was when the host read it;
 * - changes, from this computer: what became of the chat since the last ones;
 * - snapshots, from joined servers: the newest messages and all of the running turn, but of the older ones only some;
 * - deltas, from there too: text by which a message has grown.
 *
 * Each message knows the revision at which its content held, so nothing older replaces it. A page counts as if it had arrived
 * the moment it was read: what has happened since is applied once more on top of it. So the order of arrival does not matter, and
 * the chat is always what a fresh load would show.
 */
import type { ChatUpdate } from '@tevu/contracts/conversation-changes';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { ConversationDelta, ConversationPage, ConversationSnapshot } from '@tevu/contracts/conversation-snapshot';
import type { AgentApproval } from '@tevu/contracts/ipc-approvals';
import { ownValue } from '@tevu/contracts/runtime-values';
import { isSameValue } from './stored-record.ts';

export type ChatEvent =
  | { readonly type: 'changes'; readonly changes: ChatUpdate }
  | { readonly type: 'snapshot'; readonly snapshot: ConversationSnapshot }
  | { readonly type: 'delta'; readonly delta: ConversationDelta };
export type History = ConversationPage['pageInfo'];

interface Entry {
  readonly message: ConversationMessage;
  readonly revision: number;
  /** At which it was told first. */
  readonly since: number;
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
const UNKNOWN_HISTORY: History = { hasOlder: false, olderCursor: null };
/** What a chat keeps that nobody looks at. */
const KEPT_MESSAGES = 50;

const idsOf = ({ messages }: { readonly messages: readonly ConversationMessage[] }): string[] => messages.map(({ id }) => id);
const countOf = ({ hasOlder, olderCount = Number.NaN }: History): number => (hasOlder ? olderCount : 0);
/**
 * Two stretches as one, when the later one begins inside of the earlier one. A message may have moved there from elsewhere, so
 * the number of messages above must fit too.
 */
const joined = (earlier: Stretch, later: Stretch): Stretch | null => {
  const meeting = earlier.ids.indexOf(later.ids[0] ?? '');
  if (meeting === -1 || earlier.older === null || later.older === null) return null;
  const isLater = new Set(later.ids);
  const above = earlier.ids.slice(0, meeting).filter((id) => !isLater.has(id));
  if (above.length + countOf(earlier.older) !== countOf(later.older)) return null;
  return { ids: [...above, ...later.ids], older: earlier.older };
};
const noChanges = (): ChatChanges => ({ listChanged: false, touched: new Set(), arrived: [] });

export class ChatLog {
  threadId: string | null = null;
  activeTurnId: string | null = null;
  durableApprovals: readonly AgentApproval[] = [];
  /** What quoted messages said that are not among the others; null for one that exists no more. */
  readonly quoted = new Map<string, ConversationMessage | null>();
  readonly #entries = new Map<string, Entry>();
  /** Reaches to the newest message. */
  #tail: Stretch = { ids: [], older: null };
  /** Around an older message, with a gap before the newest ones. Shown in place of those. */
  #window: Stretch | null = null;
  /** At which the tail held all of the newest messages. */
  #revision = INCOMPLETE;
  readonly #reads = new Set<PageRead>();
  #events: ChatEvent[] = [];
  #changes: ChatChanges = noChanges();

  /** All messages from the first shown one on are there. Else the newest page must be read. */
  get isLoaded(): boolean {
    return this.#tail.older !== null;
  }
  get isWindowed(): boolean {
    return this.#window !== null;
  }
  /** What lies before the first of the shown messages. The same object for as long as that is the same. */
  get history(): History {
    return this.#shown.older ?? UNKNOWN_HISTORY;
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

  /** The newest messages take the place of all that were there. */
  applyLatestPage(page: ConversationPage, read: PageRead): void {
    if (!this.#reads.has(read)) return;
    this.#takePage(page);
    this.#setTail({ ids: idsOf(page), older: page.pageInfo });
    this.#revision = page.revision;
    this.#takeState(page);
    this.#replay(read);
  }

  /** Null: it exists no more. */
  takeQuoted(messageId: string, message: ConversationMessage | null): void {
    this.quoted.set(messageId, message);
    this.#changes.listChanged = true;
  }

  /** Leaves the messages around an older one. */
  showNewest(): void {
    if (this.#window) this.#changes.listChanged = true;
    this.#window = null;
  }

  /** The page from before the shown messages. */
  applyOlderPage(page: ConversationPage, read: PageRead): void {
    if (!this.#reads.has(read)) return;
    this.#takePage(page);
    const { ids } = this.#shown;
    const isShown = new Set(ids);
    const stretch = { ids: [...idsOf(page).filter((id) => !isShown.has(id)), ...ids], older: page.pageInfo };
    if (this.#window) this.#window = stretch;
    else this.#setTail(stretch);
    this.#replay(read);
  }

  /** Shows the messages around an older one; where they meet the newest ones, all of them. */
  applyPageAround(page: ConversationPage, read: PageRead): void {
    if (!this.#reads.has(read)) return;
    this.#takePage(page);
    const around = { ids: idsOf(page), older: page.pageInfo };
    // A reader who goes on below keeps what lies above.
    this.#window = (this.#window && joined(this.#window, around)) ?? around;
    this.#join();
    this.#replay(read);
  }

  /** Events were missed, so pages that are on their way count for nothing. What is known stays until the newest page has come. */
  loseTrack(): void {
    this.#reads.clear();
    this.#events = [];
    this.#tail = { ids: this.#tail.ids, older: null };
    this.#revision = INCOMPLETE;
    for (const [id, entry] of this.#entries) this.#entries.set(id, { ...entry, revision: INCOMPLETE });
  }

  /** Nobody looks at the chat: a few of the newest messages are enough until it is loaded again. */
  trim(): void {
    this.#window = null;
    this.#setTail({ ids: this.#tail.ids.slice(-KEPT_MESSAGES), older: null });
    this.quoted.clear();
    const kept = new Set(this.#tail.ids);
    for (const id of [...this.#entries.keys()]) if (!kept.has(id)) this.#entries.delete(id);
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
    this.#entries.set(message.id, { message: isSame ? known.message : message, revision, since: known?.since ?? revision });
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

  #takeState({ threadId, activeTurnId, durableApprovals = [] }: ConversationSnapshot): void {
    Object.assign(this, { threadId, activeTurnId, durableApprovals });
  }

  #replay({ firstEvent }: PageRead): void {
    for (const event of this.#events.slice(firstEvent)) this.#apply(event);
  }

  #apply(event: ChatEvent): void {
    if (event.type === 'changes') this.#takeChanges(event.changes);
    else if (event.type === 'delta') this.#takeDelta(event.delta);
    else this.#takeSnapshot(event.snapshot);
  }

  #takeChanges(changes: ChatUpdate): void {
    const { revision, growth, messages, sameTexts, places, removedMessageIds } = changes;
    for (const piece of growth) this.#grow(piece.messageId, piece.text, piece.revision);
    const isNewest = revision >= this.#revision;
    const { ids: before } = this.#tail;
    const ids = isNewest ? this.#idsAfterChanges(changes) : before;
    for (const message of messages) {
      const { id } = message;
      const known = this.#entries.get(id);
      if (known ? revision < known.revision : !ids.includes(id)) continue;
      if (!sameTexts.includes(id)) this.#put(message, revision);
      else if (known) this.#put({ ...message, text: known.message.text }, known.revision === INCOMPLETE ? INCOMPLETE : revision);
      else this.#put(message, INCOMPLETE);
      if (!known && places.some(({ messageId, isMoved }) => messageId === id && !isMoved)) this.#changes.arrived.push(message);
    }
    if (isNewest) {
      this.#revision = revision;
      const { threadId, activeTurnId = this.activeTurnId, durableApprovals = this.durableApprovals } = changes;
      Object.assign(this, { threadId, activeTurnId, durableApprovals });
    }
    if (ids !== before) this.#setTail({ ...this.#tail, ids: ids.filter((id) => this.#entries.has(id)) });
    const isRemoved = new Set(removedMessageIds);
    this.#drop((id) => isRemoved.has(id) && (this.#entries.get(id)?.since ?? 0) <= revision);
    if (ids !== before) this.#join();
  }

  #takeDelta({ messageId: id, turnId, createdAt, delta, revision }: ConversationDelta): void {
    if (this.#grow(id, delta, revision)) return;
    // A message of which the beginning is not known waits for the page or snapshot that brings it whole.
    if (!this.isLoaded || revision <= this.#revision) return;
    const message: ConversationMessage = { id, turnId, author: 'assistant', text: delta, createdAt, status: 'streaming' };
    this.#put(message, revision);
    this.#setTail({ ...this.#tail, ids: [...this.#tail.ids, id] });
    this.#changes.arrived.push(message);
  }

  /** False for a message of which nothing is known. */
  #grow(id: string, text: string, revision: number): boolean {
    const known = this.#entries.get(id);
    if (!known) return false;
    if (known.revision === INCOMPLETE || revision <= known.revision) return true;
    this.#entries.set(id, { ...known, message: { ...known.message, text: known.message.text + text }, revision });
    this.#changes.touched.add(id);
    return true;
  }

  #takeSnapshot(snapshot: ConversationSnapshot): void {
    this.#dropGone(snapshot);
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

  /** A snapshot holds all of the running turn: what it lacks of that exists no more. */
  #dropGone({ activeTurnId, messages, revision }: ConversationSnapshot): void {
    if (activeTurnId === null) return;
    const isTold = new Set(messages.map(({ id }) => id));
    this.#drop((id) => {
      const entry = this.#entries.get(id);
      return entry?.message.turnId === activeTurnId && entry.since <= revision && !isTold.has(id);
    });
  }

  #drop(isGone: (id: string) => boolean): void {
    if (this.#tail.ids.some(isGone)) this.#setTail({ ...this.#tail, ids: this.#tail.ids.filter((id) => !isGone(id)) });
    if (this.#window?.ids.some(isGone)) {
      this.#window = { ...this.#window, ids: this.#window.ids.filter((id) => !isGone(id)) };
      this.#changes.listChanged = true;
    }
  }

  /** The newest messages, once those that are new or were moved stand in their places. The same list when there are none. */
  #idsAfterChanges({ messages, places }: ChatUpdate): readonly string[] {
    const { ids, older } = this.#tail;
    const next = [...ids];
    for (const { messageId: id, after, isMoved } of places) {
      const place = next.lastIndexOf(id);
      // A page has told it already; one that lacks the message above it is newer than this event.
      if (place !== -1 && (!isMoved || (after !== null && !next.includes(after)))) continue;
      if (place !== -1) next.splice(place, 1);
      const previous = after === null ? -1 : next.lastIndexOf(after);
      if (previous !== -1) next.splice(previous + 1, 0, id);
      else if (older === null) next.push(id);
      // Else it stands above what was read.
      else if (!older.hasOlder) next.unshift(id);
    }
    if (older !== null) return places.length > 0 ? next : ids;
    // Nothing was told of them while this window was not there yet.
    const isListed = new Set(next);
    next.push(...messages.flatMap(({ id }) => (isListed.has(id) ? [] : [id])));
    return next.length > ids.length || places.length > 0 ? next.slice(-KEPT_MESSAGES) : ids;
  }

  /**
   * The newest messages, once the snapshot is taken in. It leaves out older ones, but for single messages that the host happens
   * to hold, which stand at its beginning.
   */
  #idsAfter(snapshot: ConversationSnapshot): readonly string[] {
    const told = idsOf(snapshot);
    const { ids, older } = this.#tail;
    if (older === null) return told.slice(-KEPT_MESSAGES);
    const isTold = new Set(told);
    const above = ids.slice(0, ids.findLastIndex((id) => !isTold.has(id)) + 1);
    const isAbove = new Set(above);
    const isHeld = new Set(ids);
    const firstHeld = told.findIndex((id) => isHeld.has(id));
    const startsAt = told.findIndex((id, index) => !isAbove.has(id) && (index >= firstHeld || !older.hasOlder));
    const newest = startsAt === -1 ? [] : told.slice(startsAt);
    const isNewest = new Set(newest);
    return [...above.filter((id) => !isNewest.has(id)), ...newest];
  }

  /** The shown stretch has come to the newest messages: from now on it grows with them. */
  #join(): void {
    if (!this.#window) return;
    const isInTail = new Set(this.#tail.ids);
    const whole = this.#window.ids.every((id) => isInTail.has(id)) ? this.#tail : joined(this.#window, this.#tail);
    if (!whole) return;
    this.#window = null;
    this.#setTail(whole);
  }
}
