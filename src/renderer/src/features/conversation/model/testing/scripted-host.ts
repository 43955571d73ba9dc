import { changesBetween, changesOfDelta, type UnnumberedUpdate } from '@tevu/contracts/conversation-changes';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type {
  ConversationPage,
  ConversationReadState,
  ConversationSnapshot,
  PageAnchor,
} from '@tevu/contracts/conversation-snapshot';
import type { ChatEvent } from '../chat-log.ts';
import { isIncomingMessage } from '../read-state.ts';

/** Small numbers bring every boundary into short stories. */
const PAGE = 6;
const IN_MEMORY = 8;

/**
 * A host with one chat, for tests. It tells of it as the real ones do. A joined server: first words and changes by snapshots that
 * leave out most older messages, further words by deltas. This computer: everything by what has changed. Pages hold the chat as it
 * stands when they are read.
 */
export class ScriptedHost {
  readonly agentId: string;
  readonly threadId: string;
  readonly messages: ConversationMessage[] = [];
  activeTurnId: string | null = null;
  throughMessageId: string | null = null;
  /** Hears every event the moment it happens. */
  tell: (event: ChatEvent) => void = () => {};
  #revision = 0;
  #made = 0;
  /** Places do not change when others move, so a page can begin at one. */
  readonly #places = new Map<string, number>();
  #lastPlace = 0;
  /** What it tells by snapshots. */
  #memory = new Set<string>();
  readonly #isJoined: boolean;
  /** What its pages know of the messages in memory. */
  #known: ConversationSnapshot;
  #events = 0;

  constructor(agentId = 'ann', { isJoined = false } = {}) {
    this.agentId = agentId;
    this.#isJoined = isJoined;
    this.threadId = `chat-of-${agentId}`;
    this.#known = { ...this.#state(), messages: [] };
  }

  /** As if it had been said long ago. */
  remember(count: number): void {
    for (let index = 0; index < count; index += 1) this.#append(this.#message({ text: `old ${index}` }));
    this.#revision += count;
    this.#known = this.#snapshot();
    this.#forgetOldest();
  }

  startTurn(): void {
    if (this.activeTurnId !== null) return;
    this.activeTurnId = `turn-${this.#made}`;
    this.#add({ author: 'user', source: 'user', text: 'Please', turnId: this.activeTurnId });
  }
  /** The first words of an answer or a thought. */
  say(itemType?: 'commentary' | 'plan'): void {
    if (this.activeTurnId === null) return;
    this.#add({ turnId: this.activeTurnId, status: 'streaming', text: '0', ...(itemType && { itemType }) });
  }
  /** Further words of the newest message that grows. */
  grow(): void {
    const growing = this.messages.findLast(({ status }) => status === 'streaming');
    if (!growing || this.activeTurnId === null) return;
    const delta = ` ${growing.text.split(' ').length}`;
    growing.text += delta;
    this.#revision += 1;
    const { agentId, threadId, activeTurnId: turnId } = this;
    const { id: messageId, createdAt } = growing;
    const event = { agentId, threadId, turnId, messageId, delta, createdAt, revision: this.#revision };
    if (this.#isJoined) this.tell({ type: 'delta', delta: event });
    else this.#tellChanges(changesOfDelta(event));
    this.#known = this.#snapshot();
  }
  /** An empty answer, or a plan without steps, goes again. */
  takeBack(): void {
    const index = this.messages.findLastIndex(({ turnId, status }) => turnId === this.activeTurnId && status === 'streaming');
    if (index === -1 || this.activeTurnId === null) return;
    this.messages.splice(index, 1);
    this.#tellAll();
  }
  endTurn(): void {
    if (this.activeTurnId === null) return;
    for (const message of this.messages) if (message.status === 'streaming') message.status = 'completed';
    this.activeTurnId = null;
    this.#tellAll();
  }
  /** A message that waited is taken up: it stands below what was said meanwhile. */
  move(): void {
    const place = this.messages.findLastIndex(({ author, turnId }) => author === 'user' && turnId !== this.activeTurnId);
    const message = this.messages[place];
    if (!message) return;
    // What waits stays in memory.
    this.#memory.add(message.id);
    this.#known = this.#snapshot();
    this.messages.splice(place, 1);
    this.#append(message);
    this.#tellAll();
  }
  /** Something happens to a message that may be long out of memory. */
  react(place: number): void {
    const message = this.messages[place % Math.max(1, this.messages.length)];
    if (!message) return;
    this.#memory.add(message.id);
    this.#known = this.#snapshot();
    message.reaction = message.reaction ? null : '👍';
    this.#tellAll();
  }

  page(anchor: PageAnchor = { type: 'latest' }): ConversationPage {
    const end =
      anchor.type === 'before'
        ? this.messages.filter(({ id }) => (this.#places.get(id) ?? 0) < Number(anchor.cursor)).length
        : anchor.type === 'around'
          ? Math.min(this.messages.length, this.#indexOf(anchor.messageId) + PAGE / 2)
          : this.messages.length;
    const start = Math.max(0, end - PAGE);
    const [first] = this.messages.slice(start);
    return structuredClone({
      ...this.#state(),
      messages: this.messages.slice(start, end),
      references: {},
      pageInfo: {
        hasOlder: start > 0,
        olderCursor: start > 0 && first ? `${this.#places.get(first.id)}` : null,
        olderCount: start,
      },
      readState: this.readState(),
    });
  }

  readState(): ConversationReadState {
    const lastRead = this.messages.findIndex(({ id }) => id === this.throughMessageId);
    const unread = this.messages.slice(lastRead + 1).filter(isIncomingMessage);
    return { unreadCount: unread.length, firstUnreadMessageId: unread[0]?.id ?? null, throughMessageId: this.throughMessageId };
  }
  markRead(throughMessageId: string | null): ConversationReadState {
    if (this.#indexOf(throughMessageId) > this.#indexOf(this.throughMessageId)) this.throughMessageId = throughMessageId;
    return this.readState();
  }

  #indexOf(id: string | null): number {
    return this.messages.findIndex((message) => message.id === id);
  }
  #state() {
    const { agentId, threadId, activeTurnId } = this;
    return { agentId, threadId, activeTurnId, revision: this.#revision };
  }
  #message(more: Partial<ConversationMessage>): ConversationMessage {
    this.#made += 1;
    const createdAt = new Date(Date.UTC(2026, 0, 1, 0, 0, this.#made)).toISOString();
    return { id: `m${this.#made}`, author: 'assistant', text: '', status: 'completed', createdAt, ...more };
  }
  #add(more: Partial<ConversationMessage>): void {
    this.#append(this.#message(more));
    this.#tellAll();
  }
  #append(message: ConversationMessage): void {
    this.messages.push(message);
    this.#lastPlace += 1;
    this.#places.set(message.id, this.#lastPlace);
    this.#memory.add(message.id);
  }
  #tellAll(): void {
    this.#revision += 1;
    const snapshot = this.#snapshot();
    if (this.#isJoined) this.tell({ type: 'snapshot', snapshot });
    else this.#tellChanges(changesBetween(this.#known, snapshot));
    this.#known = snapshot;
    this.#forgetOldest();
  }
  #tellChanges(changes: UnnumberedUpdate): void {
    this.#events += 1;
    this.tell({ type: 'changes', changes: structuredClone({ ...changes, number: this.#events, firstNumber: this.#events }) });
  }
  /** Messages that are as they were stay the same objects. */
  #snapshot(): ConversationSnapshot {
    const known = new Map(this.#known.messages.map((message) => [JSON.stringify(message), message]));
    const messages = this.messages.filter(({ id }) => this.#memory.has(id));
    return { ...this.#state(), messages: messages.map((one) => known.get(JSON.stringify(one)) ?? structuredClone(one)) };
  }
  /** The running turn stays. */
  #forgetOldest(): void {
    const { activeTurnId } = this;
    const held = this.messages.filter(({ id }) => this.#memory.has(id));
    const settled = held.filter(({ turnId }) => activeTurnId === null || turnId !== activeTurnId);
    for (const { id } of settled.slice(0, -IN_MEMORY)) this.#memory.delete(id);
    this.#known = this.#snapshot();
  }
}
