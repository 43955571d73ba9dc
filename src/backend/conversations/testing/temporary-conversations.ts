import type { AgentEvent, AgentEventOf } from '@tevu/contracts/agent-events';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import { onTestFinished } from 'vitest';
import { currentTeammatePrompts } from '../../agent/prompts/teammate-prompts.ts';
import type { DatabaseCore } from '../../database/database-core.ts';
import { type TemporaryMailbox, temporaryMailbox } from '../../mailbox/testing/temporary-mailbox.ts';
import { noRoutines } from '../../neighbours/routines.ts';
import type { ConversationAgent, ConversationAgents } from '../agents.ts';
import { type Conversations, createConversations } from '../conversations.ts';

export const addThread = (database: DatabaseCore, threadId: string, agentId: string): void => {
  database.connection.run(
    `INSERT INTO projection_threads (thread_id, agent_id, title, created_at, updated_at, last_event_sequence)
     VALUES (?, ?, '', '', '', 0)`,
    threadId,
    agentId,
  );
};

/** Agents that get a chat when somebody writes to them. */
const temporaryAgents = (database: DatabaseCore, ids: readonly string[]): ConversationAgents => {
  const agents = new Map<string, ConversationAgent>(
    ids.map((id) => [id, { id, threadId: null, provider: 'claude', model: 'claude-sonnet-5' }]),
  );
  return {
    list: () => [...agents.values()],
    ensureThreadIdNow: (agentId) => {
      const agent = agents.get(agentId);
      if (agent === undefined) throw new Error(`There is no agent ${agentId}.`);
      if (agent.threadId !== null) return agent.threadId;
      const threadId = `chat-of-${agentId}`;
      addThread(database, threadId, agentId);
      database.connection.run(
        `INSERT INTO projection_agents (agent_id, thread_id, model, sort_order, agent_json, last_event_sequence)
         VALUES (?, ?, '', 0, '{}', 0)`,
        agentId,
        threadId,
      );
      agents.set(agentId, { ...agent, threadId });
      database.afterRollback(() => agents.set(agentId, agent));
      return threadId;
    },
  };
};

export interface TemporaryConversations extends TemporaryMailbox, Conversations {
  readonly agents: ConversationAgents;
  /** The events of a kind since the last call. */
  readonly emitted: <Type extends AgentEvent['type']>(type: Type) => AgentEventOf<Type>[];
  /** All events since the last call, in order. */
  readonly takeEvents: () => AgentEvent[];
  /** The codes of reported failures. */
  readonly errors: string[];
  /** The same database with nothing in memory, as after a restart. */
  readonly restarted: () => Conversations;
}

/** Conversations over a new database, for one test. */
export const temporaryConversations = async (agentIds: readonly string[] = ['ann', 'ben']): Promise<TemporaryConversations> => {
  const box = await temporaryMailbox();
  const { database, mailbox } = box;
  const agents = temporaryAgents(database, agentIds);
  const events: AgentEvent[] = [];
  const errors: string[] = [];
  const start = () => {
    const conversations = createConversations({
      database,
      agents,
      mailbox,
      hooks: {
        emit: (event) => events.push(event),
        emitError: (code) => errors.push(code),
        queueHold: () => null,
        linkRecoveries: () => [],
        routines: () => noRoutines,
        teammatePrompts: currentTeammatePrompts,
      },
    });
    onTestFinished(() => conversations.dispose());
    return conversations;
  };
  return {
    ...box,
    ...start(),
    agents,
    errors,
    restarted: start,
    takeEvents: () => events.splice(0),
    emitted: <Type extends AgentEvent['type']>(type: Type) => {
      const found = events.filter((event): event is AgentEventOf<Type> => event.type === type);
      const rest = events.filter((event) => event.type !== type);
      events.splice(0, events.length, ...rest);
      return found;
    },
  };
};

let minutes = 0;
/** A message of a later minute than the one before. */
export const message = (id: string, more: Partial<ConversationMessage> = {}): ConversationMessage => {
  minutes += 1;
  return {
    id,
    author: 'assistant',
    text: id,
    createdAt: new Date(Date.UTC(2026, 0, 1, 0, minutes)).toISOString(),
    status: 'completed',
    ...more,
  };
};
