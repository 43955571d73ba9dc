import type { ConversationSnapshot } from '@tevu/contracts/conversation-snapshot';
import type { LiveConversation } from './live-conversation.ts';

const IDLE_MS = 600_000;
/** For everything that could be read again. */
const MEMORY_BYTES = 64 * 1024 * 1024;

/**
 * The chats that are in memory, each under one key. One that leaves comes back as the same object for as long as somebody
 * holds its snapshot, so that there are never two of them.
 */
export class ConversationMemory {
  readonly #live = new Map<string, LiveConversation>();
  readonly #left = new Map<string, WeakRef<ConversationSnapshot>>();
  readonly #conversations = new WeakMap<ConversationSnapshot, LiveConversation>();
  #idleTimer: NodeJS.Timeout | null = null;

  all(): LiveConversation[] {
    return [...this.#live.values()];
  }

  find(key: string): LiveConversation | null {
    const live = this.#live.get(key);
    if (live !== undefined) return live;
    const snapshot = this.#left.get(key)?.deref();
    this.#left.delete(key);
    const conversation = snapshot && this.#conversations.get(snapshot);
    if (conversation === undefined) return null;
    this.keep(key, conversation);
    return conversation;
  }

  /** The chat to which a snapshot belongs, even if it was forgotten. */
  of(snapshot: ConversationSnapshot): LiveConversation {
    const conversation = this.#conversations.get(snapshot);
    if (conversation === undefined) throw new TypeError('Only the live snapshot of a chat can be stored and shown.');
    return conversation;
  }

  keep(key: string, conversation: LiveConversation): void {
    this.#live.set(key, conversation);
    this.#conversations.set(conversation.snapshot, conversation);
    this.#idleTimer ??= setInterval(() => this.evictIdle(), IDLE_MS).unref();
  }

  forget(key: string): void {
    this.#live.delete(key);
    this.#left.delete(key);
  }

  /** Those that left but may come back included. */
  keysOf(agentId: string): string[] {
    return [...this.#live.keys(), ...this.#left.keys()].filter((key) => this.find(key)?.snapshot.agentId === agentId);
  }

  /** Lets chats go that nobody used for a while. */
  evictIdle(now: number = Date.now()): void {
    for (const [key, conversation] of this.#live) {
      if (now - conversation.usedAt >= IDLE_MS && conversation.isSettled) this.#leave(key, conversation);
    }
    if (this.#live.size === 0) this.dispose();
  }

  /** Lets the chats go that were not used for longest, then older messages of those that work. */
  stayWithinLimit(): void {
    const chats = [...this.#live];
    let excess = chats.reduce((sum, [, { completedBytes }]) => sum + completedBytes, 0) - MEMORY_BYTES;
    if (excess <= 0) return;
    chats.sort(([, one], [, other]) => one.usedAt - other.usedAt);
    for (const [key, conversation] of chats) {
      if (excess <= 0) return;
      const { completedBytes } = conversation;
      if (conversation.isSettled) this.#leave(key, conversation);
      else conversation.trim(0, Math.max(0, completedBytes - excess));
      excess -= completedBytes;
    }
  }

  dispose(): void {
    if (this.#idleTimer !== null) clearInterval(this.#idleTimer);
    this.#idleTimer = null;
  }

  #leave(key: string, conversation: LiveConversation): void {
    this.#live.delete(key);
    this.#left.set(key, new WeakRef(conversation.snapshot));
  }
}
