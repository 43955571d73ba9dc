import type { Connection } from '../../connection.ts';
import { requiredNumberColumn, requiredStringColumn } from '../../rows.ts';
import type { SchemaMigration } from '../schema-migration.ts';

interface Rename {
  readonly from: string;
  readonly to: string;
  readonly workspacePath: unknown;
}
type Rewrite = (text: string) => string;

const GENERATED_ID = /^bot-[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;
/** The second group tells an agent's face, which is drawn from its first id; a record can stand inside another as text. */
const STORED_ID = /(avatarSeed\\*":\\*")?(bot-[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12})/g;

/** Agents were called bots until then. Their ids stand in keys, in stored records and in texts, so all of these change. */
export const agentIds: SchemaMigration = {
  version: 13,
  disableForeignKeys: true,
  up: (connection) => {
    const renames = agentIdRenames(connection);
    if (renames.length === 0) return;
    const rewrite = rewriteWith(renames);
    for (const row of connection.rows(
      `SELECT name FROM pragma_table_list WHERE schema = 'main' AND type = 'table'
         AND substr(name, 1, 7) <> 'sqlite_' AND name <> 'schema_migrations'`,
    )) {
      rewriteTexts(connection, requiredStringColumn(row, 'name'), rewrite);
    }
  },
};

const agentIdRenames = (connection: Connection): Rename[] => {
  const agents = connection.rows(`SELECT agent_id, agent_json ->> '$.workspacePath' AS workspace FROM projection_agents`);
  const ids = agents.map((row) => requiredStringColumn(row, 'agent_id'));
  return agents.flatMap((row) => {
    const from = requiredStringColumn(row, 'agent_id');
    const to = `agent-${from.slice('bot-'.length)}`;
    const isFree = !ids.includes(to) && !ids.some((id) => id !== from && id.includes(from));
    return GENERATED_ID.test(from) && isFree ? [{ from, to, workspacePath: row.workspace }] : [];
  });
};

const rewriteWith = (renames: readonly Rename[]): Rewrite => {
  const ids = new Map(renames.map(({ from, to }) => [from, to]));
  const folders = [...workspaceFolders(renames)];
  return (text) =>
    folders
      .reduce((moved, [from, to]) => moved.replaceAll(from, to), text)
      .replace(STORED_ID, (found: string, seed: string | undefined, id: string) => (seed ? found : (ids.get(id) ?? found)));
};

/** Workspaces moved from the folder Bots to the folder Agents. Inside a stored record a backslash is doubled. */
const workspaceFolders = (renames: readonly Rename[]): Map<string, string> => {
  const folders = new Map<string, string>();
  for (const { from, workspacePath } of renames) {
    for (const separator of ['/', '\\']) {
      const ending = `${separator}Tevu${separator}Bots${separator}`;
      if (typeof workspacePath !== 'string' || !workspacePath.endsWith(ending + from)) continue;
      const folder = workspacePath.slice(0, -from.length);
      const moved = `${folder.slice(0, -ending.length)}${separator}Tevu${separator}Agents${separator}`;
      folders.set(folder, moved);
      folders.set(folder.replaceAll('\\', '\\\\'), moved.replaceAll('\\', '\\\\'));
    }
  }
  return folders;
};

/** All texts of a row change at once: where the row then meets another with the same key, one of the two stays whole. */
const rewriteTexts = (connection: Connection, table: string, rewrite: Rewrite): void => {
  const columns = connection
    .rows(`SELECT name FROM pragma_table_info(?) WHERE upper(type) = 'TEXT'`, table)
    .map((row) => requiredStringColumn(row, 'name'));
  if (columns.length === 0) return;
  const mayHoldAny = columns.map((column) => `instr("${column}", 'bot-') OR instr("${column}", 'Bots')`).join(' OR ');
  for (const found of connection.rows(`SELECT rowid AS id FROM "${table}" WHERE ${mayHoldAny}`)) {
    const id = requiredNumberColumn(found, 'id');
    const row = connection.row(`SELECT ${columns.map((column) => `"${column}"`).join(', ')} FROM "${table}" WHERE rowid = ?`, id);
    if (row === null) continue;
    const texts = columns.map((column) => row[column] ?? null);
    const rewritten = texts.map((text) => (typeof text === 'string' ? rewrite(text) : text));
    if (rewritten.every((text, index) => text === texts[index])) continue;
    connection.run(
      `UPDATE OR REPLACE "${table}" SET ${columns.map((column) => `"${column}" = ?`).join(', ')} WHERE rowid = ?`,
      ...rewritten,
      id,
    );
  }
};
