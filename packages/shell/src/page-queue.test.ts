import { expect, test, vi } from 'vitest';
import { type Joining, PageQueue } from './page-queue.ts';

type Words = readonly string[];
const joining = (key: string): Joining<Words> => ({
  key,
  join: (waiting, next) => (next.includes('apart') ? null : [...waiting, ...next]),
  length: (words) => words.join('').length,
  cut: () => ['cut'],
});

test.each<[string, string[], string[]]>([
  ['what is about one thing becomes one event', ['a:1', 'b:1', 'a:2', 'b:2'], ['1+2', '1+2']],
  ['nothing passes an event about the same thing', ['a:1', 'a!', 'a:2'], ['1', '!', '2']],
  ['events about other things may be passed', ['a:1', 'b!', 'a:2'], ['1+2', '!']],
  ['nothing passes an event without a subject', ['a:1', '!', 'a:2'], ['1', '!', '2']],
  ['two that must stay apart do, and the next joins the last', ['a:1', 'a:apart', 'a:2'], ['1', 'apart+2']],
])('%s', (_name, events, sent) => {
  const queue = new PageQueue();
  for (const event of events) {
    const [subject, word] = event.split(':');
    const name = subject?.replace('!', '') || undefined;
    if (word === undefined) queue.add('!', { subject: name });
    else queue.addJoining([word], { subject: name, joining: joining(`${subject}`) }, (words) => words.join('+'));
  }
  expect(queue.take(1000).texts).toEqual(sent);
  expect(queue.isEmpty).toBe(true);
});

test('what is on its way is not joined any more, and batches end before they are too long', () => {
  const queue = new PageQueue();
  const add = (word: string, key = 'a') =>
    queue.addJoining([word], { subject: key, joining: joining(key) }, (words) => words.join('+'));
  add('one');
  add('of b', 'b');
  expect(queue.take(5).texts).toEqual(['one']);
  add('two');
  add('more', 'b');
  expect(queue.take(5).texts).toEqual(['of b+more']);
  expect(queue.take(5).texts).toEqual(['two']);
});

test('past its limit the queue drops what can be read again, and nothing else', () => {
  const queue = new PageQueue(100);
  const received = vi.fn();
  queue.add('a question', { received });
  for (let number = 0; number < 50; number += 1) {
    queue.addJoining([`text ${number}`], { subject: 'a', joining: joining('a') }, (words) => words.join('+'));
  }
  const { texts, ...batch } = queue.take(10_000);
  expect(texts[0]).toBe('a question');
  expect(texts[1]).toMatch(/^cut/);
  expect(texts[1]?.length).toBeLessThan(120);
  expect(received).not.toHaveBeenCalled();
  batch.received();
  expect(received).toHaveBeenCalledOnce();
});
