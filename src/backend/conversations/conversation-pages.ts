import type { ConversationPage, PageAnchor } from '@tevu/contracts/conversation-snapshot';
import type { MarkerExclusions } from '@tevu/contracts/team-protocol/markers';
import type { Connection } from '../database/connection.ts';
import { requiredNumberColumn, requiredStringColumn } from '../database/rows.ts';
import { conversationMarkerSqlFilter } from './marker-exclusions.ts';
import {
  conversationCursor,
  decodeConversationCursor,
  NEWEST_FIRST,
  ORDER_COLUMNS,
  ORDER_VALUES,
  type OrderPlace,
  orderPlaceOf,
} from './page-cursors.ts';
import { storedMessages } from './stored-messages.ts';

export type PageMessages = Pick<ConversationPage, 'messages' | 'references' | 'pageInfo'>;

export const emptyPage = (): PageMessages => ({
  messages: [],
  references: {},
  pageInfo: { hasOlder: false, olderCursor: null },
});

const LARGEST_REQUEST = 200;
/** Only a single turn with more messages than this is shown in parts. */
const ROW_CAP = 400;

/** Stands after every message. */
const END: OrderPlace = {
  groupStart: '\uffff',
  groupFirst: 0,
  groupId: '',
  turnRank: 0,
  createdAt: '',
  ordinal: 0,
  messageId: '',
};

export const boundedPageSize = (requested: number): number => Math.min(Math.max(1, Math.trunc(requested) || 1), LARGEST_REQUEST);

export const placeOf = (connection: Connection, threadId: string, messageId: string): OrderPlace | null => {
  const row = connection.row(
    `SELECT ${ORDER_COLUMNS} FROM projection_thread_messages WHERE thread_id = ? AND message_id = ?`,
    threadId,
    messageId,
  );
  return row && orderPlaceOf(row);
};

export interface PageRequest {
  readonly threadId: string;
  readonly anchor: PageAnchor;
  readonly count: number;
  readonly exclusions: MarkerExclusions;
}

/** Reads the page of a thread. Turns stay whole, so a page can be longer than asked. */
export const readPageMessages = (connection: Connection, { threadId, anchor, count, exclusions }: PageRequest): PageMessages => {
  const filter = conversationMarkerSqlFilter(exclusions);
  const size = boundedPageSize(count);

  const olderThan = (place: OrderPlace, target: number): OrderPlace[] =>
    wholeGroups(
      connection
        .rows(
          `SELECT ${ORDER_COLUMNS} FROM projection_thread_messages AS message
           WHERE thread_id = :threadId AND (${ORDER_COLUMNS}) < ${ORDER_VALUES}${filter}
           ORDER BY ${NEWEST_FIRST} LIMIT ${ROW_CAP + 1}`,
          { threadId, ...place },
        )
        .map(orderPlaceOf),
      target,
    ).reverse();
  const from = (place: OrderPlace, target: number): OrderPlace[] =>
    wholeGroups(
      connection
        .rows(
          `SELECT ${ORDER_COLUMNS} FROM projection_thread_messages AS message
           WHERE thread_id = :threadId AND (${ORDER_COLUMNS}) >= ${ORDER_VALUES}${filter}
           ORDER BY ${ORDER_COLUMNS} LIMIT ${ROW_CAP + 1}`,
          { threadId, ...place },
        )
        .map(orderPlaceOf),
      target,
    );
  const selected = (): OrderPlace[] => {
    if (anchor.type === 'before') return olderThan(decodeConversationCursor(anchor.cursor), size);
    const middle = anchor.type === 'around' ? placeOf(connection, threadId, anchor.messageId) : null;
    if (middle === null) return olderThan(END, size);
    // Begins with the whole turn of the message.
    const groupStart: OrderPlace = { ...middle, turnRank: 0, createdAt: '', ordinal: 0, messageId: '' };
    const whole = from(groupStart, Math.ceil(size / 2));
    const newer = whole.some(({ messageId }) => messageId === middle.messageId) ? whole : from(middle, size);
    return [...olderThan(newer[0] ?? middle, Math.max(1, size - newer.length)), ...newer];
  };

  const places = selected();
  const [first] = places;
  if (first === undefined) return emptyPage();
  const stored = storedMessages(
    connection,
    threadId,
    places.map(({ messageId }) => messageId),
  );
  const messages = places.flatMap(({ messageId }) => stored.get(messageId) ?? []);
  const quoted = new Set(messages.flatMap(({ replyToMessageId }) => replyToMessageId ?? []).filter((id) => !stored.has(id)));
  const olderCount = countOlder(connection, threadId, first, filter, anchor.type === 'latest');
  const oldest = connection.row(
    `SELECT created_at FROM projection_thread_messages AS message WHERE thread_id = ?${filter}
     ORDER BY created_at, ordinal, message_id LIMIT 1`,
    threadId,
  );
  return {
    messages,
    references: Object.fromEntries(storedMessages(connection, threadId, [...quoted], filter)),
    pageInfo: {
      hasOlder: olderCount > 0,
      olderCursor: olderCount > 0 ? conversationCursor(first) : null,
      ...(olderCount > 0 && { olderCount }),
      ...(oldest && { oldestAt: requiredStringColumn(oldest, 'created_at') }),
    },
  };
};

/** Counts in the indexes only: a chat can have many thousand older messages. */
const countOlder = (connection: Connection, threadId: string, first: OrderPlace, filter: string, isNewest: boolean): number => {
  const count = (condition: string): number => {
    const row = connection.row(`SELECT count(*) AS count FROM projection_thread_messages AS message ${condition}`, {
      threadId,
      ...first,
    });
    return row === null ? 0 : requiredNumberColumn(row, 'count');
  };
  const side = (comparison: '<' | '>=') => `WHERE thread_id = :threadId AND (${ORDER_COLUMNS}) ${comparison} ${ORDER_VALUES}`;
  const older = isNewest ? countThread(connection, threadId) - count(side('>=')) : count(side('<'));
  return filter === '' ? older : older - count(`INDEXED BY thread_messages_kind ${side('<')} AND NOT (TRUE${filter})`);
};

const countThread = (connection: Connection, threadId: string): number => {
  const row = connection.row('SELECT count(*) AS count FROM projection_thread_messages WHERE thread_id = ?', threadId);
  return row === null ? 0 : requiredNumberColumn(row, 'count');
};

/** Takes turns from rows in reading order until there are enough. A turn that may go on beyond the rows waits for the next page. */
const wholeGroups = (rows: readonly OrderPlace[], target: number): OrderPlace[] => {
  const taken: OrderPlace[] = [];
  while (taken.length < Math.min(target, rows.length)) {
    const groupId = rows[taken.length]?.groupId;
    const next = rows.findIndex((row, index) => index > taken.length && row.groupId !== groupId);
    const end = next === -1 ? rows.length : next;
    if (end > ROW_CAP) return taken.length > 0 ? taken : rows.slice(0, ROW_CAP);
    taken.push(...rows.slice(taken.length, end));
  }
  return taken;
};
