import { randomUUID } from 'node:crypto';
import type { Connection } from '../../database/connection.ts';
import { requiredStringColumn } from '../../database/rows.ts';
import type { SchemaMigration } from '../schema-migration.ts';

interface Rename {
  readonly from: string;
  readonly to: string;
  readonly workspacePath: string | null;
}
type Substitution = readonly [from: string, to: string];
interface TextTable {
  readonly name: string;
  readonly columns: readonly string[];
}

const GENERATED_ID = /^bot-[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;

/** A statement tests every text column for each of them, and SQLite allows expressions of depth 1000. */
const BATCH = 50;

/** Agents were called bots until then. Their ids stand in keys, in stored records and in texts, so all of them change. */
export const agentIds: SchemaMigration = {
  version: 13,
  disableForeignKeys: true,
  up: (connection) => {
    const renames = agentIdRenames(connection);
    if (renames.length === 0) return;
    const tables = textTables(connection);
    // A face is drawn from its seed, and the seed of these agents is their old id: it must stay.
    const masks = renames.map(({ from }): Substitution => [`"avatarSeed":"${from}"`, `"avatarSeed":"${randomUUID()}"`]);
    substituteAll(connection, tables, masks);
    substituteAll(connection, tables, workspaceRoots(renames));
    substituteAll(
      connection,
      tables,
      renames.map(({ from, to }): Substitution => [from, to]),
    );
    substituteAll(
      connection,
      tables,
      masks.map(([seed, mask]): Substitution => [mask, seed]),
    );
  },
};

const agentIdRenames = (connection: Connection): Rename[] => {
  const agents = connection.rows(`SELECT agent_id, agent_json ->> '$.workspacePath' AS workspace FROM projection_agents`);
  const ids = agents.map((row) => requiredStringColumn(row, 'agent_id'));
  return agents.flatMap(({ workspace }, index) => {
    const from = ids[index] ?? '';
    const to = `agent-${from.slice('bot-'.length)}`;
    if (!GENERATED_ID.test(from) || ids.includes(to)) return [];
    if (ids.some((id) => id !== from && id.includes(from))) return [];
    return [{ from, to, workspacePath: typeof workspace === 'string' ? workspace : null }];
  });
};

const textTables = (connection: Connection): TextTable[] =>
  connection
    .rows(
      `SELECT name FROM pragma_table_list
       WHERE schema = 'main' AND type = 'table' AND name NOT LIKE 'sqlite\\_%' ESCAPE '\\' AND name <> 'schema_migrations'`,
    )
    .map((row) => {
      const name = requiredStringColumn(row, 'name');
      const columns = connection.rows(`SELECT name FROM pragma_table_info(?) WHERE upper(type) = 'TEXT'`, name);
      return { name, columns: columns.map((column) => requiredStringColumn(column, 'name')) };
    })
    .filter(({ columns }) => columns.length > 0);

/** Workspaces moved from the folder Bots to the folder Agents. Inside stored JSON a backslash is doubled. */
const workspaceRoots = (renames: readonly Rename[]): Substitution[] => {
  const roots = new Map<string, string>();
  for (const { from, workspacePath } of renames) {
    for (const separator of ['/', '\\']) {
      const ending = `${separator}Tevu${separator}Bots${separator}`;
      if (!workspacePath?.endsWith(`${ending}${from}`)) continue;
      const parent = workspacePath.slice(0, -from.length - ending.length);
      const moved = `${parent}${separator}Tevu${separator}Agents${separator}`;
      roots.set(`${parent}${ending}`, moved);
      roots.set(jsonText(`${parent}${ending}`), jsonText(moved));
    }
  }
  return [...roots];
};

const jsonText = (text: string): string => JSON.stringify(text).slice(1, -1);

/**
 * Puts each `to` in the place of its `from`, in order. One statement changes all texts of a row: where that meets a row with
 * the same key, one of the two stays whole.
 */
const substituteAll = (connection: Connection, tables: readonly TextTable[], substitutions: readonly Substitution[]): void => {
  for (let start = 0; start < substitutions.length; start += BATCH) {
    const batch = substitutions.slice(start, start + BATCH);
    const values = Object.fromEntries(
      batch.flatMap(([from, to], index) => [
        [`from${index}`, from],
        [`to${index}`, to],
      ]),
    );
    for (const { name, columns } of tables) {
      const replaced = (column: string) =>
        batch.reduce((text, _, index) => `replace(${text}, :from${index}, :to${index})`, `"${column}"`);
      const found = (column: string) => batch.map((_, index) => `instr("${column}", :from${index})`).join(' OR ');
      connection.run(
        `UPDATE OR REPLACE "${name}" SET ${columns.map((column) => `"${column}" = ${replaced(column)}`).join(', ')}
         WHERE ${columns.map(found).join(' OR ')}`,
        values,
      );
    }
  }
};
