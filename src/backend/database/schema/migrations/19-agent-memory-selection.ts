import type { Connection } from '../../connection.ts';
import { requiredStringColumn } from '../../rows.ts';
import type { SchemaMigration } from '../schema-migration.ts';

const TABLES = `
  -- One row for each agent memory: does it go into every prompt (essential), or is it only found by searching?
  CREATE TABLE IF NOT EXISTS agent_memory_selections (
    memory_id TEXT PRIMARY KEY NOT NULL REFERENCES projection_agent_memories (memory_id) ON DELETE CASCADE,
    inclusion TEXT NOT NULL,
    -- 1: the person chose, so the agent may not.
    user_controlled INTEGER NOT NULL DEFAULT 0 CHECK (user_controlled IN (0, 1)),
    revision INTEGER NOT NULL DEFAULT 0 CHECK (revision >= 0)
  );

  CREATE VIRTUAL TABLE IF NOT EXISTS agent_memory_search USING fts5(
    text, content='projection_agent_memories', content_rowid='row_id', tokenize='unicode61'
  );

  CREATE TRIGGER IF NOT EXISTS agent_memories_added AFTER INSERT ON projection_agent_memories BEGIN
    INSERT INTO agent_memory_search (rowid, text) VALUES (new.row_id, new.text);
    INSERT INTO agent_memory_selections (memory_id, inclusion) VALUES (new.memory_id, 'searchable');
  END;
  CREATE TRIGGER IF NOT EXISTS agent_memories_removed AFTER DELETE ON projection_agent_memories BEGIN
    INSERT INTO agent_memory_search (agent_memory_search, rowid, text) VALUES ('delete', old.row_id, old.text);
  END;
  CREATE TRIGGER IF NOT EXISTS agent_memories_changed AFTER UPDATE OF text ON projection_agent_memories BEGIN
    INSERT INTO agent_memory_search (agent_memory_search, rowid, text) VALUES ('delete', old.row_id, old.text);
    INSERT INTO agent_memory_search (rowid, text) VALUES (new.row_id, new.text);
  END;
`;

const PROMPT_BYTES = 8192;

/** Until then every memory went into every prompt. The newest ones stay there as far as they fit, the person's own first. */
const selectFirstMemories = (connection: Connection): void => {
  const used = new Map<string, number>();
  const memories = connection.rows(
    `SELECT memory_id, agent_id, text, origin FROM projection_agent_memories
     WHERE memory_id NOT IN (SELECT memory_id FROM agent_memory_selections)
     ORDER BY agent_id, origin = 'manual' DESC, updated_at DESC, memory_id`,
  );
  for (const row of memories) {
    const agentId = requiredStringColumn(row, 'agent_id');
    const id = requiredStringColumn(row, 'memory_id');
    const size = (used.get(agentId) ?? 0) + Buffer.byteLength(`${JSON.stringify({ id, text: row.text, origin: row.origin })},`);
    const isEssential = size <= PROMPT_BYTES;
    if (isEssential) used.set(agentId, size);
    connection.run(
      'INSERT INTO agent_memory_selections (memory_id, inclusion) VALUES (?, ?)',
      id,
      isEssential ? 'essential' : 'searchable',
    );
  }
};

export const agentMemorySelection: SchemaMigration = {
  version: 19,
  up: (connection) => {
    connection.execute(TABLES);
    connection.run(`INSERT INTO agent_memory_search (agent_memory_search) VALUES ('rebuild')`);
    selectFirstMemories(connection);
  },
};
