import { Effect } from 'effect';
import { expect, test } from 'vitest';
import { temporaryDatabase } from './testing/temporary-database.ts';
import type { TevuDatabase } from './tevu-database.ts';

const pin = (database: TevuDatabase, id: string): void => {
  database.connection.run(`INSERT INTO message_pins (owner_id, message_id, pinned_at) VALUES ('agent', ?, '')`, id);
};
const pins = (database: TevuDatabase): unknown[] =>
  database.connection.rows('SELECT message_id FROM message_pins ORDER BY rowid').map((row) => row.message_id);

/** Writes a row and notes when its memory is published or taken back. */
const write = (database: TevuDatabase, log: string[], id: string, inner: () => void = () => {}): void =>
  database.transaction(() => {
    pin(database, id);
    database.afterRollback(() => log.push(`undo ${id}`));
    inner();
    database.afterCommit(() => log.push(`publish ${id} of ${pins(database).length}`));
  });

test('publishes after the outermost commit, inner calls first', () => {
  const database = temporaryDatabase();
  const log: string[] = [];
  write(database, log, 'outer', () => {
    write(database, log, 'one');
    database.dispatch('command', [], () => write(database, log, 'two'));
    expect(log).toEqual([]);
  });
  expect(log).toEqual(['publish one of 3', 'publish two of 3', 'publish outer of 3']);
});

test('undoes rows and memory, the newest first, when the outermost call fails', () => {
  const database = temporaryDatabase();
  const log: string[] = [];
  const failing = () =>
    write(database, log, 'outer', () => {
      write(database, log, 'one');
      write(database, log, 'two');
      throw new Error('full');
    });
  expect(failing).toThrow('full');
  expect(log).toEqual(['undo two', 'undo one', 'undo outer']);
  expect(pins(database)).toEqual([]);
});

test('undoes only the failed call when its caller goes on', () => {
  const database = temporaryDatabase();
  const log: string[] = [];
  write(database, log, 'outer', () => {
    write(database, log, 'kept');
    const failing = () =>
      write(database, log, 'failed', () => {
        write(database, log, 'inside the failed one');
        throw new Error('refused');
      });
    expect(failing).toThrow('refused');
  });
  expect(pins(database)).toEqual(['outer', 'kept']);
  expect(log).toEqual(['undo inside the failed one', 'undo failed', 'publish kept of 2', 'publish outer of 2']);
});

test('refuses a body that could pause between two statements', () => {
  const database = temporaryDatabase();
  const bodies = [
    // @ts-expect-error no promise
    () => database.transaction(async () => pin(database, 'promise')),
    // @ts-expect-error no effect
    () => database.transaction(() => Effect.sync(() => pin(database, 'effect'))),
    () =>
      // @ts-expect-error no generator
      database.transaction(function* () {
        yield pin(database, 'generator');
      }),
    // @ts-expect-error no promise in a projection either
    () => database.dispatch('command', [], async () => pin(database, 'projection')),
  ];
  for (const body of bodies) expect(body).toThrow('must be synchronous');
  expect(pins(database)).toEqual([]);
});

test('keeps the rows when publishing fails, runs every effect and reports all failures', () => {
  const database = temporaryDatabase();
  const log: string[] = [];
  const publishFailing = (...texts: string[]) =>
    database.transaction(() => {
      pin(database, texts.join());
      for (const text of texts) {
        database.afterCommit(() => {
          log.push(text);
          throw new Error(text);
        });
      }
    });
  expect(() => publishFailing('alone')).toThrow(new Error('alone'));
  expect(() => publishFailing('first', 'second')).toThrow(
    expect.objectContaining({ errors: [new Error('first'), new Error('second')] }),
  );
  expect(log).toEqual(['alone', 'first', 'second']);
  expect(pins(database)).toEqual(['alone', 'first,second']);
});

test('writes nothing alone after SQLite has ended the transaction itself', () => {
  const database = temporaryDatabase();
  const log: string[] = [];
  pin(database, 'there');
  const goingOn = (next: () => void) => () =>
    write(database, log, 'outer', () => {
      expect(() => database.connection.run(`INSERT OR ROLLBACK INTO message_pins VALUES ('agent', 'there', NULL, '')`)).toThrow(
        'UNIQUE',
      );
      next();
    });
  expect(goingOn(() => pin(database, 'alone'))).toThrow('already rolled this transaction back');
  expect(goingOn(() => write(database, log, 'joined'))).toThrow('already rolled this transaction back');
  expect(pins(database)).toEqual(['there']);
  expect(log).toEqual(['undo outer', 'undo outer']);
});

test('leaves transactions to their owner', () => {
  const { connection } = temporaryDatabase();
  for (const sql of ['BEGIN', ' commit', 'ROLLBACK TO joined', 'SAVEPOINT mine']) {
    expect(() => connection.run(sql)).toThrow('transaction()');
  }
});

test('tells how long requests take: a transaction is one, also when it fails', () => {
  const database = temporaryDatabase();
  const requests: number[] = [];
  database.connection.onRequest = (durationMs) => requests.push(durationMs);
  pin(database, 'alone');
  database.transaction(() => {
    pin(database, 'outer');
    database.transaction(() => pin(database, 'joined'));
  });
  expect(() =>
    database.transaction(() => {
      pin(database, 'undone');
      throw new Error('refused');
    }),
  ).toThrow('refused');
  expect(requests).toHaveLength(3);
  expect(requests.every((durationMs) => durationMs > 0)).toBe(true);
});
