import { expect, test } from 'vitest';
import { ShutDown } from './shut-down.ts';
import { Teardown } from './teardown.ts';

test('everything ends once, in its order, whatever fails', async () => {
  const ended: string[] = [];
  const teardown = new Teardown();
  teardown.push('database', 'the database', () => ended.push('database'));
  teardown.push('host', 'the host', () => ended.push('host'));
  teardown.push('programs', 'a broken program', () => Promise.reject(new Error('It does not end.')));
  teardown.push('agents', 'the older agents', () => ended.push('older'));
  teardown.push('agents', 'the newer agents', () => ended.push('newer'));
  await Promise.all([teardown.runAll(), teardown.runAll()]);
  expect(ended).toEqual(['host', 'newer', 'older', 'database']);
});

test('who quits while the application ends waits for the same end, and a failure decides the status', async () => {
  const { promise: slow, resolve: finish } = Promise.withResolvers<void>();
  const statuses: number[] = [];
  let runs = 0;
  const shutDown = new ShutDown({
    steps: [
      () => {
        runs += 1;
        return slow;
      },
    ],
    exit: (status) => statuses.push(status),
  });
  const quits = [shutDown.quit(), shutDown.quit(1), shutDown.quit()];
  expect([shutDown.hasBegun, statuses]).toEqual([true, []]);
  finish();
  await Promise.all(quits);
  shutDown.disarm();
  expect([runs, statuses]).toEqual([1, [1, 1, 1]]);
});
