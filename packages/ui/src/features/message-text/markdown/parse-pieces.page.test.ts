import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { type ParsedMessage, readMessage } from './parse.ts';

/** Beginnings, ends and middles of everything that a text can hold, and of what only looks like it. */
const pieces = [
  ...['\n', '\n\n', '\n\n\n', ' ', '  ', '    ', '\t', '\r\n', '\\', '\\\n'],
  ...['word', 'two words', '日本語', 'a_b_c', '2*3*4', '1', '12', '1.', '1. ', '2) ', '- ', '-', '* ', '+', '- [x] ', '- [ ]'],
  ...['# ', '###', '===', '---', '***', '> ', '>', '|', '| a | b |\n|--|:-:|\n', '| c | d |\n', '\\|', ':--'],
  ...['```', '````', '~~~', '```ts\n', '`', '``', '*', '**', '_', '__', '~~', '***bold***'],
  ...['$', '$$', '$$\n', '$$x', '\\[', '\\]', '\\(', '\\)', '$5', '\\frac{1}{2}'],
  ...['[', ']', '](', ')', '[a](b', '[a](https://a.example)', '[a]', '[a]: https://a.example\n', '![p](https://c.example/p.png)'],
  ...['<', '>', '<br>', '<div>', '</div>', '<!--', '-->', '<script>', '&amp;', '&', 'https://b.example/x', '@[Ann](agent:1)', '@['],
];
const documents = fc.array(fc.constantFrom(...pieces), { minLength: 1, maxLength: 40 });

const streamed = (chunks: readonly string[]): ParsedMessage => {
  let text = '';
  let parsed = readMessage('', true);
  for (const chunk of chunks) {
    text += chunk;
    parsed = readMessage(text, true, parsed);
  }
  return readMessage(text, false, parsed);
};

test('whatever comes in pieces reads in the end like what came whole', async () => {
  await fc.assert(
    fc.property(documents, (chunks) => {
      expect(streamed(chunks).blocks).toEqual(readMessage(chunks.join(''), false).blocks);
    }),
    { numRuns: 40000 },
  );
});
