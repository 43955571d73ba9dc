import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as sleep } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { seededRandom } from '../core/testing/seeded-random.ts';
import { DatabaseCore } from './database-core.ts';
import { temporaryDatabase } from './testing/temporary-database.ts';

/** More of them, by hand, for a longer search. */
const KILLS = Number(process.env.TEVU_KILLS ?? 5);

/** The highest number that the writer reported before it was killed. */
const lastReported = async (userDataPath: string, first: number, killAfterMs: number): Promise<number> => {
  const script = join(import.meta.dirname, 'testing/killed-writer.ts');
  const writer = spawn(process.execPath, [script, userDataPath, `${first}`], { stdio: ['ignore', 'pipe', 'inherit'] });
  const ended = once(writer, 'exit');
  let last = first - 1;
  for await (const line of createInterface(writer.stdout)) {
    if (last < first) sleep(killAfterMs).then(() => writer.kill('SIGKILL'));
    last = Number(line);
  }
  await ended;
  return last;
};

const count = (database: DatabaseCore, sql: string): unknown => Object.values(database.connection.row(sql) ?? {})[0];

test(
  `after each of ${KILLS} kills everything reported is there exactly once, and nothing by halves`,
  async () => {
    const { userDataPath } = temporaryDatabase();
    const random = seededRandom();
    let next = 0;
    for (let kill = 0; kill < KILLS; kill += 1) {
      const last = await lastReported(userDataPath, next, random() * 400);
      const database = new DatabaseCore({ userDataPath });
      expect(count(database, 'PRAGMA integrity_check')).toBe('ok');
      const messages = Number(count(database, 'SELECT count(*) FROM projection_mailbox_messages'));
      // The kill can come between a commit and its report.
      expect([last + 1, last + 2]).toContain(messages);
      expect(count(database, 'SELECT max(CAST(message_id AS INTEGER)) FROM projection_mailbox_messages')).toBe(messages - 1);
      for (const [table, type] of [
        ['projection_mailbox_messages', 'thread'],
        ['projection_deliveries', 'mailbox'],
      ]) {
        const whole = `SELECT count(*) FROM ${table}
          CROSS JOIN orchestration_events AS event ON event.sequence = last_event_sequence AND aggregate_type = '${type}'
          CROSS JOIN orchestration_command_receipts AS receipt ON receipt.command_id = event.command_id`;
        expect(count(database, whole)).toBe(messages);
        expect(count(database, `SELECT count(*) FROM ${table}`)).toBe(messages);
      }
      expect(count(database, 'SELECT count(*) FROM orchestration_events')).toBe(messages * 2);
      expect(count(database, 'SELECT count(*) FROM orchestration_command_receipts')).toBe(messages * 2);
      database.close();
      next = messages;
    }
    expect(next).toBeGreaterThan(KILLS);
  },
  60_000 + KILLS * 10_000,
);
