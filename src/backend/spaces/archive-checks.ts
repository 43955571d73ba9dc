/** What goes on in a space. A space can be archived only when nothing in it runs or waits. */
import type { Connection } from '../database/connection.ts';
import { requiredNumberColumn, requiredStringColumn } from '../database/rows.ts';

export interface RunningTurn {
  readonly agentId: string;
  readonly turnId: string;
}

/**
 * Kind and key become part of the SQL text, so they must be constants from the code; the space id
 * stays a placeholder, which each query here binds as its single value. A row with no ownership
 * entry matches no space.
 */
const ownedBySpace = (kind: string, key: string): string =>
  `${key} IN (SELECT resource_id FROM project_resource_ownership WHERE kind = '${kind}' AND space_id = ?)`;

/**
 * Counting and pausing both go through these pairs, so a table added here is covered by both.
 */
const ROUTINES = [
  ['projection_agent_routines', ownedBySpace('agent-routine', 'routine_id')],
  ['projection_channel_routines', ownedBySpace('channel-routine', 'routine_id')],
] as const;

/**
 * The null filter also guarantees that the turn id is there to be read as a required string.
 */
export const activeTurnsOfSpace = (connection: Connection, spaceId: string): RunningTurn[] =>
  connection
    .rows(
      `SELECT agent_id, active_turn_id FROM projection_threads
       WHERE active_turn_id IS NOT NULL AND ${ownedBySpace('thread', 'thread_id')}`,
      spaceId,
    )
    .map((row) => ({ agentId: requiredStringColumn(row, 'agent_id'), turnId: requiredStringColumn(row, 'active_turn_id') }));

/**
 * Adds up one count per table: two active agent routines and one channel routine give 3.
 */
export const activeRoutines = (connection: Connection, spaceId: string): number =>
  ROUTINES.map(([table, isOwned]) =>
    connection.row(`SELECT count(*) AS count FROM ${table} WHERE active = 1 AND ${isOwned}`, spaceId),
  ).reduce((sum, row) => sum + (row === null ? 0 : requiredNumberColumn(row, 'count')), 0);

export const hasOpenWait = (connection: Connection, spaceId: string): boolean =>
  connection.row(`SELECT 1 FROM agent_waits WHERE woken_at IS NULL AND ${ownedBySpace('wait', 'wait_id')}`, spaceId) !== null;

/** They stay off when the space comes back, until the person switches them on. */
export const pauseRoutines = (connection: Connection, spaceId: string): void => {
  for (const [table, isOwned] of ROUTINES) {
    // Rows already off are left alone, so a repeated call changes nothing.
    connection.run(`UPDATE ${table} SET active = 0 WHERE active = 1 AND ${isOwned}`, spaceId);
  }
};
