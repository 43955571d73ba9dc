import type { SchemaMigration } from '../schema-migration.ts';

export const channelMemories: SchemaMigration = {
  version: 17,
  tables: `
    CREATE TABLE IF NOT EXISTS projection_channel_memories (
      memory_id TEXT PRIMARY KEY NOT NULL,
      channel_id TEXT NOT NULL,
      text TEXT NOT NULL,
      normalized_text TEXT NOT NULL,
      origin TEXT NOT NULL,
      source_turn_id TEXT,
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      UNIQUE (channel_id, normalized_text)
    );
  `,
};
