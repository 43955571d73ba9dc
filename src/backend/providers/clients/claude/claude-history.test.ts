import { appendFile, mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { HistoryFragment } from '../contract.ts';
import { ClaudeHistory } from './claude-history.ts';

let root: string;
let transcript: string;
let history: ClaudeHistory;
beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), 'tevu-claude-history-'));
  transcript = join(root, 'projects', 'elsewhere', 'session.jsonl');
  await mkdir(dirname(transcript), { recursive: true });
  history = new ClaudeHistory({
    environment: () => ({ CLAUDE_CONFIG_DIR: root }),
    folder: () => join(root, 'indexes'),
    isContext: (text) => text.startsWith('<context>'),
  });
});
afterEach(() => rm(root, { recursive: true, force: true }));

let last: string | null = null;
/** Follows on the record before it, unless it names another parent. */
const record = (uuid: string, type: string, content: unknown, more: object = {}) => {
  const line = { uuid, type, parentUuid: last, timestamp: '2026-12-01T10:00:00.000Z', message: { role: type, content }, ...more };
  last = uuid;
  return `${JSON.stringify(line)}\n`;
};
const text = (words: string) => ({ type: 'text', text: words });

const read = async (items: 'full' | 'none' = 'full', wanted = Number.POSITIVE_INFINITY) => {
  const fragments: HistoryFragment[] = [];
  const consume = async (fragment: HistoryFragment) => fragments.push(fragment) < wanted;
  await history.read({ threadId: 'session', items }, consume, new AbortController().signal);
  return fragments;
};
const words = (fragment: HistoryFragment | undefined) => fragment?.items.map(({ phase, text: said }) => [phase, said]);

test('tells turns with their steps, the newest first, and goes on where the last read ended', async () => {
  last = null;
  await writeFile(
    transcript,
    [
      record('one', 'user', [text('<context>Memories'), text('Look around')]),
      record('a1', 'assistant', [{ type: 'thinking', thinking: 'Hm.' }]),
      record('a2', 'assistant', [text('I look.')]),
      record('a3', 'assistant', [{ type: 'tool_use', id: 'call', name: 'Bash', input: { command: 'ls' } }]),
      record('r1', 'user', [{ type: 'tool_result', tool_use_id: 'call', content: 'a file' }]),
      record('a4', 'assistant', [text('There is a file.')]),
      'no record\r\n',
      record('stop', 'user', [text('[Request interrupted by user]')]),
      record('two', 'user', 'And now?').trimEnd(),
    ].join(''),
  );
  const [first, ...none] = await read();
  expect(none).toEqual([]);
  expect(first).toMatchObject({ turnId: 'one', startedAt: 1_796_119_200, status: 'completed', complete: true });
  expect(first?.items[0]).toMatchObject({ type: 'userMessage', clientId: 'one', content: [{ text: 'Look around' }] });
  expect(first?.items.find(({ type }) => type === 'toolCall')).toMatchObject({ command: 'ls', stepOutput: 'a file' });
  expect(words(first)).toEqual([
    [undefined, undefined],
    ['commentary', 'Hm.'],
    ['commentary', 'I look.'],
    [undefined, undefined],
    ['final_answer', 'There is a file.'],
  ]);

  await appendFile(transcript, `\n${record('a5', 'assistant', [text('Nothing.')])}`);
  const turns = await read('none');
  expect(turns.map(({ items, turnId }) => [turnId, items.length])).toEqual([
    ['two', 0],
    ['one', 0],
  ]);
  expect(words((await read('full', 1))[0])).toEqual([
    [undefined, undefined],
    ['final_answer', 'Nothing.'],
  ]);
});

test('shows the branch of the newest message, also behind a compaction, and reads a replaced file anew', async () => {
  last = null;
  const opening = record('one', 'user', 'First') + record('a1', 'assistant', [text('Yes.')]);
  await writeFile(transcript, opening + record('gone', 'user', 'Taken back'));
  expect((await read('none')).map(({ turnId }) => turnId)).toEqual(['gone', 'one']);

  last = 'a1';
  const branch = record('kept', 'user', 'Again') + record('aside', 'user', 'A helper', { isSidechain: true });
  last = null;
  const compaction =
    record('boundary', 'system', '', { subtype: 'compact_boundary' }) +
    record('summary', 'user', 'All so far', { isCompactSummary: true }) +
    record('after', 'user', 'Go on');
  await appendFile(transcript, branch + compaction);
  expect((await read('none')).map(({ turnId }) => turnId)).toEqual(['after', 'kept', 'one']);

  last = null;
  await writeFile(transcript, record('new', 'user', 'Anew').padEnd(4000, ' ') + opening);
  expect((await read('none')).map(({ turnId }) => turnId)).toEqual(['one']);
});

test('two reads at once see the same turns', async () => {
  last = null;
  await writeFile(transcript, Array.from({ length: 50 }, (_, index) => record(`t${index}`, 'user', `Turn ${index}`)).join(''));
  const [one, other] = await Promise.all([read(), read()]);
  expect(one).toHaveLength(50);
  expect(other).toEqual(one);
});
