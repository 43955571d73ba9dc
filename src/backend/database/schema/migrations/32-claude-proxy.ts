import type { SchemaMigration } from '../schema-migration.ts';

export const claudeProxy: SchemaMigration = {
  version: 32,
  tables: `
    CREATE TABLE IF NOT EXISTS claude_proxy_policies (
      account_id TEXT PRIMARY KEY NOT NULL,
      revision INTEGER NOT NULL CHECK (revision > 0),
      mode TEXT NOT NULL CHECK (mode IN ('direct', 'required')),
      endpoint_json TEXT,
      -- The attempt that created the row.
      creation_id TEXT UNIQUE,
      draft INTEGER NOT NULL DEFAULT 0 CHECK (draft IN (0, 1)),
      sealed_password BLOB,
      configured INTEGER NOT NULL CHECK (configured IN (0, 1)),
      CHECK ((mode = 'required' AND (endpoint_json IS NOT NULL OR (configured = 0 AND sealed_password IS NULL)))
        OR (mode = 'direct' AND endpoint_json IS NULL AND sealed_password IS NULL))
    );
  `,
};
