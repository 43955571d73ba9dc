import { isDynamicRecord } from '@tevu/contracts/runtime-values';
import type { Connection } from '../connection.ts';
import { requiredNumberColumn, requiredStringColumn } from '../rows.ts';

/** Reads all receipts, so it is for migrations only. */
const deleteOrphanReceipts = (connection: Connection): void => {
  connection.run(
    `DELETE FROM orchestration_command_receipts AS receipt
     WHERE NOT EXISTS (SELECT 1 FROM orchestration_events WHERE command_id = receipt.command_id)`,
  );
};

/**
 * Older builds stored the whole conversation with each change. Only the newest of these snapshots is worth its space; it
 * takes along which provider session each turn ran on.
 */
export const compactConversationHistory = (connection: Connection): void => {
  const snapshots = new Map<string, number[]>();
  const stored = connection.iterate(
    `SELECT aggregate_id, sequence FROM orchestration_events
     WHERE aggregate_type = 'thread' AND json_type(payload_json, '$.snapshot') = 'object' ORDER BY aggregate_id, sequence`,
  );
  for (const row of stored) {
    const threadId = requiredStringColumn(row, 'aggregate_id');
    const sequence = requiredNumberColumn(row, 'sequence');
    const sequences = snapshots.get(threadId);
    if (sequences === undefined) snapshots.set(threadId, [sequence]);
    else sequences.push(sequence);
  }
  const sessions = turnProviderSessionIds(connection);
  for (const [threadId, sequences] of snapshots) {
    const newest = sequences.pop();
    if (newest === undefined) continue;
    keepSnapshot(connection, threadId, newest, Object.fromEntries(sessions.get(threadId) ?? []));
    const older = JSON.stringify(sequences);
    connection.run(
      `DELETE FROM projection_thread_activities
       WHERE thread_id = ? AND last_event_sequence IN (SELECT value FROM json_each(?))`,
      threadId,
      older,
    );
    connection.run('DELETE FROM orchestration_events WHERE sequence IN (SELECT value FROM json_each(?))', older);
  }
  deleteOrphanReceipts(connection);
};

/** By thread, the provider session of each turn. */
const turnProviderSessionIds = (connection: Connection): Map<string, Map<string, string | null>> => {
  const threads = new Map<string, Map<string, string | null>>();
  for (const { thread_id, turn_id, provider_session_id } of connection.iterate(
    'SELECT thread_id, turn_id, provider_session_id FROM projection_turns',
  )) {
    if (typeof thread_id !== 'string' || typeof turn_id !== 'string') continue;
    if (provider_session_id !== null && typeof provider_session_id !== 'string') continue;
    const turns = threads.get(thread_id) ?? new Map<string, string | null>();
    threads.set(thread_id, turns.set(turn_id, provider_session_id));
  }
  return threads;
};

const keepSnapshot = (
  connection: Connection,
  threadId: string,
  sequence: number,
  sessions: Readonly<Record<string, string | null>>,
): void => {
  const row = connection.row('SELECT command_id, payload_json FROM orchestration_events WHERE sequence = ?', sequence);
  if (row === null) return;
  const payload: unknown = JSON.parse(requiredStringColumn(row, 'payload_json'));
  if (!isDynamicRecord(payload)) return;
  const recovery = { ...(isDynamicRecord(payload.recovery) ? payload.recovery : {}), turnProviderSessionIds: sessions };
  connection.run(
    'UPDATE orchestration_events SET payload_json = ? WHERE sequence = ?',
    JSON.stringify({ ...payload, recovery }),
    sequence,
  );
  connection.run(
    'UPDATE orchestration_command_receipts SET result_json = ? WHERE command_id = ?',
    JSON.stringify({ revision: sequence }),
    requiredStringColumn(row, 'command_id'),
  );
  connection.run(
    'UPDATE projection_thread_activities SET payload_json = ? WHERE thread_id = ? AND last_event_sequence = ?',
    JSON.stringify(payload.detail ?? {}),
    threadId,
    sequence,
  );
};

/** The mailbox keeps its state in rows; its events only count them. */
export const compactMailboxHistory = (connection: Connection): void => {
  connection.run(
    `DELETE FROM orchestration_events WHERE aggregate_type = 'mailbox' AND aggregate_id = 'mailbox' AND sequence <
       (SELECT max(sequence) FROM orchestration_events WHERE aggregate_type = 'mailbox' AND aggregate_id = 'mailbox')`,
  );
  deleteOrphanReceipts(connection);
};

/** Of a run of equal reconciliations on one thread, only the last stays. */
export const deleteRepeatedMailboxReconciliations = (connection: Connection): void => {
  const repeated = connection.rows(
    `SELECT event.sequence FROM orchestration_events AS event
     JOIN orchestration_events AS next ON next.sequence =
       (SELECT min(sequence) FROM orchestration_events
        WHERE aggregate_type = 'thread' AND aggregate_id = event.aggregate_id AND sequence > event.sequence)
     WHERE event.aggregate_type = 'thread' AND event.event_type = 'conversation.mailbox-reconciled'
       AND next.event_type = event.event_type AND next.payload_json = event.payload_json`,
  );
  const sequences = JSON.stringify(repeated.map((row) => row.sequence));
  connection.run(
    `DELETE FROM projection_thread_activities WHERE activity_type = 'conversation.mailbox-reconciled'
       AND last_event_sequence IN (SELECT value FROM json_each(?))`,
    sequences,
  );
  connection.run('DELETE FROM orchestration_events WHERE sequence IN (SELECT value FROM json_each(?))', sequences);
  deleteOrphanReceipts(connection);
};
