/**
 * The messages of one chat, as far as the window knows them, put together from three sources that overtake each other:
 *
 * - pages: a stretch of the chat without gaps, as it was when the host read it;
 * - snapshots: the newest messages and everything of the running turn, but not every older one;
 * - deltas: text by which a message has grown.
 *
 * Each message knows the revision at which its content held, so nothing older ever replaces it. A page is applied as if it had
 * arrived the moment it was read: whatever has happened since is applied once more on top of it. Whatever the order of arrival,
 * the result is what a fresh load would show.
 */
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { ConversationDelta, ConversationPage, ConversationSnapshot } from '@tevu/contracts/conversation-snapshot';
import { isSameValue } from './stored-record.ts';

export type ChatEvent =
  | { readonly type: 'snapshot'; readonly snapshot: ConversationSnapshot }
  | { readonly type: 'delta'; readonly delta: ConversationDelta };

type PageInfo = ConversationPage['pageInfo'];
interface Entry {
  message: ConversationMessage;
  /** At which the message was as it is here. */
  revision: number;
}
/** Messages that follow each other without a gap, oldest first. */
interface Stretch {
  ids: readonly string[];
  /** Null while only snapshots tell of the chat. */
  older: PageInfo | null;
}

/** More history exists, but the page that led to it is gone: it is found again around the oldest message. */
const UNKNOWN_HISTORY: PageInfo = { hasOlder: true, olderCursor: null };
/** What a chat that nobody looks at keeps. */
const KEPT_MESSAGES = 50;

/** An open page read, for which the log remembers what happens meanwhile. */
export interface PageRead {
  readonly from: number;
}

export class ChatLog {
  threadId: string | null = null;
  activeTurnId: string | null = null;
  /** Of the newest page or event that told which messages there are. */
  revision = -1;
  /** Quoted messages that are in no stretch; null for those that exist no more. */
  readonly quoted = new Map<string, ConversationMessage | null>();
  readonly #entries = new Map<string, Entry>();
  /** Reaches to the newest message. */
  #tail: Stretch = { ids: [], older: null };
  /** Shown in place of the tail: a stretch around an older message. */
  #window: Stretch | null = null;
  readonly #reads = new Set<PageRead>();
  #events: ChatEvent[] = [];

  /** A page has told of the chat; before that the newest messages may have gaps between them. */
  get isLoaded(): boolean {
    return this.#tail.older !== null;
  }
  get isWindowed(): boolean {
    return this.#window !== null;
  }
  get history(): PageInfo {
    return (this.#window ?? this.#tail).older ?? UNKNOWN_HISTORY;
  }
  /** Those to show, oldest first. */
  get messages(): ConversationMessage[] {
    return this.#messagesOf(this.#window ?? this.#tail);
  }
  /** The newest ones, whatever is shown. */
  get newestMessages(): ConversationMessage[] {
    return this.#messagesOf(this.#tail);
  }
  message(id: string): ConversationMessage | undefined {
    return this.#entries.get(id)?.message;
  }

  beginRead(): PageRead {
    const read = { from: this.#events.length };
    this.#reads.add(read);
    return read;
  }
  endRead(read: PageRead): void {
    this.#reads.delete(read);
    if (this.#reads.size === 0) this.#events = [];
  }

  apply(event: ChatEvent): void {
    if (this.#reads.size > 0) this.#events.push(event);
    this.#apply(event);
  }

  /** The newest page. History that was loaded before it stays when the two meet. */
  applyLatestPage(page: ConversationPage, read: PageRead): void {
    this.#putAll(page, Number.POSITIVE_INFINITY);
    const ids = idsOf(page);
    const before = this.isLoaded ? before_(this.#tail.ids, new Set(ids)) : null;
    this.#tail =
      before && before.length > 0 ? { ids: [...before, ...ids], older: this.#tail.older } : { ids, older: page.pageInfo };
    this.#window = null;
    this.#takeState(page);
    this.#finish(read);
  }

  /** A page from before the shown messages, or around the oldest of them. */
  applyOlderPage(page: ConversationPage, read: PageRead): void {
    const shown = this.#window ?? this.#tail;
    const known = new Set(shown.ids);
    const older = idsOf(page).filter((id) => !known.has(id));
    this.#putAll(page, -1);
    this.#show({ ids: [...older, ...shown.ids], older: page.pageInfo });
    this.#finish(read);
  }

  /** Shows the messages around an older one. Where they meet the newest ones, all of them are shown. */
  applyPageAround(page: ConversationPage, read: PageRead): void {
    this.#putAll(page, -1);
    this.#window = { ids: idsOf(page), older: page.pageInfo };
    this.#finish(read);
  }
