import type { Connection } from '../connection.ts';

interface NewTables {
  /** Definitions of new tables and indexes; each statement leaves alone what is there already. */
  readonly tables: string;
}

interface Change {
  readonly up: (connection: Connection, migratedAt: string, defaultSpaceName: string) => void;
  /** For a step that changes keys which other tables refer to. The references are still counted afterwards. */
  readonly disableForeignKeys?: true;
  /** For a step that can free much space. */
  readonly vacuumAfterCommit?: true;
}

/**
 * One step of the schema, in a transaction of its own. People keep databases that it has made, so a step never changes once
 * it has been released: what must change is a new step with the next version.
 */
export type SchemaMigration = { readonly version: number } & (NewTables | Change);
