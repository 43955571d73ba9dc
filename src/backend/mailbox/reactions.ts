/*
 * Stores emoji reactions to chat messages in a table with one row per agent chat, message and
 * actor. Setting a reaction inserts, replaces or deletes that row within state.write, and reading
 * collects a chat's rows into lists by message.
 */
import type { MessageReaction, ReactionActor } from '@tevu/contracts/conversation-message';
import { requiredStringColumn } from '../database/rows.ts';
import type { MailboxState } from './mailbox-state.ts';

export interface Reactions {
  /** By the message's id in the agent's chat; the person first, then agents by id. */
  reactionsFor(agentId: string): Map<string, MessageReaction[]>;
  /** Null takes the actor's reaction away. */
  setReaction(agentId: string, messageId: string, actor: ReactionActor, emoji: string | null): void;
}

/**
 * Keeps no copy in memory: each read queries the table.
 */
export const reactions = (state: MailboxState): Reactions => ({
  reactionsFor: (agentId) => {
    const byMessage = new Map<string, MessageReaction[]>();
    // SQLite gives 0 or 1 for the comparison in ORDER BY, so the user's row (0) precedes those of
    // agents (1).
    const rows = state.database.connection.rows(
      `SELECT message_id, emoji, actor_kind, actor_agent_id FROM projection_reactions WHERE agent_id = ?
       ORDER BY message_id, actor_kind = 'agent', actor_agent_id`,
      agentId,
    );
    for (const row of rows) {
      const messageId = requiredStringColumn(row, 'message_id');
      const actor: ReactionActor =
        row.actor_kind === 'agent' ? { kind: 'agent', agentId: requiredStringColumn(row, 'actor_agent_id') } : { kind: 'user' };
      const reaction = { emoji: requiredStringColumn(row, 'emoji'), actor };
      // Appending keeps the query's order. A message without reactions has no entry in the map.
      byMessage.set(messageId, [...(byMessage.get(messageId) ?? []), reaction]);
    }
    return byMessage;
  },

  setReaction: (agentId, messageId, actor, emoji) =>
    state.write('reaction.changed', ({ connection, sequence }) => {
      // The order must match the columns in both statements below. A user gets a text instead of
      // null as agent id, because SQLite counts nulls in a unique key as different and ON CONFLICT
      // would not find the earlier row.
      const key = [agentId, messageId, actor.kind, actor.kind === 'agent' ? actor.agentId : ''];
      // Taking away a reaction that is not there deletes no row and is no error.
      if (emoji === null) {
        connection.run(
          'DELETE FROM projection_reactions WHERE agent_id = ? AND message_id = ? AND actor_kind = ? AND actor_agent_id = ?',
          ...key,
        );
        return;
      }
      // A second emoji from the same actor replaces the first.
      connection.run(
        `INSERT INTO projection_reactions
           (agent_id, message_id, actor_kind, actor_agent_id, emoji, updated_at, last_event_sequence)
         VALUES (?, ?, ?, ?, ?, ?, ?)
         ON CONFLICT (agent_id, message_id, actor_kind, actor_agent_id) DO UPDATE SET emoji = excluded.emoji,
           updated_at = excluded.updated_at, last_event_sequence = excluded.last_event_sequence`,
        ...key,
        emoji,
        new Date().toISOString(),
        sequence,
      );
    }),
});
