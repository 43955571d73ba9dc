/**
 * Processes by a variable of their environment. Whatever a command starts inherits its environment, so a mark in it finds also
 * what left the command's process group and outlived its parent.
 */
import { readdir, readFile } from 'node:fs/promises';
import { setTimeout as delay } from 'node:timers/promises';

export interface MarkedProcess {
  readonly id: number;
  readonly mark: string;
  readonly commandLine: string;
}

const variableOf = (environment: string, name: string): string | null => {
  const entry = environment.split('\0').find((one) => one.startsWith(`${name}=`));
  return entry?.slice(name.length + 1) ?? null;
};

/** Those whose variable has one of the values. Only Linux tells the environment of a process: elsewhere none is found. */
export const markedProcesses = async (name: string, marks: ReadonlySet<string>): Promise<MarkedProcess[]> => {
  if (process.platform !== 'linux' || marks.size === 0) return [];
  const ids = (await readdir('/proc')).filter((entry) => /^\d+$/.test(entry));
  const found = await Promise.all(
    ids.map(async (id): Promise<MarkedProcess[]> => {
      const environment = await readFile(`/proc/${id}/environ`, 'utf8').catch(() => '');
      const mark = variableOf(environment, name);
      if (mark === null || !marks.has(mark)) return [];
      const commandLine = await readFile(`/proc/${id}/cmdline`, 'utf8').catch(() => '');
      return [{ id: Number(id), mark, commandLine: commandLine.split('\0').join(' ').trim() }];
    }),
  );
  // A process that has ended, but whose parent has not asked for its end, has no command line.
  return found.flat().filter(({ commandLine }) => commandLine !== '');
};

const GRACE_MS = 500;

/** Asks them to end, and kills what is left. */
export const endMarkedProcesses = async (name: string, marks: ReadonlySet<string>): Promise<boolean> => {
  const signal = async (how: NodeJS.Signals): Promise<boolean> => {
    const running = await markedProcesses(name, marks);
    for (const { id } of running) {
      try {
        process.kill(id, how);
      } catch {
        // It has ended already.
      }
    }
    return running.length > 0;
  };
  if (!(await signal('SIGTERM'))) return false;
  const deadline = performance.now() + GRACE_MS;
  while (performance.now() < deadline && (await markedProcesses(name, marks)).length > 0) await delay(20);
  // What a process starts in its last moment is found by the next look.
  while (await signal('SIGKILL')) await delay(20);
  return true;
};
