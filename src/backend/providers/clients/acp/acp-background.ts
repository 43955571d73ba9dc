/**
 * Some programs go on in the background after a turn, and begin another one by themselves without a word to this client. Such a
 * session is looked at for a while: when it has changed, it is loaded once more, and what the chat has not shown becomes a turn.
 */
import { randomUUID } from 'node:crypto';
import { setTimeout as delay } from 'node:timers/promises';
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import type { AcpThread, AcpTurn } from './acp-session.ts';
import type { AcpTurns } from './acp-turns.ts';

const WATCH_MS = 60_000;
const FIRST_POLL_MS = 2000;
const LONGEST_POLL_MS = 15_000;
const QUIET_MS = 20_000;
const LOAD_TIMEOUT_MS = 30_000;

export interface AcpBackgroundPorts {
  readonly turns: AcpTurns;
  readonly turnStallMs: number;
  readonly isHeld: (thread: AcpThread) => boolean;
  readonly isOpening: (sessionId: string) => boolean;
  /** Whether the program can load sessions and tell when they changed. */
  readonly canReplay: () => boolean;
  readonly updatedAt: (thread: AcpThread) => Promise<string | null>;
  readonly load: (thread: AcpThread) => Promise<unknown>;
  readonly diagnostic: (line: string) => void;
}

/** What the chat can know again. A message that has no text yet is stored when it begins, so it has no id yet. */
export const shownEntryId = ({ sessionUpdate, toolCallId, messageId, content }: DynamicRecord): string | null => {
  if (sessionUpdate === 'tool_call' || sessionUpdate === 'tool_call_update') return isString(toolCallId) ? toolCallId : null;
  if (sessionUpdate !== 'agent_message_chunk' && sessionUpdate !== 'agent_thought_chunk') return null;
  return isDynamicRecord(content) && isString(content.text) && content.text !== '' && isString(messageId) ? messageId : null;
};

export class AcpBackground {
  readonly #ports: AcpBackgroundPorts;
  readonly #buffers = new Map<string, DynamicRecord[]>();

  constructor(ports: AcpBackgroundPorts) {
    this.#ports = ports;
  }

  /** True for an update of a session that is being loaded once more: it reaches no turn. */
  hear(thread: AcpThread, update: DynamicRecord): boolean {
    const buffer = this.#buffers.get(thread.id);
    buffer?.push(update);
    return buffer !== undefined;
  }

  watch(thread: AcpThread): void {
    if (!this.#ports.canReplay()) return;
    const isWatched = thread.backgroundUntil > 0;
    thread.backgroundUntil = Date.now() + WATCH_MS;
    if (!isWatched) void this.#watch(thread);
  }

  async #watch(thread: AcpThread): Promise<void> {
    const { diagnostic, isHeld, isOpening, turns, turnStallMs, updatedAt } = this.#ports;
    let pause = FIRST_POLL_MS;
    // What the turn itself changed is shown already.
    thread.backgroundUpdatedAt = await updatedAt(thread).catch(() => null);
    while (isHeld(thread) && (thread.backgroundUntil > Date.now() || thread.turn?.unprompted)) {
      await delay(pause, null, { ref: false });
      pause = Math.min(pause * 2, LONGEST_POLL_MS);
      if (isOpening(thread.id) || (thread.turn && !thread.turn.unprompted)) continue;
      const changed = await updatedAt(thread).catch(() => null);
      if (changed !== null && changed !== thread.backgroundUpdatedAt) {
        const hasRun = await this.#replay(thread).catch((failure: unknown) => {
          diagnostic(`ACP background replay failed: ${failure instanceof Error ? failure.message : String(failure)}`);
          return false;
        });
        pause = FIRST_POLL_MS;
        if (hasRun) {
          thread.backgroundUpdatedAt = changed;
          thread.backgroundUntil = Math.max(thread.backgroundUntil, Date.now() + WATCH_MS);
        }
      }
      const { turn } = thread;
      if (!turn?.unprompted) continue;
      pause = FIRST_POLL_MS;
      if (turn.completing || turn.waitingOnUser > 0) continue;
      const limit = turn.toolItems.size > 0 ? turnStallMs : QUIET_MS;
      if (Date.now() - turn.lastActivityAt >= limit) turns.complete(thread, turn, 'completed', null);
    }
    thread.backgroundUntil = 0;
    thread.backgroundUpdatedAt = null;
  }

  async #replay(thread: AcpThread): Promise<boolean> {
    const { isOpening, load } = this.#ports;
    if (thread.backgroundReplay || isOpening(thread.id) || (thread.turn && !thread.turn.unprompted)) return false;
    const buffer: DynamicRecord[] = [];
    const released = Promise.withResolvers<void>();
    this.#buffers.set(thread.id, buffer);
    thread.backgroundReplay = released.promise;
    const release = () => {
      if (this.#buffers.get(thread.id) === buffer) this.#buffers.delete(thread.id);
      if (thread.backgroundReplay === released.promise) thread.backgroundReplay = null;
      released.resolve();
    };
    // When nobody waits for the answer any more, what still comes must not reach the chat.
    const loaded = load(thread).finally(release);
    loaded.catch(() => {});
    const isLoaded = await Promise.race([loaded.then(() => true), delay(LOAD_TIMEOUT_MS, false, { ref: false })]);
    if (!isLoaded) throw new Error('The session was not loaded in time.');
    this.#apply(thread, buffer);
    return true;
  }

  #apply(thread: AcpThread, updates: readonly DynamicRecord[]): void {
    const { turns } = this.#ports;
    const ids = updates.map(shownEntryId);
    const lastShown = ids.findLastIndex((id) => id !== null && thread.shownIds.has(id));
    if (lastShown < 0) return;
    const fresh = new Set(ids.slice(lastShown + 1).filter((id): id is string => id !== null && !thread.shownIds.has(id)));
    if (Date.now() < thread.backgroundSkipUntil) {
      for (const id of fresh) thread.shownIds.add(id);
      return;
    }
    const open = thread.turn?.unprompted ? thread.turn : null;
    const added = open === null ? '' : addedText(open, updates);
    if (fresh.size === 0 && !open?.toolItems.size && added === '') return;
    const turn = open ?? turns.begin(thread, randomUUID(), { unprompted: true, answerOptional: true });
    if (!open) turns.announce(thread, turn);
    if (added !== '') {
      const content = { type: 'text', text: added };
      turns.apply(thread, turn, { sessionUpdate: 'agent_message_chunk', messageId: turn.textMessageId, content });
    }
    const openCalls = new Set(turn.toolItems.keys());
    updates.forEach((update, index) => {
      const id = ids[index] ?? null;
      if (id !== null && (fresh.has(id) || openCalls.has(id))) turns.apply(thread, turn, update);
    });
    turn.lastActivityAt = Date.now();
  }
}

/** How the message that the turn writes now has grown. */
const addedText = ({ text, textMessageId, textMessageStart }: AcpTurn, updates: readonly DynamicRecord[]): string => {
  if (textMessageId === null) return '';
  const whole = updates
    .filter(({ sessionUpdate, messageId }) => sessionUpdate === 'agent_message_chunk' && messageId === textMessageId)
    .map(({ content }) => (isDynamicRecord(content) && isString(content.text) ? content.text : ''))
    .join('');
  const shown = text.slice(textMessageStart);
  return whole.startsWith(shown) ? whole.slice(shown.length) : '';
};
