import { expect, onTestFinished, test } from 'vitest';
import { addThread } from '../../conversations/testing/temporary-conversations.ts';
import { registerSecretValue } from '../../core/logger.ts';
import { temporaryDatabase } from '../../database/testing/temporary-database.ts';
import type { ThreadItem } from '../../providers/clients/contract.ts';
import { StepDetails } from './step-details.ts';
import { evictSteps, stepTextBytes } from './step-rows.ts';
import { ThreadFiles } from './touched-paths.ts';

const KEY = 'Kq7-vault/9f2c+blue=harbour-71xZ';
registerSecretValue(KEY);
const HALVES = [KEY.slice(0, 16), KEY.slice(16)] as const;
const place = { threadId: 'chat', turnId: 'turn' };

const openDetails = () => {
  const database = temporaryDatabase();
  addThread(database, 'chat', 'ann');
  const files = new ThreadFiles();
  const details = new StepDetails({ database, files });
  onTestFinished(() => details.dispose());
  const run = async (item: Partial<ThreadItem>) => {
    const whole: ThreadItem = { id: 'step', type: 'commandExecution', command: 'deploy', exitCode: 0, ...item };
    details.observe(place, { ...whole, aggregatedOutput: null, result: undefined }, false);
    details.observe(place, whole, true);
    return details.read('ann', 'chat', 'turn', whole.id);
  };
  return { database, details, files, run };
};

const filler = (length: number) => 'All is well in the engine room.\n'.repeat(Math.ceil(length / 32)).slice(0, length);
const MEGABYTE = 1_048_576;

test.each<[string, Partial<ThreadItem>]>([
  ['whole', { aggregatedOutput: `key: ${KEY}\n` }],
  ['coloured in the middle', { aggregatedOutput: `${HALVES[0]}\x1b[1;31m${HALVES[1]}\x1b[0m` }],
  ['in the command', { command: `curl -H "X: ${KEY}" example.org`, aggregatedOutput: 'ok' }],
  [
    'in two parts of an answer',
    { type: 'mcpToolCall', server: 'files', tool: 'cat', result: { content: HALVES.map((text) => ({ type: 'text', text })) } },
  ],
  // An encoded file before or behind the key is left out, which moves the key to where a cut is.
  ...[32_768, 98_304, 4 * MEGABYTE - 98_304, 4 * MEGABYTE - 32_768].map((position): [string, Partial<ThreadItem>] => [
    `across a cut at ${position}`,
    { aggregatedOutput: `${'A'.repeat(position - 17)} ${KEY} ${'A'.repeat(4 * MEGABYTE - position - 17)}` },
  ]),
])('keeps no half of a saved key that stands %s', async (_where, item) => {
  const { database, run } = openDetails();
  expect(await run(item)).toMatchObject({ exitCode: 0, output: { shownBytes: expect.any(Number) } });
  const stored = JSON.stringify(database.connection.rows('SELECT * FROM projection_turn_step_io'));
  for (const half of HALVES) expect(stored).not.toContain(half.slice(2, 14));
});

test('shows both ends of a long output, counts its lines and finds the files of a chat', async () => {
  const { details, files, run } = openDetails();
  const output = `first line\n${filler(4 * MEGABYTE)}\nlast line`;
  expect(await run({ aggregatedOutput: output })).toMatchObject({
    state: 'partial',
    toolName: 'commandExecution',
    input: { text: 'deploy' },
    output: { text: expect.stringMatching(/^first line\n.+bytes omitted …\]\n.+\nlast line$/s), totalBytes: output.length },
  });
  expect(details.summary('turn', 'step')).toEqual({ exitCode: 0, outputLines: output.split('\n').length });
  await run({ id: 'edit', type: 'fileChange', changes: [{ path: '/work/a.md' }, { path: 'b.md' }] });
  expect(files.paths('chat')).toEqual(['/work/a.md']);
});

test('says why a step has no details', async () => {
  const { database, details, run } = openDetails();
  expect(await run({ id: 'binary', command: '', aggregatedOutput: '\0\x01\x02 PNG' })).toMatchObject({
    state: 'meta',
    reason: 'not-text',
  });
  details.observe(place, { id: 'open', type: 'webSearch', query: 'tides' }, false);
  const read = (itemId: string, agentId = 'ann') => details.read(agentId, 'chat', 'turn', itemId);
  expect(await read('open')).toEqual({ state: 'running' });
  details.turnEnded('turn');
  expect(await read('open')).toEqual({ state: 'not-saved', reason: 'interrupted' });
  expect(await read('never')).toEqual({ state: 'not-saved', reason: 'legacy' });
  expect(await read('binary', 'ben')).toEqual({ state: 'not-saved', reason: 'deleted' });

  await run({ id: 'old', aggregatedOutput: 'old' });
  database.connection.run(`UPDATE projection_turn_step_io SET created_at = '2020-01-01T00:00:00.000Z' WHERE item_id = 'old'`);
  expect(details.sweep()).toEqual({ orphans: 0, expired: 1, evicted: 0 });
  expect(await read('old')).toEqual({ state: 'not-saved', reason: 'expired' });
});

test('the oldest turns give way, whole, until the rest fits', async () => {
  const { database, details } = openDetails();
  for (const turnId of ['1', '2', '3']) {
    for (const id of ['a', 'b']) {
      details.observe(
        { threadId: 'chat', turnId },
        { id, type: 'commandExecution', command: 'ls', aggregatedOutput: 'files' },
        true,
      );
    }
    await details.read('ann', 'chat', turnId, 'a');
  }
  const { connection } = database;
  expect(stepTextBytes(connection, 'chat')).toBe(42);
  expect(evictSteps(connection, 42, 'chat')).toBe(0);
  expect(evictSteps(connection, 27, 'chat')).toBe(2);
  expect(await details.read('ann', 'chat', '2', 'b')).toEqual({ state: 'not-saved', reason: 'evicted' });
  expect(await details.read('ann', 'chat', '3', 'b')).toMatchObject({ state: 'ready', output: { text: 'files' } });
});
