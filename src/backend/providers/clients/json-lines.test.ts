import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { describe, expect, it } from 'vitest';
import { JsonLineDecoder, LineTooLongError, limitLineLength } from './json-lines.ts';

const note = (text: string) => ({ method: 'note', params: text });
const line = (text: string) => Buffer.from(`${JSON.stringify(note(text))}\r\n`);

describe('the messages of a program', () => {
  it('are whole wherever its output was cut', () => {
    const bytes = Buffer.concat([line('ä€😀'), Buffer.from(' \r\n\n'), line('two'), Buffer.from('{"id":1,"result":null}')]);
    for (let cut = 0; cut <= bytes.length; cut++) {
      const decoder = new JsonLineDecoder();
      const messages = [...decoder.push(bytes.subarray(0, cut)), ...decoder.push(bytes.subarray(cut)), ...decoder.end()];
      expect(messages).toEqual([note('ä€😀'), note('two'), { id: 1, result: null }]);
    }
  });

  it.each([
    ['no JSON\n', /^Invalid JSONL from Codex App Server: /],
    ['[1]\n', /^Invalid JSON-RPC message from Codex App Server\.$/],
    ['{"id":1}\n', /^Invalid JSON-RPC message/],
    ['{"id":1,"error":null}\n', /^Invalid JSON-RPC message/],
    ['{"method":"a","id":null}\n', /^Invalid JSON-RPC message/],
  ])('are refused: %j', (text, message) => expect(() => new JsonLineDecoder().push(text)).toThrow(message));

  it('end with a line over the limit, before it is complete', () => {
    const text = JSON.stringify(note('a'));
    const decoder = new JsonLineDecoder(text.length);
    expect(decoder.push(`${text}\n`)).toHaveLength(1);
    decoder.push(text);
    expect(() => decoder.push(' ')).toThrow(LineTooLongError);
    expect(() => decoder.push('\n')).toThrow(LineTooLongError);
  });
});

it.each([
  [['1234\n12', '34\n', '1234'], true],
  [['12\n123', '45\n'], false],
  [['1234', '5'], false],
])('a stream with the chunks %j passes a limit of 4: %s', async (chunks, passes) => {
  const passed: string[] = [];
  const run = pipeline(
    Readable.from(chunks.map((chunk) => Buffer.from(chunk))),
    limitLineLength(() => new Error('over'), 4),
    async (source) => {
      for await (const chunk of source) passed.push(String(chunk));
    },
  );
  if (passes) await run;
  else await expect(run).rejects.toThrow('over');
  if (passes) expect(passed).toEqual(chunks);
});
