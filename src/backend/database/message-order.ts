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

/** A turn's messages from before the given ones, as far as they decide about later ones. */
export interface EarlierTurn {
  /** The group that the turn's next message joins; null when an answer or thought of another turn lies between. */
  readonly group: Pick<OrderKey, 'groupStart' | 'groupFirst'> | null;
  /** When its first two requests came. */
  readonly requests: readonly string[];
}

const STEERED = 4;

/**
 * Keeps the messages of a turn together, as one group, unless an answer or thought of another turn lies between them in time.
 * Inside a group the ranks decide; what follows a person's second message to the same turn stands below that message.
 * Nothing depends on later messages, so the newest ones can be ordered alone, given the turns that reach into them.
 */
export const orderKeys = (
  messages: readonly OrderInput[],
  earlier: ReadonlyMap<string, EarlierTurn> = new Map(),
): Map<string, OrderKey> => {
  const inTime = messages.toSorted((one, other) => compareTexts(one.createdAt, other.createdAt) || one.ordinal - other.ordinal);
  const steerTimes = secondRequestTimes(inTime, earlier);
  const groups = new Map<string, { start: string; first: number; last: number }>();
  for (const [turnId, { group }] of earlier) {
    if (group !== null) groups.set(turnId, { start: group.groupStart, first: group.groupFirst, last: -1 });
  }
  const keys = new Map<string, OrderKey>();
  // The newest answer or thought, and the newest one of any other turn than that.
  let newest = { turnId: '', position: -1 };
  let newestOther = newest;
  for (const [position, { id, turnId, createdAt, ordinal, rank }] of inTime.entries()) {
    if (turnId === null || id.includes(FEED_TAIL_MARK)) {
      keys.set(id, { groupStart: createdAt, groupFirst: ordinal, groupId: `message:${id}`, turnRank: rank });
    } else {
      let group = groups.get(turnId);
      const interruption = newest.turnId === turnId ? newestOther : newest;
      if (group === undefined || interruption.position > group.last) {
        group = { start: createdAt, first: ordinal, last: position };
        groups.set(turnId, group);
      }
      group.last = position;
      const steered = createdAt >= (steerTimes.get(turnId) ?? '\uffff');
      keys.set(id, {
        groupStart: group.start,
        groupFirst: group.first,
        groupId: `turn:${turnId}:${group.first}`,
        turnRank: steered ? rank + STEERED : rank,
      });
    }
    if (turnId !== null && isSplitting(rank)) {
      if (newest.turnId !== turnId) newestOther = newest;
      newest = { turnId, position };
    }
  }
  return keys;
};

const isSplitting = (rank: number): boolean => rank === 1 || rank === 3;

export const compareTexts = (one: string, other: string): number => (one < other ? -1 : one > other ? 1 : 0);

const secondRequestTimes = (
  inTime: readonly OrderInput[],
  earlier: ReadonlyMap<string, EarlierTurn>,
): Map<string, string | undefined> => {
  const requests = new Map(Array.from(earlier, ([turnId, turn]) => [turnId, [...turn.requests]]));
  for (const { turnId, rank, createdAt } of inTime) {
    if (turnId === null || rank !== 0) continue;
    const times = requests.get(turnId);
    if (times === undefined) requests.set(turnId, [createdAt]);
    else times.push(createdAt);
  }
  return new Map(Array.from(requests, ([turnId, times]) => [turnId, times[1]]));
};

/** `OrderInput.rank` of a row of `projection_thread_messages`. */
export const TURN_RANK_SQL = `CASE
  WHEN author = 'user' OR message_json ->> '$.exchange.direction' = 'incoming' THEN 0
  WHEN author = 'assistant' AND item_type IN ('commentary', 'plan') THEN 1
  WHEN author = 'assistant' AND message_json ->> '$.exchange.direction' IS NOT 'outgoing' THEN 3
  ELSE 2 END`;

/**
 * Computes the stored order keys of the messages from a time on, and writes those that changed. A new message costs a few look-ups,
 * however long the thread is.
 */
export const refreshThreadOrder = (connection: Connection, threadId: string, from = ''): void => {
  const rows = connection.rows(
    `SELECT message_id, nullif(turn_id, '') AS turn_id, created_at, ordinal, ${TURN_RANK_SQL} AS rank,
       group_id, group_start, group_first, turn_rank
     FROM projection_thread_messages WHERE thread_id = ? AND created_at >= ?`,
    threadId,
    from,
  );
  const messages = rows.map((row) => ({
    id: requiredStringColumn(row, 'message_id'),
    turnId: optionalStringColumn(row, 'turn_id'),
    createdAt: requiredStringColumn(row, 'created_at'),
    ordinal: requiredNumberColumn(row, 'ordinal'),
    rank: requiredNumberColumn(row, 'rank'),
  }));
  const keys = orderKeys(messages, from === '' ? undefined : earlierTurns(connection, threadId, messages, from));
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

/** What the rows before a time decide about the turns that go on after it. */
const earlierTurns = (
  connection: Connection,
  threadId: string,
  messages: readonly OrderInput[],
  from: string,
): Map<string, EarlierTurn> => {
  const turns = new Map<string, EarlierTurn>();
  for (const turnId of new Set(messages.map((message) => message.turnId))) {
    if (turnId === null) continue;
    const last = connection.row(
      `SELECT created_at, ordinal, group_start, group_first FROM projection_thread_messages
       WHERE thread_id = ? AND turn_id = ? AND created_at < ? AND group_id <> 'message:' || message_id
       ORDER BY created_at DESC, ordinal DESC LIMIT 1`,
      threadId,
      turnId,
      from,
    );
    const group = last && {
      groupStart: requiredStringColumn(last, 'group_start'),
      groupFirst: requiredNumberColumn(last, 'group_first'),
    };
    const interruption =
      last &&
      connection.row(
        `SELECT 1 FROM projection_thread_messages
         WHERE thread_id = ? AND (created_at, ordinal) > (?, ?) AND created_at < ?
           AND turn_id <> '' AND turn_id <> ? AND turn_rank & 1 LIMIT 1`,
        threadId,
        requiredStringColumn(last, 'created_at'),
        requiredNumberColumn(last, 'ordinal'),
        from,
        turnId,
      );
    const requests = connection.rows(
      `SELECT created_at FROM projection_thread_messages
       WHERE thread_id = ? AND turn_id = ? AND created_at < ? AND turn_rank & 3 = 0
       ORDER BY created_at, ordinal LIMIT 2`,
      threadId,
      turnId,
      from,
    );
    turns.set(turnId, {
      group: interruption === null ? group : null,
      requests: requests.map((row) => requiredStringColumn(row, 'created_at')),
    });
  }
  return turns;
};
