import { expect, test } from 'vitest';
import type { DatabaseCore, OrchestrationEventInput } from './database-core.ts';
import { deleteAggregateHistory, deleteReceiptsOf } from './event-history.ts';
import { temporaryDatabase } from './testing/temporary-database.ts';

const changed = (aggregateId: string): OrchestrationEventInput => ({
  aggregateType: 'note',
  aggregateId,
  eventType: 'note.changed',
  payload: { aggregateId },
});
const events = (database: DatabaseCore): unknown[] =>
  database.connection.rows('SELECT sequence, aggregate_id FROM orchestration_events').map((row) => Object.values(row));

test('runs a command once and answers its first result again', () => {
  const database = temporaryDatabase();
  let runs = 0;
  const send = () =>
    database.dispatch('send:1', [changed('a'), changed('b')], (_, sequences) => {
      runs += 1;
      return { runs, sequences, left: undefined };
    });
  expect(send()).toEqual({ runs: 1, sequences: [1, 2], left: undefined });
  expect(send()).toStrictEqual({ runs: 1, sequences: [1, 2] });
  expect(database.transaction(send)).toStrictEqual({ runs: 1, sequences: [1, 2] });
  expect(database.commandResult('send:1')).toStrictEqual({ runs: 1, sequences: [1, 2] });
  expect(database.commandResult('send:2')).toBeUndefined();
  expect(events(database)).toEqual([
    [1, 'a'],
    [2, 'b'],
  ]);
});

test('leaves nothing of a command whose projection fails', () => {
  const database = temporaryDatabase();
  const send = () =>
    database.dispatch('send:1', [changed('a')], () => {
      throw new Error('no such thread');
    });
  expect(send).toThrow('no such thread');
  expect(events(database)).toEqual([]);
  expect(database.commandResult('send:1')).toBeUndefined();
});

test('lets a command run again that has no event', () => {
  const database = temporaryDatabase();
  const counts = { none: 0, erased: 0, deleted: 0 };
  for (let run = 0; run < 2; run += 1) {
    database.dispatch('none', [], () => {
      counts.none += 1;
    });
    database.dispatch('erased', [changed('a')], (connection) => {
      counts.erased += 1;
      deleteAggregateHistory(connection, 'note', ['a']);
    });
    database.dispatch('deleted', [changed('b')], () => {
      counts.deleted += 1;
    });
    database.deleteEventsAndReceipt('deleted');
  }
  expect(counts).toEqual({ none: 2, erased: 2, deleted: 2 });
  expect(events(database)).toEqual([]);
});

test('forgets only the commands that have no event left', () => {
  const database = temporaryDatabase();
  database.dispatch('kept', [changed('a')], () => {});
  database.dispatch('forgotten', [changed('b')], () => {});
  database.connection.run(`DELETE FROM orchestration_events WHERE command_id = 'forgotten'`);
  deleteReceiptsOf(database.connection, ['kept', 'forgotten']);
  expect(database.commandResult('kept')).toBeNull();
  expect(database.commandResult('forgotten')).toBeUndefined();
});

test('never gives a sequence twice', () => {
  const database = temporaryDatabase();
  const append = () => database.dispatch(`note:${Math.random()}`, [changed('a')], (_, [sequence]) => sequence);
  const first = append();
  deleteAggregateHistory(database.connection, 'note', ['a']);
  database.close();
  expect(append()).toBe(Number(first) + 1);
});
