import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { ConversationSnapshot } from '@tevu/contracts/conversation-snapshot';
import { sourceText } from '@tevu/i18n/source-text';
import { createTevuLogger } from '../core/logger.ts';
import type { Synchronous } from '../database/connection.ts';
import type { DatabaseCore } from '../database/database-core.ts';
import type { ConversationAgent, ConversationAgents } from './agents.ts';
import { copyOf, isSameContent, isStoredAlike } from './content.ts';
import { ConversationMemory } from './conversation-memory.ts';
import type { ConversationQueries } from './conversation-queries.ts';
import type { ConversationWriter } from './conversation-writer.ts';
import { byId, type ChangedMessages, LiveConversation } from './live-conversation.ts';
import { ProviderThreads } from './provider-threads.ts';
import type { EventDetail } from './thread-events.ts';

const logger = createTevuLogger('conversations');

const FOREIGN_THREAD = 'Execution thread belongs to another agent.';
const LOADED_MESSAGES = 100;
/** Within a minute. So many mean that something builds the same chat anew again and again. */
const UNSTORED_SENDS_WARNING_COUNT = 100;
const UNSTORED_SENDS_WARNING_INTERVAL_MS = 60_000;

/** Without a thread: the agent's own chat. */
export interface Chat {
  readonly agentId: string;
  readonly threadId?: string | null;
}
export interface ConversationEvent {
  readonly type?: string;
  readonly detail?: EventDetail;
}
interface Emission extends ConversationEvent {
  readonly changed?: ChangedMessages;
}
/** What rides on a chat beside its messages. */
export type SnapshotParts = Pick<ConversationSnapshot, 'linkRecoveries' | 'durableApprovals'>;

export interface RuntimePorts {
  readonly database: DatabaseCore;
  readonly agents: ConversationAgents;
  readonly writer: ConversationWriter;
  readonly queries: ConversationQueries;
  readonly emit: (event: AgentEvent) => void;
  readonly partsOf: (agentId: string, threadId: string) => SnapshotParts;
}

/**
 * The chats that agents work on, in memory. Each has one live snapshot, the same object for everybody: change its messages in
 * place, then hand it to `emitConversation`, which stores what changed and tells the pages. It holds the newest messages,
 * those of the running turn and those that wait for their delivery; all others are in the database.
 */
export class ConversationRuntime {
  readonly threads = new ProviderThreads();
  readonly #ports: RuntimePorts;
  /** By thread; by agent for a chat in which nothing was said yet. */
  readonly #memory = new ConversationMemory();
  readonly #taskThreads = new Set<string>();
  readonly #forgotten = new Set<string>();
  readonly #knownBefore = new WeakMap<ConversationSnapshot, ConversationSnapshot>();
  readonly #publishListeners = new Set<(snapshot: ConversationSnapshot) => void>();

  constructor(ports: RuntimePorts) {
    this.#ports = ports;
  }

  /** Reads the chat when it is not in memory. The thread may be given by its external id. */
  ensureSnapshot(agentId: string, threadId: string | null = null): ConversationSnapshot {
    return this.#ensure({ agentId, threadId }).snapshot;
  }

  loadedSnapshot(agentId: string): ConversationSnapshot | null {
    return this.#loaded(keyOf(agentId, this.#ownThreadId(agentId)));
  }

  /** Of any thread, an agent's own chat too. */
  loadedExecutionSnapshot(threadId: string): ConversationSnapshot | null {
    return this.#loaded(threadId);
  }

  /** The agents' own chats, as far as they are in memory. */
  ownSnapshots(): ConversationSnapshot[] {
    const own = new Set(this.#ports.agents.list().map(({ threadId }) => threadId));
    return this.#snapshots().filter(({ threadId }) => own.has(threadId));
  }

  /** All chats in which a turn runs. */
  activeSnapshots(): ConversationSnapshot[] {
    return this.#snapshots().filter(({ activeTurnId }) => activeTurnId !== null);
  }

  workingSnapshot(agentId: string): ConversationSnapshot | null {
    const snapshot = this.loadedSnapshot(agentId);
    return snapshot?.activeTurnId == null ? null : snapshot;
  }

  workingTaskSnapshots(agentId: string): ConversationSnapshot[] {
    return this.activeSnapshots().filter(
      ({ agentId: owner, threadId }) => owner === agentId && threadId !== null && this.#taskThreads.has(threadId),
    );
  }

  anyWorkingSnapshot(agentId: string): ConversationSnapshot | null {
    return this.activeSnapshots().find((snapshot) => snapshot.agentId === agentId) ?? null;
  }

  snapshotWithTurn(agentId: string, turnId: string): ConversationSnapshot | null {
    return this.activeSnapshots().find((snapshot) => snapshot.agentId === agentId && snapshot.activeTurnId === turnId) ?? null;
  }

  /** Brings one message into the snapshot when it is older than what memory holds. */
  addStoredMessage(snapshot: ConversationSnapshot, messageId: string): ConversationMessage | null {
    const known = snapshot.messages.find(({ id }) => id === messageId);
    if (known !== undefined) return known;
    const { agentId, threadId } = snapshot;
    const [message] = this.#ports.queries.readConversationMessages(agentId, threadId, [messageId]);
    if (message === undefined) return null;
    this.#conversationOf(snapshot).recall(message);
    return message;
  }

  /** Stores what changed in the live snapshot, then tells the pages. Nothing happens when nothing changed. */
  emitConversation(snapshot: ConversationSnapshot, type?: string, detail?: EventDetail): void {
    this.#emit(this.#conversationOf(snapshot), { type, detail });
  }

  /** The same when all that changed are these messages: it then costs no more in a long turn than in a short one. */
  emitMessages(snapshot: ConversationSnapshot, messageIds: readonly string[]): void {
    this.#emit(this.#conversationOf(snapshot), { changed: new Set(messageIds) });
  }

  /** The same for a message that takes new forms often, such as a list of steps: the log keeps its newest form only. */
  emitReplacedMessage(snapshot: ConversationSnapshot, messageId: string, type: string): void {
    this.#emit(this.#conversationOf(snapshot), { type }, messageId);
  }

  /**
   * Changes a chat together with whatever else `work` writes: all of it, or nothing, in memory too. An agent that has no chat
   * gets one.
   */
  change<Result>(chat: Chat, event: ConversationEvent, work: (snapshot: ConversationSnapshot) => Synchronous<Result>): Result {
    const { database } = this.#ports;
    return database.transaction(() => {
      const conversation = this.#ensure(chat);
      database.afterRollback(conversation.savepoint());
      const result = work(conversation.snapshot);
      this.#emit(conversation, event);
      return result;
    });
  }

  /** The thread's rows were written past its live snapshot. A chat that is not in memory needs nothing. */
  reload(threadId: string): void {
    const conversation = this.#memory.find(threadId);
    if (conversation === null) return;
    const { agentId } = conversation.snapshot;
    conversation.refresh(this.#ports.queries.readConversationPage(agentId, threadId, { type: 'latest' }, LOADED_MESSAGES));
    this.#publish(conversation);
  }

  /** Tells the pages, whether or not anything changed. */
  publishConversation(snapshot: ConversationSnapshot): void {
    const conversation = this.#conversationOf(snapshot);
    conversation.isUntold = true;
    this.#publish(conversation);
  }

  /** What the pages knew before they were told this snapshot. */
  knownBefore(snapshot: ConversationSnapshot): ConversationSnapshot | null {
    return this.#knownBefore.get(snapshot) ?? null;
  }

  /** Hears of every snapshot that went to the pages. */
  onPublished(listener: (snapshot: ConversationSnapshot) => void): void {
    this.#publishListeners.add(listener);
  }

  /**
   * Stores one message that has grown, and answers the new revision; null when there is nothing to store. Whoever calls it
   * tells the pages what was added.
   */
  storeGrowingMessage(snapshot: ConversationSnapshot, messageId: string, addedText: string, detail: EventDetail): number | null {
    const conversation = this.#conversationOf(snapshot);
    const { agentId, threadId, activeTurnId, messages } = snapshot;
    const growing = messages.find(({ id }) => id === messageId);
    if (threadId === null || growing === undefined || this.#forgotten.has(threadId)) return null;
    if (isSameContent(conversation.stored.get(messageId), growing)) return null;
    const message = copyOf(growing);
    const write = { agentId, threadId, activeTurnId, message, addedText, detail };
    this.#noteStored(conversation, this.#ports.writer.persistStreamingMessage(write), [message], []);
    const { published } = conversation;
    const shown = published.messages.map((one) => (one.id === messageId ? message : one));
    conversation.published = { ...published, revision: snapshot.revision, messages: shown };
    this.#ports.database.afterRollback(() => {
      conversation.published = published;
    });
    return snapshot.revision;
  }

  isKnownAgent(agentId: string): boolean {
    return this.#ports.agents.list().some(({ id }) => id === agentId);
  }

  requireKnownAgent(agentId: string): ConversationAgent {
    const agent = this.#ports.agents.list().find(({ id }) => id === agentId);
    if (agent === undefined) throw new Error(sourceText('error.agent.unknown', { id: agentId }));
    return agent;
  }

  /** Any thread that is not an agent's own chat. */
  isExecutionThread(threadId: string): boolean {
    return !this.#ports.agents.list().some((agent) => agent.threadId === threadId);
  }

  registerTaskThread(threadId: string): void {
    this.#taskThreads.add(threadId);
  }

  isTaskThread(threadId: string): boolean {
    return this.#taskThreads.has(threadId);
  }

  /** The thread is deleted: whatever still arrives for it is neither stored nor shown. */
  forgetExecutionThread(threadId: string): void {
    this.#forgotten.add(threadId);
    this.#taskThreads.delete(threadId);
    this.#memory.forget(threadId);
  }

  /** The agent is deleted. */
  forgetAgent(agentId: string): void {
    for (const key of this.#memory.keysOf(agentId)) this.forgetExecutionThread(key);
    this.threads.forgetAgent(agentId);
  }

  /** Lets chats go that nobody used for a while; this happens by itself every ten minutes. */
  evictIdle(now?: number): void {
    this.#memory.evictIdle(now);
  }

  dispose(): void {
    this.#memory.dispose();
  }

  #ensure({ agentId, threadId = null }: Chat): LiveConversation {
    const publicId = threadId === null ? this.#ownThreadId(agentId) : (this.threads.publicThreadId(threadId) ?? threadId);
    const conversation =
      this.#memory.find(keyOf(agentId, publicId)) ?? this.#firstChat(agentId, publicId) ?? this.#load(agentId, publicId);
    if (conversation.snapshot.agentId !== agentId) throw new Error(FOREIGN_THREAD);
    conversation.usedAt = Date.now();
    return conversation;
  }

  #ownThreadId(agentId: string): string | null {
    return this.#ports.agents.list().find(({ id }) => id === agentId)?.threadId ?? null;
  }

  #snapshots(): ConversationSnapshot[] {
    return this.#memory.all().map(({ snapshot }) => snapshot);
  }

  #loaded(key: string): ConversationSnapshot | null {
    const conversation = this.#memory.find(key);
    if (conversation === null) return null;
    conversation.usedAt = Date.now();
    return conversation.snapshot;
  }

  #load(agentId: string, threadId: string | null): LiveConversation {
    const { queries } = this.#ports;
    if (threadId !== null && !queries.hasThread(agentId, threadId)) {
      throw new Error(FOREIGN_THREAD);
    }
    const page = queries.readConversationPage(agentId, threadId, { type: 'latest' }, LOADED_MESSAGES);
    const { activeTurnId, revision, messages } = page;
    const conversation = new LiveConversation({ agentId, threadId, activeTurnId, revision, messages });
    this.#memory.keep(keyOf(agentId, threadId), conversation);
    conversation.trim();
    return conversation;
  }

  /** The chat of an agent that had none when it was looked at, and got one since. */
  #firstChat(agentId: string, threadId: string | null): LiveConversation | null {
    const conversation = this.#memory.find(keyOf(agentId, null));
    if (conversation === null || threadId === null || threadId !== this.#ownThreadId(agentId)) return null;
    this.#moveTo(conversation, threadId);
    return conversation;
  }

  #moveTo(conversation: LiveConversation, threadId: string | null): void {
    const { snapshot } = conversation;
    this.#memory.forget(keyOf(snapshot.agentId, snapshot.threadId));
    snapshot.threadId = threadId;
    this.#memory.keep(keyOf(snapshot.agentId, threadId), conversation);
  }

  #conversationOf(snapshot: ConversationSnapshot): LiveConversation {
    const conversation = this.#memory.of(snapshot);
    const key = keyOf(snapshot.agentId, snapshot.threadId);
    // It may have left memory while somebody held it.
    if (!this.#forgotten.has(key)) this.#memory.find(key);
    conversation.usedAt = Date.now();
    return conversation;
  }

  #emit(conversation: LiveConversation, event: Emission, replacedMessageId?: string): void {
    const { snapshot } = conversation;
    if (this.#forgotten.has(keyOf(snapshot.agentId, snapshot.threadId))) return;
    conversation.sort(event.changed);
    this.#ports.database.transaction(() => {
      const isStored = this.#store(conversation, event, replacedMessageId);
      this.#ports.database.afterCommit(() => {
        if (this.#publish(conversation, event.changed) && !isStored) countUnstoredSend(conversation);
        conversation.trim();
        this.#memory.stayWithinLimit();
      });
    });
  }

  /** Whether there was anything to store. */
  #store(conversation: LiveConversation, { type, detail, changed }: Emission, replacedMessageId?: string): boolean {
    const { writer } = this.#ports;
    const { snapshot, stored, storedTurnId } = conversation;
    const { agentId, activeTurnId } = snapshot;
    const messages = conversation.capture(changed);
    const isLeft = new Set(messages.map(({ id }) => id));
    const removedMessageIds = [...stored.keys()].filter((id) => !isLeft.has(id));
    const differing = messages.filter((message) => {
      const known = stored.get(message.id);
      return known === undefined || !isStoredAlike(known, message);
    });
    if (differing.length === 0 && removedMessageIds.length === 0 && activeTurnId === storedTurnId) return false;
    const threadId = this.#ensureThread(conversation);
    // Older messages that came back into memory are in the database already.
    const newer = new Set(
      writer.changedConversationMessages(
        threadId,
        differing.filter(({ id }) => !stored.has(id)),
      ),
    );
    const changedMessages = differing.filter((message) => stored.has(message.id) || newer.has(message));
    const [message] = changedMessages;
    const write = { agentId, threadId, activeTurnId, eventType: type, detail };
    if (changedMessages.length === 0 && removedMessageIds.length === 0 && activeTurnId === storedTurnId) {
      this.#noteStored(conversation, snapshot.revision, differing, []);
      return false;
    }
    const isReplacement =
      changedMessages.length === 1 &&
      removedMessageIds.length === 0 &&
      activeTurnId === storedTurnId &&
      message?.id === replacedMessageId;
    const revision =
      isReplacement && message !== undefined
        ? writer.persistStreamingMessage({ ...write, message })
        : writer.persistConversationChanges({ ...write, changedMessages, removedMessageIds });
    this.#noteStored(conversation, revision, differing, removedMessageIds);
    return true;
  }

  /** The first message of an agent gives it its chat. */
  #ensureThread(conversation: LiveConversation): string {
    const { snapshot } = conversation;
    const { agentId, threadId } = snapshot;
    if (threadId !== null) return threadId;
    const created = this.#ports.agents.ensureThreadIdNow(agentId);
    this.#moveTo(conversation, created);
    this.#ports.database.afterRollback(() => this.#moveTo(conversation, null));
    return created;
  }

  #noteStored(
    conversation: LiveConversation,
    revision: number,
    messages: readonly ConversationMessage[],
    removedMessageIds: readonly string[],
  ): void {
    const { snapshot, stored, storedTurnId } = conversation;
    const before = snapshot.revision;
    const next = new Map([...stored, ...byId(messages)]);
    for (const id of removedMessageIds) next.delete(id);
    conversation.stored = next;
    conversation.storedTurnId = snapshot.activeTurnId;
    snapshot.revision = revision;
    this.#ports.database.afterRollback(() => {
      conversation.stored = stored;
      conversation.storedTurnId = storedTurnId;
      snapshot.revision = before;
    });
  }

  /** Whether the pages did not have it yet. */
  #publish(conversation: LiveConversation, changed?: ChangedMessages): boolean {
    const { agentId, threadId, activeTurnId, revision } = conversation.snapshot;
    const parts = threadId === null ? {} : this.#ports.partsOf(agentId, threadId);
    const snapshot = { agentId, threadId, activeTurnId, revision, messages: conversation.capture(changed), ...parts };
    const { published, isUntold } = conversation;
    if (!isUntold && isSameContent({ ...published, revision }, snapshot)) return false;
    conversation.published = snapshot;
    conversation.isUntold = false;
    for (const listener of this.#publishListeners) listener(snapshot);
    const told = { ...snapshot, messages: [...snapshot.messages] };
    this.#knownBefore.set(told, published);
    this.#ports.emit({ type: 'conversation', snapshot: told });
    return true;
  }
}

const countUnstoredSend = ({ snapshot, unstoredSends }: LiveConversation): void => {
  const now = Date.now();
  if (now - unstoredSends.since >= UNSTORED_SENDS_WARNING_INTERVAL_MS) Object.assign(unstoredSends, { since: now, count: 0 });
  unstoredSends.count += 1;
  if (unstoredSends.count !== UNSTORED_SENDS_WARNING_COUNT) return;
  const { agentId, threadId, messages } = snapshot;
  const figures = { agentId, threadId, sends: unstoredSends.count, messages: messages.length };
  logger.warn('A chat was sent again with no stored change many times in one minute.', figures);
};

const keyOf = (agentId: string, threadId: string | null): string => threadId ?? `agent:${agentId}`;
