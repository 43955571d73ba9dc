/**
 * Programs that the application starts. Each leads a process group of its own, so that it can be ended with everything
 * that it started, and nothing that it writes is stored, logged or shown before `followLines` took the secrets out.
 */
import { type ChildProcessWithoutNullStreams, execFile, spawn } from 'node:child_process';
import type { Readable } from 'node:stream';
import { StringDecoder } from 'node:string_decoder';
import { setTimeout as delay } from 'node:timers/promises';
import { stripVTControlCharacters } from 'node:util';
import { Effect } from 'effect';
import { redactText } from '../logger.ts';
import { readProcessTable, withDescendants } from './process-table.ts';

const isWindows = process.platform === 'win32';

/** For whoever calls `spawn` itself. */
export const PROCESS_GROUP = { detached: !isWindows, windowsHide: true } as const;

/** How a program starts: see `cliSpawnTarget`. */
export interface LaunchTarget {
  readonly command: string;
  readonly args: readonly string[];
  readonly windowsVerbatimArguments?: boolean;
}
export interface ChildOptions {
  readonly env?: NodeJS.ProcessEnv;
  readonly cwd?: string;
}

export const spawnChild = (
  { command, args, windowsVerbatimArguments = false }: LaunchTarget,
  options: ChildOptions = {},
): ChildProcessWithoutNullStreams => {
  const child = spawn(command, args, { ...options, ...PROCESS_GROUP, windowsVerbatimArguments, stdio: 'pipe' });
  // A failed start and a write to a program that ended are told by other events too; unheard, these would end the application.
  child.on('error', () => {});
  child.stdin.on('error', () => {});
  return child;
};

type Child = Pick<ChildProcessWithoutNullStreams, 'pid' | 'exitCode' | 'signalCode' | 'once' | 'off'>;

const send = (id: number, signal: NodeJS.Signals): void => {
  try {
    process.kill(id, signal);
  } catch {
    // It has ended already.
  }
};
const endWindowsTree = (pid: number): Promise<void> =>
  new Promise((resolve) => {
    execFile('taskkill', ['/PID', String(pid), '/T', '/F'], { windowsHide: true }, () => resolve());
  });

const hasEnded = (child: Child): boolean => child.exitCode !== null || child.signalCode !== null;
const exitWithin = (child: Child, milliseconds: number): Promise<void> =>
  new Promise((resolve) => {
    if (hasEnded(child)) return resolve();
    const done = () => {
      clearTimeout(timer);
      child.off('exit', done);
      resolve();
    };
    const timer = setTimeout(done, milliseconds);
    child.once('exit', done);
  });

/** `hasExited` waits for the end of the first process, no longer than the grace. */
const endTree = async (pid: number, hasExited: () => Promise<void>): Promise<void> => {
  if (isWindows) {
    await endWindowsTree(pid);
    return hasExited();
  }
  const signalAll = (ids: Iterable<number>, signal: NodeJS.Signals) => {
    for (const id of [-pid, ...ids]) send(id, signal);
  };
  const asked = withDescendants(await readProcessTable(), [pid]);
  signalAll(asked.keys(), 'SIGTERM');
  await hasExited();
  const table = await readProcessTable();
  const left = [...asked].filter(([id, { started }]) => table.get(id)?.started === started).map(([id]) => id);
  signalAll(withDescendants(table, left).keys(), 'SIGKILL');
  await hasExited();
};

const isGroupLeft = (pid: number): boolean => {
  try {
    return process.kill(-pid, 0);
  } catch {
    return false;
  }
};

const groupEndsWithin = async (pid: number, milliseconds: number): Promise<void> => {
  const deadline = performance.now() + milliseconds;
  while (isGroupLeft(pid) && performance.now() < deadline) await delay(10);
};

const HANG_UP_GRACE_MS = 1000;
/**
 * Ends a program's group as a terminal does that is closed: scripts take away their locks then, and an interactive shell
 * heeds nothing milder. What stays is killed.
 */
export const hangUp = async ({ pid }: Pick<Child, 'pid'>): Promise<void> => {
  if (pid === undefined) return;
  if (isWindows) return endWindowsTree(pid);
  send(-pid, 'SIGHUP');
  await groupEndsWithin(pid, HANG_UP_GRACE_MS);
  send(-pid, 'SIGKILL');
};

const GRACE_MS = 2000;
/**
 * Ends a program and everything that it started: first it is asked, after the grace it is killed. Run it also when the
 * program ended by itself, because what it started may go on.
 */
export const endProcessTree = (child: Child, graceMs: number = GRACE_MS): Effect.Effect<void> =>
  Effect.uninterruptible(
    Effect.promise(async () => {
      if (child.pid !== undefined) await endTree(child.pid, () => exitWithin(child, graceMs));
    }),
  );

/** The same for the leader of a process group that this process did not start. */
export const endForeignTree = (pid: number, graceMs: number = GRACE_MS): Promise<void> =>
  endTree(pid, () => groupEndsWithin(pid, graceMs));

const LONGEST_LINE = 65_536;
/** A line that is cut ends with a whole word: half a secret would no longer be known as one. */
const cleanLine = (line: string, isCut: boolean): string =>
  redactText(stripVTControlCharacters(isCut ? `${line.replace(/\S+$/, '')}…` : line)).trimEnd();

/** Tells every line that is not blank, without secrets and colours. The rest of a very long line is left out. */
export const followLines = (output: Readable, tell: (line: string) => void): void => {
  const decoder = new StringDecoder('utf8');
  let held = '';
  let isSkipping = false;
  const finish = (line: string, isCut: boolean) => {
    const clean = isSkipping ? '' : cleanLine(line, isCut);
    isSkipping = isCut;
    if (clean !== '') tell(clean);
  };
  output.on('data', (chunk: Buffer) => {
    const lines = (held + decoder.write(chunk)).split('\n');
    held = lines.pop() ?? '';
    for (const line of lines) finish(line, false);
    if (held.length <= LONGEST_LINE) return;
    finish(held.slice(0, LONGEST_LINE), true);
    held = '';
  });
  output.on('end', () => finish(held + decoder.end(), false));
  output.on('error', () => {});
};
