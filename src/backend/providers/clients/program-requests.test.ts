import { expect, test } from 'vitest';
import { ProgramRequests } from './program-requests.ts';

test('a question that the program repeats stays the same until it is answered', () => {
  const requests = new ProgramRequests();
  const ask = (turnId: string) =>
    requests.open({ id: 0, method: 'item/tool/requestUserInput', params: {} }, { threadId: 'thread', turnId }).id;
  const first = ask('one');
  expect(ask('one')).toBe(first);
  expect(ask('two')).not.toBe(first);
  expect([requests.take(first), requests.take(first)]).toEqual([0, undefined]);
  expect(ask('one')).not.toBe(first);
});
