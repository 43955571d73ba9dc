import { DatabaseSync } from 'node:sqlite';
import type { FileSearchPage, MessageSearchPage } from '@tevu/contracts/conversation-snapshot';
import { REFUSED } from '@tevu/contracts/decoder-kit';
import { attachmentSummary } from '@tevu/contracts/ipc-attachments';
import { Connection } from '../database/connection.ts';
import { optionalStringColumn, requiredStringColumn } from '../database/rows.ts';
import { boundedPageSize } from './conversation-pages.ts';
import { itemTypeSqlFilter } from './item-type-filter.ts';
import { decodeSearchCursor, searchCursor } from './page-cursors.ts';
import { storedMessages } from './stored-messages.ts';

export interface SearchRequest {
  readonly query: string;
  readonly cursor?: string | null;
  readonly limit?: number;
  /** Absent: all agents. */
  readonly agentIds?: readonly string[];
}
export interface MessageSearchRequest extends SearchRequest {
  readonly includeSideThreads?: boolean;
}

/** People find a text whatever its capitals and blanks. */
const normalized = (text: string): string => text.trim().replace(/\s+/g, ' ').toLocaleLowerCase();

/** A connection of its own, for a thread that may take its time. */
export const openForSearch = (path: string): Connection => {
  const database = new DatabaseSync(path, { readOnly: true, timeout: 5000 });
  database.function('normalized', { deterministic: true }, (text) => (typeof text === 'string' ? normalized(text) : ''));
  return new Connection(database, () => {});
};

const OWN_CHATS = 'SELECT thread_id FROM projection_agents WHERE thread_id IS NOT NULL';
const OF_AGENTS = '(:agentIds IS NULL OR thread.agent_id IN (SELECT value FROM json_each(:agentIds)))';
const agentIdsValue = ({ agentIds }: SearchRequest): string | null => (agentIds === undefined ? null : JSON.stringify(agentIds));
const offsetOf = ({ cursor }: SearchRequest): number => (cursor ? decodeSearchCursor(cursor).offset : 0);

/** Newest first. What agents note for themselves, and the marks of a chat, are not searched. */
export const searchMessages = (connection: Connection, request: MessageSearchRequest): MessageSearchPage => {
  const found = connection.rows(
    `SELECT message.message_id, message.thread_id, thread.agent_id, coalesce(task.legacy_task_id, task.thread_id) AS task_id
     FROM projection_threads AS thread
     JOIN projection_thread_messages AS message ON message.thread_id = thread.thread_id
     LEFT JOIN projection_agent_threads AS task ON task.thread_id = thread.thread_id
     WHERE (thread.thread_id IN (${OWN_CHATS}) OR (:sideThreads AND task.thread_id IS NOT NULL)) AND ${OF_AGENTS}
       AND (author IN ('user', 'agent') OR (author = 'assistant' AND ${itemTypeSqlFilter('unread')}))
       AND instr(normalized(message_json ->> '$.text'), :query)
     ORDER BY message.created_at DESC, message.ordinal DESC`,
    { query: normalized(request.query), sideThreads: request.includeSideThreads ? 1 : 0, agentIds: agentIdsValue(request) },
  );
  const offset = offsetOf(request);
  const end = offset + boundedPageSize(request.limit ?? 100);
  const results = found.slice(offset, end).flatMap((row) => {
    const messageId = requiredStringColumn(row, 'message_id');
    const message = storedMessages(connection, requiredStringColumn(row, 'thread_id'), [messageId]).get(messageId);
    const taskId = optionalStringColumn(row, 'task_id');
    return message ? [{ agentId: requiredStringColumn(row, 'agent_id'), message, ...(taskId !== null && { taskId }) }] : [];
  });
  return { results, total: found.length, nextCursor: end < found.length ? searchCursor(end) : null };
};

/** Files of the agents' own chats, newest first. Those of messages that were never sent are left out. */
export const searchFiles = (connection: Connection, request: SearchRequest): FileSearchPage => {
  const offset = offsetOf(request);
  const size = boundedPageSize(request.limit ?? 50);
  const found = connection.rows(
    `SELECT thread.agent_id, message.message_id, file.created_at, file.metadata_json
     FROM projection_attachments AS file
     JOIN projection_threads AS thread ON thread.thread_id = substr(file.owner_id, 1, instr(file.owner_id, ':') - 1)
     JOIN projection_thread_messages AS message
       ON message.thread_id = thread.thread_id AND message.message_id = substr(file.owner_id, instr(file.owner_id, ':') + 1)
     WHERE file.owner_kind = 'thread-message' AND thread.thread_id IN (${OWN_CHATS}) AND ${OF_AGENTS}
       AND coalesce(message_json ->> '$.delivery.status', '') NOT IN ('queued', 'cancelled')
       AND (:query = '' OR instr(normalized(file.name), :query))
     ORDER BY file.created_at DESC, file.attachment_id DESC LIMIT :count OFFSET :offset`,
    { query: normalized(request.query), agentIds: agentIdsValue(request), count: size + 1, offset },
  );
  const results = found.slice(0, size).flatMap((row) => {
    const attachment = attachmentSummary.read(JSON.parse(requiredStringColumn(row, 'metadata_json')));
    return attachment === REFUSED
      ? []
      : [
          {
            agentId: requiredStringColumn(row, 'agent_id'),
            messageId: requiredStringColumn(row, 'message_id'),
            createdAt: requiredStringColumn(row, 'created_at'),
            attachment,
          },
        ];
  });
  return { results, nextCursor: found.length > size ? searchCursor(offset + size) : null };
};
