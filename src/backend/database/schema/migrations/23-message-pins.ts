import type { SchemaMigration } from '../schema-migration.ts';

export const messagePins: SchemaMigration = {
  version: 23,
  tables: `
    -- Insertion order counts.
    CREATE TABLE IF NOT EXISTS message_pins (
      -- An agent, a channel, or an agent and side thread joined by ":thread:".
      owner_id TEXT NOT NULL,
      message_id TEXT NOT NULL,
      preview TEXT,
      pinned_at TEXT NOT NULL,
      PRIMARY KEY (owner_id, message_id)
    );
  `,
};
