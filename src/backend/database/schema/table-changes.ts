import type { Connection } from '../connection.ts';
import { requiredStringColumn } from '../rows.ts';

export const hasColumn = (connection: Connection, table: string, column: string): boolean =>
  // The extended form knows generated columns too.
  connection.row('SELECT 1 FROM pragma_table_xinfo(?) WHERE name = ?', table, column) !== null;

/** Adds the columns that are missing; a definition begins with the column's name. */
export const addMissingColumns = (connection: Connection, table: string, definitions: readonly string[]): void => {
  for (const definition of definitions) {
    const [name = ''] = definition.split(' ', 1);
    if (!hasColumn(connection, table, name)) connection.execute(`ALTER TABLE ${table} ADD COLUMN ${definition}`);
  }
};

/** The text that made the table; empty when there is none. */
export const tableDefinition = (connection: Connection, table: string): string => {
  const row = connection.row(`SELECT sql FROM sqlite_schema WHERE type = 'table' AND name = ?`, table);
  return row === null ? '' : requiredStringColumn(row, 'sql');
};

interface Rebuild {
  readonly table: string;
  readonly staging: string;
  /** The new definition under a given name. */
  readonly definition: (name: string) => string;
  /** Reads the old rows in the order of the new columns. */
  readonly rows: string;
}

/** For changes of checks and keys, which SQLite cannot make in place. Indexes go with the old table. */
export const rebuildTable = (connection: Connection, { table, staging, definition, rows }: Rebuild): void => {
  connection.execute(`
    ${definition(staging)}
    INSERT INTO ${staging} ${rows};
    DROP TABLE ${table};
    ALTER TABLE ${staging} RENAME TO ${table};
  `);
};
