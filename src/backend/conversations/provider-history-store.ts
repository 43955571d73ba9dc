import type { ProviderId } from '@tevu/contracts/agents';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import { isString } from '@tevu/contracts/runtime-values';
import type { DatabaseRow } from '../database/connection.ts';
import type { DatabaseCore } from '../database/database-core.ts';
import { optionalNumberColumn, optionalStringColumn, requiredNumberColumn, requiredStringColumn } from '../database/rows.ts';
import type { HistoryFragment, ThreadItem } from '../providers/clients/contract.ts';
import { decodeStoredThreadItem } from '../providers/clients/thread-items.ts';
import { isSameContent } from './content.ts';
import { boundedPageSize } from './conversation-pages.ts';
import type { ConversationWriter } from './conversation-writer.ts';
import type { EventDetail } from './thread-events.ts';

const IMPORT_STATES = ['pending', 'active', 'complete', 'failed'] as const;
type ImportState = (typeof IMPORT_STATES)[number];

/** The stream of one provider session into its thread. */
export interface ProviderHistoryImport {
  readonly sessionId: string;
  readonly threadId: string;
  readonly provider: string;
  readonly externalSessionId: string;
  readonly cursor: unknown;
  readonly state: ImportState;
  readonly createdAt: string;
  readonly updatedAt: string;
}
export interface StagedTurn {
  readonly sessionId: string;
  readonly turnId: string;
  readonly status: string | null;
  /** Seconds since the epoch. */
  readonly startedAt: number | null;
  readonly complete: boolean;
  readonly imported: boolean;
  readonly updatedAt: string;
}
export interface StagedItem {
  readonly itemKey: string;
  readonly itemIndex: number;
  readonly item: ThreadItem;
  readonly imported: boolean;
}
export type StagedTurnCursor = Pick<StagedTurn, 'startedAt' | 'turnId'>;

const PAGE = 50;

/**
 * Keeps what a program tells of its past until it stands in the conversation. A page that fails can be read again: its
 * messages and the marks of its items are written together.
 */
export class ProviderHistoryStore {
  readonly #database: DatabaseCore;
  readonly #writer: ConversationWriter;

  constructor(database: DatabaseCore, writer: ConversationWriter) {
    this.#database = database;
    this.#writer = writer;
  }

  ensureImport(session: {
    readonly sessionId: string;
    readonly threadId: string;
    readonly provider: ProviderId;
    readonly externalSessionId: string;
  }): ProviderHistoryImport {
    const { sessionId, threadId, provider, externalSessionId } = session;
    const now = new Date().toISOString();
    this.#database.connection.run(
      `INSERT INTO provider_history_imports
         (session_id, thread_id, provider, external_session_id, cursor_json, state, created_at, updated_at)
       VALUES (:sessionId, :threadId, :provider, :externalSessionId, NULL, 'pending', :now, :now)
       ON CONFLICT (session_id) DO UPDATE SET thread_id = excluded.thread_id, provider = excluded.provider,
         external_session_id = excluded.external_session_id, updated_at = excluded.updated_at
       WHERE (thread_id, provider, external_session_id) IS NOT
         (excluded.thread_id, excluded.provider, excluded.external_session_id)`,
      { sessionId, threadId, provider, externalSessionId, now },
    );
    return this.#requireImport(sessionId);
  }

  readImport(sessionId: string): ProviderHistoryImport | null {
    const row = this.#database.connection.row('SELECT * FROM provider_history_imports WHERE session_id = ?', sessionId);
    return row && importOf(row);
  }

  /** Keeps the stored cursor when none is given. */
  markImportState(sessionId: string, state: ImportState, cursor?: unknown): void {
    this.#requireImport(sessionId);
    this.#database.connection.run(
      `UPDATE provider_history_imports SET state = ?, updated_at = ?, cursor_json = coalesce(?, cursor_json) WHERE session_id = ?`,
      state,
      new Date().toISOString(),
      cursor === undefined ? null : JSON.stringify(cursor),
      sessionId,
    );
  }

  /** `turnImported`: the turn stands in the conversation already, and this changes nothing of it. */
  stageFragment(sessionId: string, fragment: HistoryFragment): { readonly turnImported: boolean } {
    return this.#database.transaction(() => {
      const { turnId, items, itemOffset = 0, complete } = fragment;
      const stored = this.#turn(sessionId, turnId);
      const status = fragment.status ?? stored?.status ?? null;
      const startedAt = fragment.startedAt ?? stored?.startedAt ?? null;
      const changes = items.filter((item, index) => this.#stageItem(sessionId, turnId, item, itemOffset + index));
      const isSame = stored !== null && changes.length === 0 && stored.status === status && (stored.complete || !complete);
      const imported = isSame && stored.imported;
      this.#database.connection.run(
        `INSERT INTO provider_history_turns (session_id, turn_id, turn_status, turn_started_at, complete, imported, updated_at)
         VALUES (?, ?, ?, ?, ?, ?, ?)
         ON CONFLICT (session_id, turn_id) DO UPDATE SET turn_status = excluded.turn_status,
           turn_started_at = excluded.turn_started_at, complete = excluded.complete, imported = excluded.imported,
           updated_at = excluded.updated_at`,
        sessionId,
        turnId,
        status,
        startedAt,
        complete || stored?.complete ? 1 : 0,
        imported ? 1 : 0,
        new Date().toISOString(),
      );
      return { turnImported: imported };
    });
  }

  /** Newest first; turns without a time come last. No next cursor: there are no more. */
  readStagedTurnPage(
    sessionId: string,
    { after, limit = PAGE }: { readonly after?: StagedTurnCursor; readonly limit?: number } = {},
  ): { readonly turns: StagedTurn[]; readonly nextCursor: StagedTurnCursor | null } {
    const size = boundedPageSize(limit);
    const turns = this.#database.connection
      .rows(
        // A time before all others stands for none.
        `SELECT * FROM provider_history_turns WHERE session_id = ? AND (coalesce(turn_started_at, -1), turn_id) < (?, ?)
         ORDER BY coalesce(turn_started_at, -1) DESC, turn_id DESC LIMIT ?`,
        sessionId,
        after === undefined ? Number.MAX_SAFE_INTEGER : (after.startedAt ?? -1),
        after?.turnId ?? '',
        size,
      )
      .map(turnOf);
    const last = turns.length === size ? turns.at(-1) : undefined;
    return { turns, nextCursor: last === undefined ? null : { startedAt: last.startedAt, turnId: last.turnId } };
  }

  /** Whether a turn that the program completed does not stand in the conversation yet. */
  hasTurnToImport(sessionId: string): boolean {
    return (
      this.#database.connection.row(
        'SELECT 1 FROM provider_history_turns WHERE session_id = ? AND imported = 0 AND complete = 1 LIMIT 1',
        sessionId,
      ) !== null
    );
  }

  readStagedItems(request: {
    readonly sessionId: string;
    readonly turnId: string;
    readonly afterIndex?: number;
    readonly limit?: number;
    readonly pendingOnly?: boolean;
  }): StagedItem[] {
    const { sessionId, turnId, afterIndex = -1, limit = PAGE, pendingOnly = false } = request;
    return this.#database.connection
      .rows(
        `SELECT * FROM provider_history_staging WHERE session_id = ? AND turn_id = ? AND item_index > ? AND imported <= ?
         ORDER BY item_index, item_key LIMIT ?`,
        sessionId,
        turnId,
        afterIndex,
        pendingOnly ? 0 : 1,
        boundedPageSize(limit),
      )
      .map((row) => ({
        itemKey: requiredStringColumn(row, 'item_key'),
        itemIndex: requiredNumberColumn(row, 'item_index'),
        item: decodeStoredThreadItem(JSON.parse(requiredStringColumn(row, 'item_json'))),
        imported: row.imported === 1,
      }));
  }

  /** Writes messages of a turn into the conversation, and marks what they were made of. */
  importPage(page: {
    readonly sessionId: string;
    readonly turnId: string;
    readonly agentId: string;
    readonly threadId: string;
    readonly messages: readonly ConversationMessage[];
    readonly throughItemIndex?: number;
    /** The turn has no further page. */
    readonly complete: boolean;
    readonly detail: EventDetail;
  }): void {
    const { sessionId, turnId, throughItemIndex, complete, messages } = page;
    if (throughItemIndex !== undefined && !(Number.isSafeInteger(throughItemIndex) && throughItemIndex >= 0)) {
      throw new Error('Invalid provider history item progress.');
    }
    this.#database.transaction((connection) => {
      if (messages.length > 0) this.#writer.importMessages(page);
      const through = complete ? Number.MAX_SAFE_INTEGER : (throughItemIndex ?? -1);
      connection.run(
        'UPDATE provider_history_staging SET imported = 1 WHERE session_id = ? AND turn_id = ? AND item_index <= ?',
        sessionId,
        turnId,
        through,
      );
      if (!complete) return;
      connection.run(
        'UPDATE provider_history_turns SET imported = 1, updated_at = ? WHERE session_id = ? AND turn_id = ?',
        new Date().toISOString(),
        sessionId,
        turnId,
      );
    });
  }

  /** Answers whether anything of the item is new. */
  #stageItem(sessionId: string, turnId: string, item: ThreadItem, index: number): boolean {
    const { connection } = this.#database;
    const row = connection.row(
      'SELECT item_json FROM provider_history_staging WHERE session_id = ? AND turn_id = ? AND item_key = ?',
      sessionId,
      turnId,
      item.id,
    );
    const stored: unknown = row && JSON.parse(requiredStringColumn(row, 'item_json'));
    const merged = mergeHistoryItem(stored, item);
    if (isSameContent(stored, merged)) return false;
    connection.run(
      `INSERT INTO provider_history_staging (session_id, turn_id, item_key, item_index, item_json, imported, updated_at)
       VALUES (?, ?, ?, ?, ?, 0, ?)
       ON CONFLICT (session_id, turn_id, item_key) DO UPDATE SET item_json = excluded.item_json, imported = 0,
         updated_at = excluded.updated_at`,
      sessionId,
      turnId,
      item.id,
      index,
      JSON.stringify(merged),
      new Date().toISOString(),
    );
    return true;
  }

  #turn(sessionId: string, turnId: string): StagedTurn | null {
    const row = this.#database.connection.row(
      'SELECT * FROM provider_history_turns WHERE session_id = ? AND turn_id = ?',
      sessionId,
      turnId,
    );
    return row && turnOf(row);
  }

  #requireImport(sessionId: string): ProviderHistoryImport {
    const found = this.readImport(sessionId);
    if (found === null) throw new Error(`Unknown provider history session: ${sessionId}`);
    return found;
  }
}

/** Some programs send a text in parts under one id, and a part again when it is asked for again. */
export const mergeHistoryItem = (stored: unknown, next: ThreadItem): ThreadItem => {
  let known: ThreadItem;
  try {
    known = decodeStoredThreadItem(stored);
  } catch {
    return next;
  }
  const merged = { ...known, ...next };
  if (!isString(known.text) || !isString(next.text)) return merged;
  if (next.text.startsWith(known.text)) return merged;
  return {
    ...merged,
    text: known.text.startsWith(next.text) || known.text.endsWith(next.text) ? known.text : known.text + next.text,
  };
};

const importOf = (row: DatabaseRow): ProviderHistoryImport => {
  const state = IMPORT_STATES.find((one) => one === row.state);
  if (state === undefined) throw new Error(`Invalid provider history import state: ${row.state}`);
  const cursor = optionalStringColumn(row, 'cursor_json');
  return {
    sessionId: requiredStringColumn(row, 'session_id'),
    threadId: requiredStringColumn(row, 'thread_id'),
    provider: requiredStringColumn(row, 'provider'),
    externalSessionId: requiredStringColumn(row, 'external_session_id'),
    cursor: cursor === null ? null : JSON.parse(cursor),
    state,
    createdAt: requiredStringColumn(row, 'created_at'),
    updatedAt: requiredStringColumn(row, 'updated_at'),
  };
};

const turnOf = (row: DatabaseRow): StagedTurn => ({
  sessionId: requiredStringColumn(row, 'session_id'),
  turnId: requiredStringColumn(row, 'turn_id'),
  status: optionalStringColumn(row, 'turn_status'),
  startedAt: optionalNumberColumn(row, 'turn_started_at'),
  complete: row.complete === 1,
  imported: row.imported === 1,
  updatedAt: requiredStringColumn(row, 'updated_at'),
});
