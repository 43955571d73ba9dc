/*
 * Puts messages into an agent's existing chat by opening the database under the user data folder
 * and handing them to the backend's own writer. The writer gets a fixed agent list and thread id,
 * so no other service has to run.
 */
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import { Effect } from 'effect';
import { ConversationWriter } from '../../src/backend/conversations/conversation-writer.ts';
import { TevuDatabase } from '../../src/backend/database/tevu-database.ts';

/** Adds messages to the chat of an agent, in which somebody has written already. The application must not run. */
export const storeMessages = async (
  userDataPath: string,
  agentId: string,
  messages: readonly ConversationMessage[],
): Promise<void> => {
  const database = new TevuDatabase({ userDataPath });
  try {
    await Effect.runPromise(database.initialize());
    // The thread id is read here and not made, so the agent must have a thread before this is
    // called.
    const row = database.connection.row('SELECT thread_id FROM projection_threads WHERE agent_id = ?', agentId);
    const threadId = String(row?.thread_id);
    const agent = { id: agentId, threadId, provider: 'codex' as const, model: 'gpt-6-luna' };
    const writer = new ConversationWriter(database, { list: () => [agent], ensureThreadIdNow: () => threadId });
    database.transaction(() => {
      // Slices of 500 within one transaction: 1200 messages go in as 500, 500 and 200, and an
      // empty list writes nothing.
      for (let first = 0; first < messages.length; first += 500) {
        const changedMessages = messages.slice(first, first + 500);
        writer.persistConversationChanges({ agentId, threadId, activeTurnId: null, changedMessages });
      }
    });
  } finally {
    database.close();
  }
};
