import type { SchemaMigration } from '../schema-migration.ts';

/** Imported provider history stands beside the conversation, never in its place: a page that fails halfway can be tried again. */
export const providerHistory: SchemaMigration = {
  version: 10,
  tables: `
    CREATE TABLE IF NOT EXISTS provider_history_imports (
      session_id TEXT PRIMARY KEY NOT NULL,
      thread_id TEXT NOT NULL REFERENCES projection_threads (thread_id) ON DELETE CASCADE,
      provider TEXT NOT NULL,
      external_session_id TEXT NOT NULL,
      cursor_json TEXT CHECK (cursor_json IS NULL OR json_valid(cursor_json)),
      state TEXT NOT NULL CHECK (state IN ('pending', 'active', 'complete', 'failed')),
      created_at TEXT NOT NULL,
      updated_at TEXT NOT NULL,
      UNIQUE (provider, external_session_id)
    );
    CREATE INDEX IF NOT EXISTS provider_history_imports_thread ON provider_history_imports (thread_id, provider, state);

    CREATE TABLE IF NOT EXISTS provider_history_turns (
      session_id TEXT NOT NULL REFERENCES provider_history_imports (session_id) ON DELETE CASCADE,
      turn_id TEXT NOT NULL,
      turn_status TEXT,
      -- Seconds since 1970.
      turn_started_at INTEGER,
      -- The agent program has reported the whole turn.
      complete INTEGER NOT NULL CHECK (complete IN (0, 1)),
      -- The turn stands in the conversation.
      imported INTEGER NOT NULL DEFAULT 0 CHECK (imported IN (0, 1)),
      updated_at TEXT NOT NULL,
      PRIMARY KEY (session_id, turn_id)
    );
    CREATE INDEX IF NOT EXISTS provider_history_turns_pending ON provider_history_turns (session_id, imported, turn_id);

    CREATE TABLE IF NOT EXISTS provider_history_staging (
      session_id TEXT NOT NULL REFERENCES provider_history_imports (session_id) ON DELETE CASCADE,
      turn_id TEXT NOT NULL,
      item_key TEXT NOT NULL,
      item_index INTEGER NOT NULL,
      item_json TEXT NOT NULL CHECK (json_valid(item_json)),
      imported INTEGER NOT NULL DEFAULT 0 CHECK (imported IN (0, 1)),
      updated_at TEXT NOT NULL,
      PRIMARY KEY (session_id, turn_id, item_key)
    );
    CREATE INDEX IF NOT EXISTS provider_history_staging_turn
      ON provider_history_staging (session_id, turn_id, item_index, item_key);
    CREATE INDEX IF NOT EXISTS provider_history_staging_pending
      ON provider_history_staging (session_id, imported, turn_id, item_index);
  `,
};
