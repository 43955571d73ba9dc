import type { Connection } from '../database/connection.ts';

/**
 * One step of the schema, in a transaction of its own. People keep databases that it has made, so a step never changes once
 * it has been released: what must change is a new step with the next version.
 */
export interface SchemaMigration {
  readonly version: number;
  readonly up: (connection: Connection, migratedAt: string, defaultSpaceName: string) => void;
  /** For a step that changes keys which other tables refer to. The references are still counted afterwards. */
  readonly disableForeignKeys?: true;
  /** For a step that frees much space. */
  readonly vacuumAfterCommit?: true;
}

/** A step that only adds tables. Each of its statements leaves alone what is there already. */
export const creates =
  (sql: string): SchemaMigration['up'] =>
  (connection) =>
    connection.execute(sql);
