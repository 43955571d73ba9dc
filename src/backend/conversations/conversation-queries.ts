import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { ConversationPage, PageAnchor } from '@tevu/contracts/conversation-snapshot';
import type { MarkerExclusions } from '@tevu/contracts/team-protocol/markers';
import { latestTurnAnswer } from '@tevu/contracts/turn-answer';
import type { DatabaseCore } from '../database/database-core.ts';
import { optionalStringColumn, requiredNumberColumn, requiredStringColumn } from '../database/rows.ts';
import { emptyPage, placeOf, readPageMessages } from './conversation-pages.ts';
import { itemTypeSqlFilter } from './item-type-filter.ts';
import { conversationMarkerSqlFilter } from './marker-exclusions.ts';
import { NEWEST_FIRST, ORDER_COLUMNS, ORDER_VALUES } from './page-cursors.ts';
import { MESSAGE_COLUMNS, storedMessage, storedMessages } from './stored-messages.ts';

export interface ConversationView {
  readonly activeTurnId: string | null;
  /** The agent's newest answer. */
  readonly latestMessage: ConversationMessage | null;
}

export interface HistoryRow {
  readonly message: ConversationMessage;
  /** The provider session in which its turn ran. */
  readonly providerSessionId: string | null;
}

export interface HistoryRequest {
  readonly limit: number;
  readonly author?: 'user' | 'assistant';
  /** Only messages from before this one. */
  readonly before?: string;
}

type ThreadId = string | null;
const DEFAULT_PAGE = 50;
const LATEST = itemTypeSqlFilter('latest');
// The sign keeps SQLite from walking through the whole thread in this order.
const IN_TIME = 'ORDER BY +created_at, ordinal, message_id';

/**
 * Reads conversations as they are stored. Each question reads only what it needs: a chat can hold many thousand messages.
 * A thread that does not belong to the agent reads as empty.
 */
export class ConversationQueries {
  readonly #database: DatabaseCore;

  constructor(database: DatabaseCore) {
    this.#database = database;
  }

  hasThread(agentId: string, threadId: string): boolean {
    return this.#thread(agentId, threadId) !== null;
  }

  readConversationPage(
    agentId: string,
    threadId: ThreadId,
    anchor: PageAnchor = { type: 'latest' },
    count: number = DEFAULT_PAGE,
    exclusions: MarkerExclusions = {},
  ): ConversationPage {
    const thread = this.#thread(agentId, threadId);
    const state = { agentId, threadId, activeTurnId: thread?.activeTurnId ?? null, revision: thread?.revision ?? 0 };
    if (thread === null || threadId === null) return { ...state, ...emptyPage() };
    return { ...state, ...readPageMessages(this.#database.connection, { threadId, anchor, count, exclusions }) };
  }

  /** In the order of time; those that the thread does not have are missing. */
  readConversationMessages(agentId: string, threadId: ThreadId, messageIds: readonly string[]): ConversationMessage[] {
    if (threadId === null || this.#thread(agentId, threadId) === null) return [];
    return [...storedMessages(this.#database.connection, threadId, messageIds).values()];
  }

  /** Which of these messages the thread has. */
  storedMessageIds(threadId: ThreadId, messageIds: readonly string[]): Set<string> {
    if (threadId === null || messageIds.length === 0) return new Set();
    const rows = this.#database.connection.rows(
      'SELECT message_id FROM projection_thread_messages WHERE thread_id = ? AND message_id IN (SELECT value FROM json_each(?))',
      threadId,
      JSON.stringify(messageIds),
    );
    return new Set(rows.map((row) => requiredStringColumn(row, 'message_id')));
  }

  readTurnAssistantMessages(agentId: string, threadId: ThreadId, turnId: string): ConversationMessage[] {
    if (threadId === null || this.#thread(agentId, threadId) === null) return [];
    return this.#messages(`thread_id = ? AND turn_id = ? AND author = 'assistant'`, IN_TIME, threadId, turnId);
  }

  /** The final answer of a finished turn, in words. */
  turnAnswer(agentId: string, threadId: ThreadId, turnId: string): string | null {
    return latestTurnAnswer(this.readTurnAssistantMessages(agentId, threadId, turnId), turnId)?.text ?? null;
  }

  readActiveTurnId(agentId: string, threadId: ThreadId): string | null {
    return this.#thread(agentId, threadId)?.activeTurnId ?? null;
  }

  readConversationRuntime(agentId: string, threadId: ThreadId): ConversationView {
    const thread = this.#thread(agentId, threadId);
    if (thread === null || threadId === null) return { activeTurnId: null, latestMessage: null };
    const [latestMessage = null] = this.#messages(
      `thread_id = ? AND author IN ('assistant', 'agent') AND ${LATEST} AND message_json ->> '$.senderAgentId' IS NULL`,
      'ORDER BY created_at DESC, ordinal DESC, message_id DESC LIMIT 1',
      threadId,
    );
    return { activeTurnId: thread.activeTurnId, latestMessage };
  }

  /** The turns that are stored as running, by thread. */
  readRunningTurnIds(): Map<string, string[]> {
    const turns = new Map<string, string[]>();
    for (const row of this.#database.connection.rows(
      `SELECT thread_id, turn_id FROM projection_turns WHERE status = 'running' ORDER BY thread_id`,
    )) {
      const threadId = requiredStringColumn(row, 'thread_id');
      turns.set(threadId, [...(turns.get(threadId) ?? []), requiredStringColumn(row, 'turn_id')]);
    }
    return turns;
  }

  /** Turns whose end the program itself told. One that was cut off may have gone further than the chat shows. */
  readEndedTurnIds(threadId: string): Set<string> {
    const rows = this.#database.connection.rows(
      `SELECT turn_id FROM projection_turns WHERE thread_id = ? AND status IN ('completed', 'failed')`,
      threadId,
    );
    return new Set(rows.map((row) => requiredStringColumn(row, 'turn_id')));
  }

  /** What a restart must settle: text that grew in the given turn, open questions, and lists with running subagents. */
  readConversationRecoveryMessages(agentId: string, threadId: ThreadId, activeTurnId: string | null): ConversationMessage[] {
    if (threadId === null || this.#thread(agentId, threadId) === null) return [];
    const growing = this.#messages(
      `thread_id = ? AND turn_id = ? AND status = 'streaming'`,
      IN_TIME,
      threadId,
      activeTurnId ?? '',
    );
    const unsettled = this.#messages(`thread_id = ? AND item_type IN ('question_prompt', 'subagents')`, IN_TIME, threadId).filter(
      ({ questionPrompt, subagents = [] }) =>
        questionPrompt?.resolution === null || subagents.some(({ status }) => status === 'running'),
    );
    return [...new Map([...growing, ...unsettled].map((message) => [message.id, message])).values()];
  }

  /** One page of an agent's past, newest first. */
  readAgentHistory(agentId: string, threadId: ThreadId, { limit, author, before }: HistoryRequest): { messages: HistoryRow[] } {
    if (threadId === null || this.#thread(agentId, threadId) === null) return { messages: [] };
    const rows = this.#database.connection.rows(
      `SELECT ${MESSAGE_COLUMNS}, turn.provider_session_id FROM projection_thread_messages AS message
       LEFT JOIN projection_turns AS turn ON turn.turn_id = message.turn_id AND turn.thread_id = message.thread_id
       WHERE message.thread_id = :threadId AND (:author IS NULL OR message.author = :author) AND (:before IS NULL OR
         (message.created_at, message.ordinal, message.message_id) <
         (SELECT created_at, ordinal, message_id FROM projection_thread_messages WHERE thread_id = :threadId AND message_id = :before))
       ORDER BY message.created_at DESC, message.ordinal DESC, message.message_id DESC LIMIT :limit`,
      { threadId, author: author ?? null, before: before ?? null, limit },
    );
    return {
      messages: rows.flatMap((row) => {
        const message = storedMessage(row);
        return message === null ? [] : [{ message, providerSessionId: optionalStringColumn(row, 'provider_session_id') }];
      }),
    };
  }

  /** The newest message, up to and with this one, that a client can show. */
  supportedConversationCursor(
    threadId: string,
    throughMessageId: string | null,
    exclusions: MarkerExclusions = {},
  ): string | null {
    const { connection } = this.#database;
    const place = throughMessageId === null ? null : placeOf(connection, threadId, throughMessageId);
    if (place === null) return null;
    const row = connection.row(
      `SELECT message_id FROM projection_thread_messages AS message
       WHERE thread_id = :threadId AND (${ORDER_COLUMNS}) <= ${ORDER_VALUES}${conversationMarkerSqlFilter(exclusions)}
       ORDER BY ${NEWEST_FIRST} LIMIT 1`,
      { threadId, ...place },
    );
    return row && requiredStringColumn(row, 'message_id');
  }

  #messages(condition: string, order: string, ...values: string[]): ConversationMessage[] {
    return this.#database.connection
      .rows(`SELECT ${MESSAGE_COLUMNS} FROM projection_thread_messages AS message WHERE ${condition} ${order}`, ...values)
      .flatMap((row) => storedMessage(row) ?? []);
  }

  #thread(agentId: string, threadId: ThreadId): { readonly activeTurnId: string | null; readonly revision: number } | null {
    if (threadId === null) return null;
    const row = this.#database.connection.row(
      'SELECT active_turn_id, last_event_sequence FROM projection_threads WHERE thread_id = ? AND agent_id = ?',
      threadId,
      agentId,
    );
    return (
      row && {
        activeTurnId: optionalStringColumn(row, 'active_turn_id'),
        revision: requiredNumberColumn(row, 'last_event_sequence'),
      }
    );
  }
}
