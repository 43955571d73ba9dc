import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { DatabaseCore } from '../database/database-core.ts';
import type { ConversationAgents } from './agents.ts';
import { copyOf, isStoredAlike } from './content.ts';
import { storedMessages } from './stored-messages.ts';
import {
  activityIdOf,
  CONVERSATION_UPDATED,
  type ConversationUpdate,
  deleteReplacedUpdate,
  type EventDetail,
  generatedCommandId,
  payloadOf,
} from './thread-events.ts';
import { appendStreamedText, writeMessageRows, writeThreadRow } from './thread-rows.ts';
import { recordUsageMessage } from './usage/usage-activity.ts';

interface ThreadWrite {
  readonly agentId: string;
  readonly threadId: string;
  /** Running turns of the thread other than this one end: as the detail's `status` says of its `turnId`, else interrupted. */
  readonly activeTurnId: string | null;
  readonly eventType?: string;
  readonly detail?: EventDetail;
}

export interface ConversationChanges extends ThreadWrite {
  readonly changedMessages: readonly ConversationMessage[];
  readonly removedMessageIds?: readonly string[];
  /** Makes a write that can be repeated: it runs once. */
  readonly commandId?: string;
}

export interface StreamedMessage extends ThreadWrite {
  readonly message: ConversationMessage;
  /** The end of its text that was not stored yet, where that is all that changed. */
  readonly addedText?: string;
}

/** A growing message as the database has it. */
interface StoredStream {
  readonly rest: ConversationMessage;
  readonly length: number;
}

/**
 * Stores what happens in conversations: an event, and with it the rows of the thread. Every write answers the thread's new
 * revision. The log grows with real changes, not with the steps of an answer.
 */
export class ConversationWriter {
  readonly #database: DatabaseCore;
  readonly #agents: ConversationAgents;
  /** By thread and message. Forgetting one only costs a whole write. */
  readonly #streams = new Map<string, StoredStream>();

  constructor(database: DatabaseCore, agents: ConversationAgents) {
    this.#database = database;
    this.#agents = agents;
  }

  persistConversationChanges(changes: ConversationChanges): number {
    const { threadId, activeTurnId, changedMessages, removedMessageIds = [], detail } = changes;
    const { eventType = CONVERSATION_UPDATED, commandId = generatedCommandId(eventType) } = changes;
    const update: ConversationUpdate = { changedMessages, removedMessageIds, activeTurnId, ...(detail && { detail }) };
    return this.#write(commandId, changes, eventType, payloadOf(eventType, update), (sequence) => {
      const { connection } = this.#database;
      writeMessageRows(connection, threadId, sequence, changedMessages, removedMessageIds);
      for (const message of changedMessages) this.#noteStream(threadId, message);
      if (eventType === CONVERSATION_UPDATED) deleteReplacedUpdate(connection, threadId, sequence, update);
      this.#recordUsage(changes.agentId, changedMessages);
      connection.run(
        `INSERT INTO projection_thread_activities
           (activity_id, thread_id, activity_type, payload_json, created_at, last_event_sequence)
         VALUES (?, ?, ?, ?, ?, ?)`,
        activityIdOf(sequence),
        threadId,
        eventType,
        JSON.stringify(detail ?? {}),
        new Date().toISOString(),
        sequence,
      );
    });
  }

  /**
   * Stores one message that changes often: an answer that grows, a list of steps. While only its text grows, only the new part
   * is written, however long it has become.
   */
  persistStreamingMessage(streamed: StreamedMessage): number {
    const { threadId, message, eventType = 'response.delta-flushed' } = streamed;
    const addedText = this.#addedText(streamed);
    const streamedMessage = addedText === null ? message : { id: message.id };
    return this.#write(generatedCommandId(eventType), streamed, eventType, { streamedMessage }, (sequence) => {
      const { connection } = this.#database;
      if (addedText === null) writeMessageRows(connection, threadId, sequence, [message]);
      else appendStreamedText(connection, threadId, message.id, sequence, addedText);
      this.#noteStream(threadId, message);
    });
  }

  /** Provider history: messages that are stored already keep their place and what only this application knows of them. */
  importMessages(imported: Omit<ThreadWrite, 'activeTurnId'> & { readonly messages: readonly ConversationMessage[] }): number {
    const { agentId, threadId, messages, detail, eventType = 'provider-history.message-imported' } = imported;
    const stored = storedMessages(
      this.#database.connection,
      threadId,
      messages.map(({ id }) => id),
    );
    const changedMessages = messages.map((message) => {
      const existing = stored.get(message.id);
      return existing === undefined ? message : mergeImportedMessage(existing, message);
    });
    const thread = this.#database.connection.row('SELECT active_turn_id FROM projection_threads WHERE thread_id = ?', threadId);
    const activeTurnId = typeof thread?.active_turn_id === 'string' ? thread.active_turn_id : null;
    return this.persistConversationChanges({ agentId, threadId, activeTurnId, changedMessages, eventType, detail });
  }

  /** Those that the database lacks or has in another form. */
  changedConversationMessages(threadId: string, messages: readonly ConversationMessage[]): ConversationMessage[] {
    const stored = storedMessages(
      this.#database.connection,
      threadId,
      messages.map(({ id }) => id),
    );
    return messages.filter((message) => {
      const existing = stored.get(message.id);
      return existing === undefined || !isStoredAlike(existing, message);
    });
  }

  /** Null when the message must be written whole. */
  #addedText({ threadId, message, addedText }: StreamedMessage): string | null {
    const stored = this.#streams.get(streamKey(threadId, message.id));
    // A program may cut its text inside of a character, whose halves the database could not keep apart.
    if (stored === undefined || !addedText?.isWellFormed()) return null;
    const isAllThatChanged =
      stored.length + addedText.length === message.text.length && isStoredAlike(stored.rest, { ...message, text: '' });
    return isAllThatChanged ? addedText : null;
  }

  #noteStream(threadId: string, message: ConversationMessage): void {
    const key = streamKey(threadId, message.id);
    if (message.status !== 'streaming') {
      this.#streams.delete(key);
      return;
    }
    this.#streams.set(key, { rest: copyOf({ ...message, text: '' }), length: message.text.length });
    this.#database.afterRollback(() => this.#streams.delete(key));
  }

  #write(
    commandId: string,
    { agentId, threadId, activeTurnId, detail }: ThreadWrite,
    eventType: string,
    payload: unknown,
    project: (sequence: number) => void,
  ): number {
    const event = { aggregateType: 'thread', aggregateId: threadId, eventType, payload };
    const { revision } = this.#database.dispatch(commandId, [event], (connection, [sequence = 0]) => {
      writeThreadRow(connection, sequence, { agentId, threadId, activeTurnId, endedTurn: endedTurnOf(detail) });
      project(sequence);
      return { revision: sequence };
    });
    return revision;
  }

  #recordUsage(agentId: string, messages: readonly ConversationMessage[]): void {
    const agent = this.#agents.list().find(({ id }) => id === agentId);
    if (agent === undefined) return;
    for (const message of messages) {
      recordUsageMessage(this.#database.connection, agentId, message, agent.provider, agent.model);
    }
  }
}

const streamKey = (threadId: string, messageId: string): string => `${threadId}:${messageId}`;

const endedTurnOf = ({ turnId, status }: EventDetail = {}): { turnId: string; status: string } | undefined =>
  typeof turnId === 'string' && typeof status === 'string' ? { turnId, status } : undefined;

const mergeImportedMessage = (existing: ConversationMessage, imported: ConversationMessage): ConversationMessage => {
  const { id, author, createdAt } = existing;
  const merged: ConversationMessage = { ...existing, ...imported, id, author, createdAt };
  if (existing.turnId !== undefined) merged.turnId = existing.turnId;
  merged.attachments = union(existing.attachments, imported.attachments, (attachment) => attachment.id);
  merged.reactions = union(existing.reactions, imported.reactions, (reaction) => JSON.stringify(reaction));
  return copyOf(merged);
};

const union = <Item>(
  stored: readonly Item[] | undefined,
  imported: readonly Item[] | undefined,
  keyOf: (item: Item) => string,
): Item[] | undefined =>
  stored === undefined && imported === undefined
    ? undefined
    : [...new Map([...(stored ?? []), ...(imported ?? [])].map((item) => [keyOf(item), item])).values()];
