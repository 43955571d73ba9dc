import { anyText, count, decoder, integer, literal, type Rule, record, type TypeOf } from '@tevu/contracts/decoder-kit';
import type { DatabaseRow } from '../database/connection.ts';
import { requiredNumberColumn, requiredStringColumn } from '../database/rows.ts';

const place = {
  groupStart: anyText,
  groupFirst: integer(Number.MIN_SAFE_INTEGER),
  groupId: anyText,
  turnRank: integer(Number.MIN_SAFE_INTEGER),
  createdAt: anyText,
  ordinal: integer(Number.MIN_SAFE_INTEGER),
  messageId: anyText,
};
const placeRecord = record(place);
/** Where a message stands in its chat: the columns by which messages are ordered, in this order. */
export interface OrderPlace extends TypeOf<typeof placeRecord> {}

export const ORDER_COLUMNS = 'group_start, group_first, group_id, turn_rank, created_at, ordinal, message_id';
export const NEWEST_FIRST = ORDER_COLUMNS.replaceAll(/,|$/g, ' DESC$&');
/** Seven values to compare the columns with. */
export const ORDER_VALUES = '(:groupStart, :groupFirst, :groupId, :turnRank, :createdAt, :ordinal, :messageId)';

export const orderPlaceOf = (row: DatabaseRow): OrderPlace => ({
  groupStart: requiredStringColumn(row, 'group_start'),
  groupFirst: requiredNumberColumn(row, 'group_first'),
  groupId: requiredStringColumn(row, 'group_id'),
  turnRank: requiredNumberColumn(row, 'turn_rank'),
  createdAt: requiredStringColumn(row, 'created_at'),
  ordinal: requiredNumberColumn(row, 'ordinal'),
  messageId: requiredStringColumn(row, 'message_id'),
});

/** Pages keep cursors and hand them back; what is in them is no concern of theirs. */
const encode = (cursor: unknown): string => Buffer.from(JSON.stringify(cursor)).toString('base64url');
const cursorDecoder = <Cursor>(rule: Rule<Cursor>, refusal: string) => {
  const decode = decoder(rule, refusal);
  return (text: string): Cursor => {
    let value: unknown = null;
    try {
      value = JSON.parse(Buffer.from(text, 'base64url').toString());
    } catch {
      // Not a cursor: refused below.
    }
    return decode(value);
  };
};

const pageCursor = record({ version: literal(2), from: placeRecord as Rule<OrderPlace> });
export const conversationCursor = (from: OrderPlace): string => encode({ version: 2, from });
const decodePageCursor = cursorDecoder(pageCursor, 'The conversation page cursor is invalid.');
export const decodeConversationCursor = (text: string): OrderPlace => decodePageCursor(text).from;

const searchCursorRecord = record({ version: literal(1), offset: count });
export const searchCursor = (offset: number): string => encode({ version: 1, offset });
export const decodeSearchCursor: (text: string) => { offset: number } = cursorDecoder(
  searchCursorRecord,
  'The conversation search cursor is invalid.',
);
