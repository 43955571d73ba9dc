import type { SchemaMigration } from '../schema-migration.ts';

/** Every change of an agent memory; outlives the memory. */
export const agentMemoryJournal: SchemaMigration = {
  version: 20,
  tables: `
    CREATE TABLE IF NOT EXISTS agent_memory_journal (
      -- Page cursor of the history; never given twice.
      row_id INTEGER PRIMARY KEY AUTOINCREMENT,
      entry_id TEXT NOT NULL UNIQUE,
      agent_id TEXT NOT NULL,
      memory_id TEXT NOT NULL,
      action TEXT NOT NULL,
      actor TEXT NOT NULL,
      turn_id TEXT,
      thread_id TEXT,
      -- Both texts are stored with secrets masked.
      before_text TEXT,
      after_text TEXT,
      before_origin TEXT,
      reverts_entry_id TEXT,
      redacted INTEGER NOT NULL DEFAULT 0 CHECK (redacted IN (0, 1)),
      created_at TEXT NOT NULL
    );
    CREATE INDEX IF NOT EXISTS agent_memory_journal_agent ON agent_memory_journal (agent_id, row_id);
    CREATE INDEX IF NOT EXISTS agent_memory_journal_memory ON agent_memory_journal (agent_id, memory_id);
    CREATE INDEX IF NOT EXISTS agent_memory_journal_reverts ON agent_memory_journal (reverts_entry_id);
  `,
};
