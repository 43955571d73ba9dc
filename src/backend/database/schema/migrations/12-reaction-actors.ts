import type { SchemaMigration } from '../schema-migration.ts';
import { hasColumn, rebuildTable } from '../table-changes.ts';

/** Agents were called bots until then. */
export const reactionActors: SchemaMigration = {
  version: 12,
  up: (connection) => {
    if (hasColumn(connection, 'projection_reactions', 'actor_agent_id')) return;
    rebuildTable(connection, {
      table: 'projection_reactions',
      staging: 'projection_reactions_v12',
      definition: (name) => `
        CREATE TABLE ${name} (
          -- The agent whose chat holds the message.
          agent_id TEXT NOT NULL,
          message_id TEXT NOT NULL,
          emoji TEXT NOT NULL,
          actor_kind TEXT NOT NULL CHECK (actor_kind IN ('user', 'agent')),
          -- Empty for a person.
          actor_agent_id TEXT NOT NULL,
          updated_at TEXT NOT NULL,
          last_event_sequence INTEGER NOT NULL,
          PRIMARY KEY (agent_id, message_id, actor_kind, actor_agent_id)
        );`,
      rows: `
        SELECT agent_id, message_id, emoji, iif(actor_kind = 'bot', 'agent', actor_kind), actor_bot_id, updated_at,
          last_event_sequence
        FROM projection_reactions`,
    });
  },
};
