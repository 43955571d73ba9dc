import { FEED_TAIL_MARK } from '@tevu/contracts/conversation-item-types';
import type { Connection } from './connection.ts';
import { optionalStringColumn, requiredNumberColumn, requiredStringColumn } from './rows.ts';

/**
 * What decides where a message is shown. `ordinal` is its place in the order of storing. `rank` is its part in a turn: 0 for
 * what a person or another agent said, 1 for thoughts, 3 for answers, 2 for the rest.
 */
export interface OrderInput {
  readonly id: string;
  readonly turnId: string | null;
  readonly createdAt: string;
  readonly ordinal: number;
  readonly rank: number;
}

/** Messages stand in the order of these keys, then of `createdAt`, `ordinal` and id. */
export interface OrderKey {
  readonly groupStart: string;
  readonly groupFirst: number;
  readonly groupId: string;
  readonly turnRank: number;
}

const STEERED = 4;

/**
 * Keeps the messages of a turn together, as one group, unless an answer or thought of another turn lies between them in time.
 * Inside a group the ranks decide; what follows a person's second message to the same turn stands below that message.
 */
export const orderKeys = (messages: readonly OrderInput[]): Map<string, OrderKey> => {
  const inTime = messages.toSorted((one, other) => compareTexts(one.createdAt, other.createdAt) || one.ordinal - other.ordinal);
  const steerTimes = secondRequestTimes(inTime);
  const turns = new Map<string, { groupId: string; first: OrderInput; last: number }>();
  const keys = new Map<string, OrderKey>();
  let segments = 0;
  // The newest answer or thought, and the newest one of any other turn than that.
  let newest = { turnId: '', position: -1 };
  let newestOther = newest;
  for (const [position, message] of inTime.entries()) {
    const { id, turnId, rank } = message;
    if (turnId === null || id.includes(FEED_TAIL_MARK)) {
      keys.set(id, keyOf(`message:${id}`, message, rank));
    } else {
      let turn = turns.get(turnId);
      const interruption = newest.turnId === turnId ? newestOther : newest;
      if (turn === undefined || interruption.position > turn.last) {
        segments += 1;
        turn = { groupId: `turn:${turnId}:${segments}`, first: message, last: position };
        turns.set(turnId, turn);
      }
      turn.last = position;
      const steered = message.createdAt >= (steerTimes.get(turnId) ?? '\uffff');
      keys.set(id, keyOf(turn.groupId, turn.first, steered ? rank + STEERED : rank));
    }
    if (turnId !== null && (rank === 1 || rank === 3)) {
      if (newest.turnId !== turnId) newestOther = newest;
      newest = { turnId, position };
    }
  }
  return keys;
};

const keyOf = (groupId: string, first: OrderInput, turnRank: number): OrderKey => ({
  groupStart: first.createdAt,
  groupFirst: first.ordinal,
  groupId,
  turnRank,
});

const compareTexts = (one: string, other: string): number => (one < other ? -1 : one > other ? 1 : 0);

const secondRequestTimes = (inTime: readonly OrderInput[]): Map<string, string> => {
  const first = new Set<string>();
  const second = new Map<string, string>();
  for (const { turnId, rank, createdAt } of inTime) {
    if (turnId === null || rank !== 0 || second.has(turnId)) continue;
    if (first.has(turnId)) second.set(turnId, createdAt);
    else first.add(turnId);
  }
  return second;
};

/** `OrderInput.rank` of a row of `projection_thread_messages`. */
export const TURN_RANK_SQL = `CASE
  WHEN author = 'user' OR message_json ->> '$.exchange.direction' = 'incoming' THEN 0
  WHEN author = 'assistant' AND item_type IN ('commentary', 'plan') THEN 1
  WHEN author = 'assistant' AND message_json ->> '$.exchange.direction' IS NOT 'outgoing' THEN 3
  ELSE 2 END`;

/** Computes the stored order keys of a whole thread anew. */
export const refreshThreadOrder = (connection: Connection, threadId: string): void => {
  const rows = connection.rows(
    `SELECT message_id, nullif(turn_id, '') AS turn_id, created_at, ordinal, ${TURN_RANK_SQL} AS rank,
       group_id, group_start, group_first, turn_rank
     FROM projection_thread_messages WHERE thread_id = ?`,
    threadId,
  );
  const keys = orderKeys(
    rows.map((row) => ({
      id: requiredStringColumn(row, 'message_id'),
      turnId: optionalStringColumn(row, 'turn_id'),
      createdAt: requiredStringColumn(row, 'created_at'),
      ordinal: requiredNumberColumn(row, 'ordinal'),
      rank: requiredNumberColumn(row, 'rank'),
    })),
  );
  for (const row of rows) {
    const messageId = requiredStringColumn(row, 'message_id');
    const key = keys.get(messageId);
    if (key === undefined) continue;
    const { groupId, groupStart, groupFirst, turnRank } = key;
    const isKept =
      row.group_id === groupId && row.group_start === groupStart && row.group_first === groupFirst && row.turn_rank === turnRank;
    if (isKept) continue;
    connection.run(
      `UPDATE projection_thread_messages SET group_id = ?, group_start = ?, group_first = ?, turn_rank = ?
       WHERE thread_id = ? AND message_id = ?`,
      groupId,
      groupStart,
      groupFirst,
      turnRank,
      threadId,
      messageId,
    );
  }
};
