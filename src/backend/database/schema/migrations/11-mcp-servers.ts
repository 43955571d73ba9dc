import type { SchemaMigration } from '../schema-migration.ts';

export const mcpServers: SchemaMigration = {
  version: 11,
  tables: `
    -- No checks: a part that cannot be read is reported to the person, not refused.
    CREATE TABLE IF NOT EXISTS projection_mcp_servers (
      mcp_server_id TEXT PRIMARY KEY NOT NULL,
      name TEXT NOT NULL UNIQUE,
      transport TEXT NOT NULL,
      enabled INTEGER NOT NULL,
      command TEXT NOT NULL,
      args_json TEXT NOT NULL,
      -- Values are sealed here and in headers_json.
      env_json TEXT NOT NULL,
      env_passthrough_json TEXT NOT NULL,
      working_directory TEXT NOT NULL,
      url TEXT NOT NULL,
      headers_json TEXT NOT NULL,
      position INTEGER NOT NULL,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL
    );
  `,
};
