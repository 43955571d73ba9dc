import type { Space } from '@tevu/contracts/project-spaces';
import type { Connection, DatabaseRow } from '../database/connection.ts';
import { optionalStringColumn, requiredNumberColumn, requiredStringColumn } from '../database/rows.ts';
import { ProjectSpaceError } from './project-space-error.ts';

const COLUMNS = 'id, name, revision, created_at, updated_at, archived_at';

const spaceOfRow = (row: DatabaseRow): Space => ({
  id: requiredStringColumn(row, 'id'),
  name: requiredStringColumn(row, 'name'),
  revision: requiredNumberColumn(row, 'revision'),
  createdAt: requiredStringColumn(row, 'created_at'),
  updatedAt: requiredStringColumn(row, 'updated_at'),
  archivedAt: optionalStringColumn(row, 'archived_at'),
});

/** The oldest first. */
export const activeSpaces = (connection: Connection): Space[] =>
  connection.rows(`SELECT ${COLUMNS} FROM spaces WHERE state = 'active' ORDER BY created_at, id`).map(spaceOfRow);

/** The one archived last comes first. */
export const archivedSpaces = (connection: Connection): Space[] =>
  connection.rows(`SELECT ${COLUMNS} FROM spaces WHERE state = 'archived' ORDER BY archived_at DESC, id`).map(spaceOfRow);

/** Fails unless the space is there, and in that state when one is named. */
export const requireSpace = (connection: Connection, spaceId: string, state?: 'active' | 'archived'): Space => {
  const row = connection.row(`SELECT ${COLUMNS}, state FROM spaces WHERE id = ?`, spaceId);
  if (row === null || (state !== undefined && row.state !== state)) throw new ProjectSpaceError('not_found');
  return spaceOfRow(row);
};

export const isSpaceActive = (connection: Connection, spaceId: string): boolean =>
  connection.row(`SELECT 1 FROM spaces WHERE id = ? AND state = 'active'`, spaceId) !== null;

/** The space that takes what nobody claims for another. It is archived only when all spaces are. */
export const defaultSpaceId = (connection: Connection): string | null => {
  const row = connection.row('SELECT id FROM spaces WHERE is_default = 1');
  return row && requiredStringColumn(row, 'id');
};

/** After every change of a space's state: the mark leaves an archived space for the oldest active one. */
export const keepDefaultActive = (connection: Connection): void => {
  const current = defaultSpaceId(connection);
  const [oldest] = activeSpaces(connection);
  if (oldest === undefined || (current !== null && isSpaceActive(connection, current))) return;
  connection.run('UPDATE spaces SET is_default = 0 WHERE is_default = 1');
  connection.run('UPDATE spaces SET is_default = 1 WHERE id = ?', oldest.id);
};
