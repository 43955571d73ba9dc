/*
 * Fills SQLite files with made-up conversations and times two things: bringing an old file up to
 * date, and writing one message when a million events are stored. Both scenarios go through
 * inFolder, which lends a new folder to a function and passes on the number it returns. The
 * upgrade writes an old file, closes it and opens the same path again under the clock. The write
 * test fills the event tables with bulk SQL first. Both send their messages through writeMessage.
 */
import { randomUUID } from 'node:crypto';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Connection } from '../src/backend/database/connection.ts';
import { DatabaseCore } from '../src/backend/database/database-core.ts';
import { databasePath, openConnection } from '../src/backend/database/open-database.ts';
import { migrateTevuDatabase } from '../src/backend/database/schema/migrate.ts';
import { MIGRATIONS } from '../src/backend/database/schema/registry.ts';
import type { Scenario } from './scenario.ts';

/**
 * The function must be synchronous: the folder is deleted once it returns, so a promise would lose
 * its files while still at work.
 */
const inFolder = async (measure: (folder: string) => number): Promise<number> => {
  const folder = await mkdtemp(join(tmpdir(), 'tevu-bench-'));
  try {
    return measure(folder);
  } finally {
    await rm(folder, { recursive: true });
  }
};

/**
 * Date.UTC carries surplus minutes into hours and days, so minute(61) is one minute past one on
 * the first day.
 */
const minute = (number: number): string => new Date(Date.UTC(2025, 0, 1, 0, number)).toISOString();
const TEXT = 'the agent read the file, changed two lines and ran the tests, which passed after the second try; '.repeat(10);

const addThread = (connection: Connection, threadId: string, agentId: string): void => {
  connection.run(
    `INSERT INTO projection_agents (agent_id, thread_id, model, updated_at, sort_order, agent_json, last_event_sequence)
     VALUES (?, ?, 'model', ?, 0, ?, 0)`,
    agentId,
    threadId,
    minute(0),
    JSON.stringify({ id: agentId, avatarSeed: agentId, workspacePath: `/home/person/Tevu/Bots/${agentId}` }),
  );
  connection.run(
    `INSERT INTO projection_threads (thread_id, agent_id, title, created_at, updated_at, last_event_sequence)
     VALUES (?, ?, 'Chat', ?, ?, 0)`,
    threadId,
    agentId,
    minute(0),
    minute(0),
  );
};

/** One message as a conversation stores it: event, message, activity, the thread's revision, receipt. */
const writeMessage = (database: DatabaseCore, threadId: string, number: number): void => {
  const id = randomUUID();
  // Five messages in a row make a turn: 5 to 9 share turn 1, with 5 from the user and 6 to 9 from
  // the assistant.
  const turnId = `${threadId}-turn-${Math.floor(number / 5)}`;
  const author = number % 5 === 0 ? 'user' : 'assistant';
  const createdAt = minute(number);
  const message = { id, turnId, author, text: TEXT, createdAt, status: 'completed' };
  const event = {
    aggregateType: 'thread',
    aggregateId: threadId,
    eventType: 'conversation.updated',
    payload: { changedMessages: [message], removedMessageIds: [], activeTurnId: turnId },
  };
  // The callback gets the sequence of the event, and the message, activity and thread rows all
  // store it. A new UUID in the command id keeps two writes from sharing one.
  database.dispatch(`conversation:conversation.updated:${randomUUID()}`, [event], (connection, [sequence = 0]) => {
    connection.run(
      `INSERT INTO projection_thread_messages
         (thread_id, message_id, turn_id, author, created_at, ordinal, message_json, last_event_sequence)
       VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
      threadId,
      id,
      turnId,
      author,
      createdAt,
      number,
      JSON.stringify(message),
      sequence,
    );
    connection.run(
      `INSERT INTO projection_thread_activities
         (activity_id, thread_id, activity_type, payload_json, created_at, last_event_sequence)
       VALUES (?, ?, 'conversation.updated', '{}', ?, ?)`,
      randomUUID(),
      threadId,
      createdAt,
      sequence,
    );
    connection.run(
      'UPDATE projection_threads SET last_event_sequence = ?, updated_at = ? WHERE thread_id = ?',
      sequence,
      createdAt,
      threadId,
    );
  });
};

/** A database as version 8 left it, to which this build can write. */
class OldDatabase extends DatabaseCore {
  /**
   * Runs after the base constructor, so userDataPath is set. If that constructor read the getter
   * below, it would throw, because the private field would not exist yet.
   */
  readonly #connection = openConnection(databasePath(this.userDataPath));

  override get connection(): Connection {
    return this.#connection;
  }
}

/** The agents still have the ids that a later version renames. */
const createVersion8Database = (userDataPath: string, chats: number, messagesPerChat: number): void => {
  const database = new OldDatabase({ userDataPath });
  // Applies the first entry of the registry alone, which leaves the later ones for the timed
  // upgrade.
  migrateTevuDatabase(database.connection, { migrations: MIGRATIONS.slice(0, 1) });
  for (let chat = 0; chat < chats; chat += 1) {
    const agentId = `bot-${randomUUID()}`;
    const threadId = randomUUID();
    database.transaction((connection) => {
      addThread(connection, threadId, agentId);
      for (let number = 0; number < messagesPerChat; number += 1) writeMessage(database, threadId, number);
    });
  }
  database.connection.close();
};

const upgradeSeconds = (userDataPath: string): number => {
  createVersion8Database(userDataPath, 20, 10_000);
  const database = new DatabaseCore({ userDataPath });
  const start = performance.now();
  // Reading this property is the work being timed, so nothing may touch it before the clock
  // starts.
  const { connection } = database;
  const time = performance.now() - start;
  // writeMessage sets no group_id, so a row counts if it survived and the upgrade gave it a group.
  // The 200,000 expected below are the 20 chats times 10,000 messages from above.
  const kept = connection.row('SELECT count(*) AS count FROM projection_thread_messages WHERE group_id IS NOT NULL');
  database.close();
  if (kept?.count !== 200_000) throw new Error('Messages were lost.');
  return time / 1000;
};

const addEvents = (connection: Connection, count: number): void => {
  // A negative size is in KiB: about 1 GB for the bulk insert, and about 2 MB again at the end, so
  // that the measured writes do not profit from the large cache.
  connection.execute('PRAGMA cache_size = -1000000');
  connection.transaction(() => {
    connection.run(
      `WITH RECURSIVE number (value) AS (SELECT 1 UNION ALL SELECT value + 1 FROM number WHERE value < ?)
       INSERT INTO orchestration_events
         (event_id, command_id, aggregate_type, aggregate_id, event_type, occurred_at, payload_json)
       SELECT hex(randomblob(16)), 'conversation:conversation.updated:' || hex(randomblob(16)), 'thread',
         'thread-' || value % 500, 'conversation.updated', '', json_object('text', substr(?, 1, 400))
       FROM number`,
      count,
      TEXT,
    );
    // Without a column list, the five values must match the table's columns in number and order.
    // It reads the stored events, so it must follow their insert.
    connection.run(
      `INSERT INTO orchestration_command_receipts
       SELECT command_id, occurred_at, sequence, sequence, '{"revision":1}' FROM orchestration_events`,
    );
  });
  connection.execute('PRAGMA cache_size = -2000');
};

/** The time that 99 of 100 message writes stay under. */
const slowWriteMilliseconds = (userDataPath: string): number => {
  const database = new DatabaseCore({ userDataPath });
  addEvents(database.connection, 1_000_000);
  addThread(database.connection, 'thread', 'agent');
  const times = Array.from({ length: 5000 }, (_, number) => {
    const start = performance.now();
    writeMessage(database, 'thread', number);
    return performance.now() - start;
  });
  database.close();
  // Of 5000 sorted times this takes index 4950, so 49 may be slower. With no times the result is
  // infinite and misses the limit.
  return times.sort((one, other) => one - other)[Math.floor(times.length * 0.99)] ?? Number.POSITIVE_INFINITY;
};

export const scenarios: readonly Scenario[] = [
  {
    name: 'a database of version 8 with 200,000 messages is upgraded',
    limit: 60,
    unit: 's',
    run: () => inFolder(upgradeSeconds),
  },
  {
    name: 'with a million events stored, 99 of 100 message writes are done',
    limit: 5,
    unit: 'ms',
    run: () => inFolder(slowWriteMilliseconds),
  },
];
