import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { Connection } from '../../database/connection.ts';

/** The schema version that added the usage tables: nothing older is counted. */
export const USAGE_SCHEMA_VERSION = 15;

const ANSWERS = [undefined, 'agentMessage', 'final_answer'];

/** Counts a message of a person, or an agent's complete answer, once. Its text is not kept. */
export const recordUsageMessage = (
  connection: Connection,
  agentId: string,
  { id, author, status, itemType, turnId, createdAt }: ConversationMessage,
  provider: string,
  model: string,
): void => {
  const isAnswer = author === 'assistant' && status === 'completed' && ANSWERS.includes(itemType);
  if (author !== 'user' && !isAnswer) return;
  connection.run(
    `INSERT OR IGNORE INTO agent_usage_activity
       (agent_id, activity_id, session_id, turn_id, provider, model, kind, occurred_at)
     SELECT :agentId, 'message:' || :id, '', :turnId, :provider, :model, :author, :createdAt
     FROM schema_migrations WHERE version = ${USAGE_SCHEMA_VERSION} AND applied_at <= :createdAt`,
    { agentId, id, turnId: turnId ?? '', provider, model, author, createdAt },
  );
};
