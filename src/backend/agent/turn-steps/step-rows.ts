/** The saved details of tool steps. What is dropped for its age or its size leaves its row, which says why it is gone. */
import {
  TURN_STEP_META_REASONS,
  TURN_STEP_NOT_SAVED_REASONS,
  type TurnStepDetail,
  type TurnStepMetaReason,
} from '@tevu/contracts/turn-steps';
import type { Connection, DatabaseRow } from '../../database/connection.ts';
import { optionalNumberColumn, optionalStringColumn, requiredNumberColumn, requiredStringColumn } from '../../database/rows.ts';

const DAY_MS = 86_400_000;
const RETENTION_DAYS = 30;
export const THREAD_TEXT_BYTES = 16_777_216;
export const HOST_TEXT_BYTES = 536_870_912;

export type StepState = 'ready' | 'partial' | 'interrupted' | `meta-${TurnStepMetaReason}`;
export interface StepRow {
  readonly threadId: string;
  readonly turnId: string;
  readonly itemId: string;
  readonly toolName: string;
  readonly inputText: string | null;
  readonly outputText: string | null;
  readonly inputTotalBytes: number;
  readonly outputTotalBytes: number;
  readonly exitCode: number | null;
  readonly secretsMasked: number;
  readonly state: StepState;
  readonly createdAt: string;
}

export const saveSteps = (connection: Connection, rows: readonly StepRow[]): void => {
  for (const row of rows) {
    connection.run(
      `INSERT OR REPLACE INTO projection_turn_step_io (thread_id, turn_id, item_id, tool_name, input_text, output_text,
         input_total_bytes, output_total_bytes, exit_code, secrets_masked, state, created_at)
       VALUES (:threadId, :turnId, :itemId, :toolName, :inputText, :outputText,
         :inputTotalBytes, :outputTotalBytes, :exitCode, :secretsMasked, :state, :createdAt)`,
      { ...row },
    );
  }
};

const textIn = (row: DatabaseRow, field: 'input' | 'output') => {
  const text = optionalStringColumn(row, `${field}_text`);
  if (text === null) return {};
  return {
    [field]: { text, shownBytes: Buffer.byteLength(text), totalBytes: requiredNumberColumn(row, `${field}_total_bytes`) },
  };
};

/** Null when nothing is known of the step. */
export const readStep = (connection: Connection, threadId: string, turnId: string, itemId: string): TurnStepDetail | null => {
  const row = connection.row(
    'SELECT * FROM projection_turn_step_io WHERE thread_id = ? AND turn_id = ? AND item_id = ?',
    threadId,
    turnId,
    itemId,
  );
  if (row === null) return null;
  const state = requiredStringColumn(row, 'state');
  const facts = { toolName: requiredStringColumn(row, 'tool_name'), exitCode: optionalNumberColumn(row, 'exit_code') };
  if (state === 'ready' || state === 'partial') {
    const secretsMasked = requiredNumberColumn(row, 'secrets_masked');
    return { state, ...facts, ...textIn(row, 'input'), ...textIn(row, 'output'), secretsMasked };
  }
  const metaReason = TURN_STEP_META_REASONS.find((reason) => state === `meta-${reason}`);
  if (metaReason !== undefined) return { state: 'meta', reason: metaReason, ...facts };
  const reason = TURN_STEP_NOT_SAVED_REASONS.find((known) => known === state);
  return reason === undefined ? null : { state: 'not-saved', reason };
};

/** Answers how many rows lost what they kept. */
export const expireSteps = (connection: Connection, now: number): number =>
  connection.run(
    `UPDATE projection_turn_step_io SET input_text = NULL, output_text = NULL, state = 'expired'
     WHERE created_at < ? AND state NOT IN ('expired', 'evicted', 'interrupted')`,
    new Date(now - RETENTION_DAYS * DAY_MS).toISOString(),
  ).changes;

export const deleteOrphanSteps = (connection: Connection): number =>
  // The threads come from the key's index: reading every row would read its texts along.
  connection.run(
    `DELETE FROM projection_turn_step_io WHERE thread_id IN (
       SELECT thread_id FROM projection_turn_step_io EXCEPT SELECT thread_id FROM projection_threads)`,
  ).changes;

/** Both written exactly as in the indexes, which answer them without reading a text. */
const TEXT_BYTES = 'coalesce(octet_length(input_text), 0) + coalesce(octet_length(output_text), 0)';
const HAS_TEXT = 'coalesce(input_text, output_text) IS NOT NULL';

/** Of all chats, of one, or of one turn. */
export const stepTextBytes = (connection: Connection, ...place: [] | [threadId: string] | [threadId: string, turnId: string]) => {
  const conditions = ['', ' AND thread_id = ?', ' AND thread_id = ? AND turn_id = ?'] as const;
  const row = connection.row(
    `SELECT coalesce(sum(${TEXT_BYTES}), 0) AS bytes FROM projection_turn_step_io WHERE ${HAS_TEXT}${conditions[place.length]}`,
    ...place,
  );
  return row === null ? 0 : requiredNumberColumn(row, 'bytes');
};

/** Drops the texts of the oldest turns, of one chat or of all, until the rest fits; answers how many turns lost theirs. */
export const evictSteps = (connection: Connection, limit: number, ...place: [] | [threadId: string]): number => {
  let excess = stepTextBytes(connection, ...place) - limit;
  for (let evicted = 0; ; evicted += 1) {
    const oldest =
      excess > 0 &&
      connection.row(
        `SELECT thread_id, turn_id FROM projection_turn_step_io WHERE ${HAS_TEXT}${place.length === 0 ? '' : ' AND thread_id = ?'}
         ORDER BY created_at, thread_id, turn_id LIMIT 1`,
        ...place,
      );
    if (!oldest) return evicted;
    const turn = [requiredStringColumn(oldest, 'thread_id'), requiredStringColumn(oldest, 'turn_id')] as const;
    excess -= stepTextBytes(connection, ...turn);
    connection.run(
      `UPDATE projection_turn_step_io SET input_text = NULL, output_text = NULL, state = 'evicted'
       WHERE thread_id = ? AND turn_id = ? AND ${HAS_TEXT}`,
      ...turn,
    );
  }
};
