import { once } from 'node:events';
import { createReadStream } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PassThrough } from 'node:stream';
import { Effect, Fiber } from 'effect';
import { describe, expect, it } from 'vitest';
import { registerSecretValue } from '../logger.ts';
import { endProcessTree, followLines, spawnChild } from './child-process.ts';
import { runProgram } from './run-program.ts';

const shell = (script: string) => ({ command: '/bin/sh', args: ['-c', script] });
describe.skipIf(process.platform === 'win32')('a process tree', () => {
  it.each([
    ['stays in the group and ignores the request', `sh -c 'trap "" TERM; echo $$; while :; do sleep 1; done'`],
    ['left the group', `exec setsid sh -c 'trap "" TERM; echo $$; while :; do sleep 1; done'`],
  ])('ends with the part that %s', async (_name, script) => {
    const child = spawnChild(shell(`trap 'exit 0' TERM; (${script}) & wait`));
    await once(child.stdout, 'data');
    // The pipe closes with the last process that holds it.
    const closed = once(child.stdout, 'close');
    await Effect.runPromise(endProcessTree(child, 300));
    await closed;
    expect(child.exitCode).toBe(0);
  });
});

describe.skipIf(process.platform === 'win32')('a program that runs to its end', () => {
  const run = (script: string, more = {}) =>
    runProgram({ label: 'The program', target: shell(script), timeoutMs: 20_000, maximumBytes: 1000, ...more });

  it('answers its output, also when something that it left running holds the pipe', async () => {
    const output = await Effect.runPromise(run('sleep 30 & echo $!'));
    process.kill(Number(output));
  });
  it.each([
    ['exit 3', {}, 'The program exited with code 3.'],
    ['kill -TERM $$', {}, 'The program exited with SIGTERM.'],
    ['yes', {}, 'The program printed too much output.'],
    ['sleep 30', { timeoutMs: 50 }, 'The program did not finish in 0.05 seconds.'],
    ['', { target: { command: '/no/such/program', args: [] } }, 'The program did not start.'],
  ])('%s %j fails: %s', async (script, more, message) => {
    await expect(Effect.runPromise(run(script, more))).rejects.toThrow(message);
  });
  it('ends with its caller, but may tidy up', async () => {
    const folder = await mkdtemp(join(tmpdir(), 'tevu-run-'));
    const pipe = join(folder, 'pipe');
    await Effect.runPromise(run(`mkfifo '${pipe}'`));
    const caller = Effect.runFork(run(`exec > '${pipe}'; trap 'echo tidy; exit' HUP; sleep 30 & echo started; wait`));
    const output = createReadStream(pipe, 'utf8');
    let heard = '';
    output.on('data', (text) => {
      heard += text;
    });
    await once(output, 'data');
    const closed = once(output, 'close');
    await Effect.runPromise(Fiber.interrupt(caller));
    await closed;
    expect(heard).toBe('started\ntidy\n');
    await rm(folder, { recursive: true });
  });
});

it('tells the lines of a program without secrets', async () => {
  registerSecretValue('hunter2-and-more');
  const output = new PassThrough();
  const lines: string[] = [];
  followLines(output, (line) => lines.push(line));
  output.write('\u001b[31mfirst\u001b[0m\r\n\n  \nkey hunter2-');
  output.write(Buffer.concat([Buffer.from('and-more ä').subarray(0, -1)]));
  output.write(Buffer.from('ä').subarray(1));
  output.write(`\n${'word '.repeat(13_105)}hunter2-and-more`);
  output.write(' the rest\nafter\nlast');
  output.end();
  await once(output, 'end');
  expect(lines).toEqual([
    'first',
    expect.stringMatching(/^key \[[^\]]+\] ä$/),
    expect.stringMatching(/word …$/),
    'after',
    'last',
  ]);
  expect(lines.join()).not.toContain('hunter2');
});
