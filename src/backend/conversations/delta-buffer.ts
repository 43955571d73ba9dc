import type { AgentEvent } from '@tevu/contracts/agent-events';
import { FEED_TAIL_MARK } from '@tevu/contracts/conversation-item-types';
import type { DatabaseCore } from '../database/database-core.ts';
import type { ConversationRuntime } from './conversation-runtime.ts';

const FLUSH_MS = 100;
const FLUSH_BYTES = 8192;

/** A piece of text by which a message has grown. */
export interface StreamedPiece {
  readonly externalThreadId: string;
  readonly turnId: string;
  readonly messageId: string;
  readonly text: string;
  readonly agentId: string;
  readonly publicThreadId: string;
  readonly createdAt: string;
}

interface Batch {
  readonly first: StreamedPiece;
  text: string;
  bytes: number;
  readonly timer: NodeJS.Timeout;
}

export interface DeltaPorts {
  readonly database: DatabaseCore;
  readonly runtime: ConversationRuntime;
  readonly emit: (event: AgentEvent) => void;
  readonly emitError: (code: string, failure: unknown, agentId: string) => void;
}

/**
 * Gathers streamed text, so that each growing message is stored and sent at most once in 100 ms or 8192 bytes.
 *
 * The live snapshot comes first: add a piece to its message there, then hand it in here. What goes to the pages with a whole
 * conversation is not sent a second time.
 */
export class DeltaBuffer {
  readonly #ports: DeltaPorts;
  /** By program thread, turn and message, in the order in which they began. */
  readonly #batches = new Map<string, Batch>();
  /** Messages whose storing failed last time: people are told once. */
  readonly #failing = new Set<string>();

  constructor(ports: DeltaPorts) {
    this.#ports = ports;
    ports.runtime.onPublished(({ threadId }) => this.#noteShown(threadId));
  }

  buffer(piece: StreamedPiece): void {
    const key = keyOf(piece.externalThreadId, piece.turnId, piece.messageId);
    const batch = this.#batches.get(key);
    const bytes = Buffer.byteLength(piece.text);
    if (batch === undefined) {
      const timer = setTimeout(() => this.#flush(key), FLUSH_MS);
      this.#batches.set(key, { first: piece, text: piece.text, bytes, timer });
      return;
    }
    batch.text += piece.text;
    batch.bytes += bytes;
    if (batch.bytes >= FLUSH_BYTES) this.#flush(key);
  }

  /** Everything that waits for the item, its continuations included. */
  flushItem(externalThreadId: string, turnId: string, itemId: string): void {
    const item = keyOf(externalThreadId, turnId, itemId);
    for (const key of [...this.#batches.keys()]) {
      if (key === item || key.startsWith(item + FEED_TAIL_MARK)) this.#flush(key);
    }
  }

  flushTurn(turnId: string): void {
    for (const [key, { first }] of [...this.#batches]) if (first.turnId === turnId) this.#flush(key);
  }

  /** Stores and sends what waits; nothing is lost when the application ends in the middle of an answer. */
  dispose(): void {
    for (const key of [...this.#batches.keys()]) this.#flush(key);
  }

  #flush(key: string): void {
    const batch = this.#batches.get(key);
    if (batch === undefined) return;
    clearTimeout(batch.timer);
    this.#batches.delete(key);
    const { agentId, publicThreadId: threadId, turnId, messageId, createdAt } = batch.first;
    const { database, runtime, emit, emitError } = this.#ports;
    try {
      const snapshot = runtime.ensureSnapshot(agentId, threadId);
      const detail = { turnId, messageId, bytes: batch.bytes };
      const revision = runtime.storeGrowingMessage(snapshot, messageId, batch.text, detail);
      this.#failing.delete(key);
      if (revision === null || batch.text === '') return;
      const delta = { agentId, threadId, turnId, messageId, delta: batch.text, createdAt, revision };
      database.afterCommit(() => emit({ type: 'conversation-delta', ...delta }));
    } catch (failure) {
      if (!this.#failing.has(key)) emitError('conversation_store_failed', failure, agentId);
      this.#failing.add(key);
      // Without these pieces the shown text would have a hole.
      const snapshot = runtime.loadedExecutionSnapshot(threadId);
      if (snapshot !== null) runtime.publishConversation(snapshot);
    }
  }

  /** The pages have the text; whether it is stored shows when the batch ends. */
  #noteShown(threadId: string | null): void {
    for (const batch of this.#batches.values()) {
      if (batch.first.publicThreadId === threadId) Object.assign(batch, { text: '', bytes: 0 });
    }
  }
}

const keyOf = (externalThreadId: string, turnId: string, messageId: string): string =>
  `${externalThreadId}:${turnId}:${messageId}`;
