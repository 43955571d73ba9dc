import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { ConversationSnapshot } from '@tevu/contracts/conversation-snapshot';
import type { DeliveryStatus } from '@tevu/contracts/queue';
import { copyOf, isSameContent, isStoredAlike } from './content.ts';
import { sortConversationMessages, turnMessageRank } from './display-order.ts';

const COMPLETED_MESSAGES = 100;
const COMPLETED_BYTES = 8 * 1024 * 1024;
/** What a chat is brought down to once it has more than that. */
const TRIMMED_BYTES = 4 * 1024 * 1024;

const UNFINISHED: readonly DeliveryStatus[] = ['queued', 'starting', 'running'];
export const isUnfinished = ({ status }: { readonly status: DeliveryStatus }): boolean => UNFINISHED.includes(status);
export const hasUnfinishedDelivery = ({ delivery, exchange }: ConversationMessage): boolean =>
  (delivery !== undefined && isUnfinished(delivery)) || exchange?.deliveries.some(isUnfinished) === true;

/** The ids of all messages that were added or changed; unknown when it is missing. */
export type ChangedMessages = ReadonlySet<string>;

/**
 * A chat in memory. Its snapshot is one object for everybody, whose messages are changed in place. Beside it stand copies that
 * never change: what the database has, and what the pages know.
 */
export class LiveConversation {
  readonly snapshot: ConversationSnapshot;
  /** By message id, as far as the messages are in memory. */
  stored: ReadonlyMap<string, ConversationMessage>;
  storedTurnId: string | null;
  /** What the pages were told last; until then, what they can read. */
  published: ConversationSnapshot;
  /** The pages must be told, even if nothing has changed. */
  isUntold = true;
  usedAt = Date.now();
  /** How often the pages were told of it lately without anything to store. */
  readonly unstoredSends = { since: 0, count: 0 };
  /** What the messages take that may leave memory, as the last trim found it. */
  completedBytes = 0;
  /** What decided about the place of each message when they were sorted last. */
  readonly #places = new WeakMap<ConversationMessage, string>();
  readonly #sizes = new WeakMap<ConversationMessage, number>();

  /** As it was just read from the database. */
  constructor(snapshot: ConversationSnapshot) {
    this.snapshot = snapshot;
    const messages = snapshot.messages.map(copyOf);
    this.stored = byId(messages);
    this.storedTurnId = snapshot.activeTurnId;
    this.published = { ...snapshot, messages };
  }

  /** Puts the messages into the order in which people see them. */
  sort(changed?: ChangedMessages): void {
    const { messages } = this.snapshot;
    const isInPlace = (message: ConversationMessage) => this.#places.get(message) === placeOf(message);
    if (changed && messages.every((message) => !changed.has(message.id) || isInPlace(message))) return;
    sortConversationMessages(messages);
    for (const message of messages) this.#places.set(message, placeOf(message));
  }

  /** Copies of the messages as they are now. Those that did not change stay the same objects. */
  capture(changed?: ChangedMessages): ConversationMessage[] {
    const { messages } = this.published;
    let place = 0;
    return this.snapshot.messages.map((message) => {
      // Both lists have the same order, but for what is new.
      const told = messages[place];
      if (told?.id === message.id) place += 1;
      if (told?.id === message.id && (changed?.has(message.id) === false || isSameContent(told, message))) return told;
      const stored = this.stored.get(message.id);
      return stored && isSameContent(stored, message) ? stored : copyOf(message);
    });
  }

  /** Answers how to undo whatever happens to the snapshot from now on. Whoever holds one of its messages keeps it. */
  savepoint(): () => void {
    const { activeTurnId, messages } = this.snapshot;
    const objects = [...messages];
    const copies = this.capture();
    return () => {
      this.snapshot.activeTurnId = activeTurnId;
      this.#replaceMessages(objects.map((message, index) => overwrite(message, copies[index])));
    };
  }

  /** Brings an older message back into memory, which is no news for the pages. */
  recall(message: ConversationMessage): void {
    const { published, snapshot } = this;
    snapshot.messages.push(message);
    this.published = { ...published, messages: [...published.messages, copyOf(message)] };
    sortConversationMessages(snapshot.messages);
    sortConversationMessages(this.published.messages);
  }

  /** Takes over what the database has now, but for messages that are still growing. */
  refresh({ activeTurnId, revision, messages }: ConversationSnapshot): void {
    const live = byId(this.snapshot.messages);
    const isGrowing = ({ turnId, status }: ConversationMessage) => turnId === activeTurnId && status === 'streaming';
    this.stored = byId(messages);
    this.storedTurnId = activeTurnId;
    Object.assign(this.snapshot, { activeTurnId, revision });
    this.#replaceMessages(
      messages.map((message) => {
        const known = live.get(message.id);
        if (known === undefined) return copyOf(message);
        return isGrowing(known) ? known : overwrite(known, message);
      }),
    );
  }

  /** Everything in memory is in the database, and nothing runs. */
  get isSettled(): boolean {
    const { activeTurnId, messages } = this.snapshot;
    return (
      activeTurnId === null &&
      this.storedTurnId === null &&
      messages.length === this.stored.size &&
      messages.every((message) => this.#isStored(message))
    );
  }

  /**
   * Lets the oldest messages go, which the database keeps. What belongs to the running turn stays, and so does every message
   * whose delivery has not ended.
   */
  trim(limit: number = COMPLETED_BYTES, trimmed: number = TRIMMED_BYTES): void {
    const completed = this.#completed();
    let keptFrom = Math.max(0, completed.length - COMPLETED_MESSAGES);
    let bytes = completed.slice(keptFrom).reduce((sum, message) => sum + this.#sizeOf(message), 0);
    for (const aim = bytes > limit ? trimmed : bytes; bytes > aim; keptFrom += 1) {
      bytes -= this.#sizeOf(completed[keptFrom]);
    }
    this.completedBytes = bytes;
    if (keptFrom === 0) return;
    const dropped = new Set(completed.slice(0, keptFrom).map(({ id }) => id));
    const isKept = ({ id }: ConversationMessage) => !dropped.has(id);
    this.#replaceMessages(this.snapshot.messages.filter(isKept));
    this.stored = new Map([...this.stored].filter(([id]) => !dropped.has(id)));
    this.published = { ...this.published, messages: this.published.messages.filter(isKept) };
  }

  #replaceMessages(messages: readonly ConversationMessage[]): void {
    this.snapshot.messages.splice(0, Number.POSITIVE_INFINITY, ...messages);
  }

  #completed(): ConversationMessage[] {
    const { activeTurnId, messages } = this.snapshot;
    return messages.filter(
      (message) =>
        (activeTurnId === null || message.turnId !== activeTurnId) && !hasUnfinishedDelivery(message) && this.#isStored(message),
    );
  }

  #isStored(message: ConversationMessage): boolean {
    const stored = this.stored.get(message.id);
    return stored !== undefined && isStoredAlike(stored, message);
  }

  #sizeOf(message: ConversationMessage | undefined): number {
    const stored = message && this.stored.get(message.id);
    if (stored === undefined) return 0;
    const size = this.#sizes.get(stored) ?? sizeOf(stored);
    this.#sizes.set(stored, size);
    return size;
  }
}

export const byId = (messages: readonly ConversationMessage[]): Map<string, ConversationMessage> =>
  new Map(messages.map((message) => [message.id, message]));

const overwrite = (message: ConversationMessage, copy: ConversationMessage | undefined): ConversationMessage => {
  for (const key of Object.keys(message)) Reflect.deleteProperty(message, key);
  return Object.assign(message, copyOf(copy));
};

const placeOf = (message: ConversationMessage): string => `${message.turnId} ${message.createdAt} ${turnMessageRank(message)}`;

const sizeOf = (value: unknown): number => {
  if (typeof value === 'string') return value.length;
  if (typeof value !== 'object' || value === null) return 8;
  return Object.entries(value).reduce((sum, [key, part]) => sum + key.length + sizeOf(part), 0);
};
