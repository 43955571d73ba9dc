/** The processes of this computer, to find everything that one of them started, also what left its group. */
import { execFile } from 'node:child_process';
import { readdir, readFile } from 'node:fs/promises';
import { promisify } from 'node:util';

interface RunningProcess {
  readonly parent: number;
  /** Tells a process from a later one with the same id. */
  readonly started: string;
}
export type ProcessTable = ReadonlyMap<number, RunningProcess>;

const fromProcFolder = async (): Promise<ProcessTable> => {
  const ids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name));
  const rows = await Promise.all(
    ids.map(async (id): Promise<[number, RunningProcess] | null> => {
      const stat = await readFile(`/proc/${id}/stat`, 'latin1').catch(() => null);
      // The program's name stands in brackets and may hold anything; parent and start are the 2nd and 20th field behind it.
      const fields = stat?.slice(stat.lastIndexOf(')') + 2).split(' ');
      return fields ? [Number(id), { parent: Number(fields[1]), started: fields[19] ?? '' }] : null;
    }),
  );
  return new Map(rows.filter((row) => row !== null));
};

const PS_LINE = /^\s*(\d+)\s+(\d+)\s+(.+)$/;
const fromPs = async (): Promise<ProcessTable> => {
  const { stdout } = await promisify(execFile)('/bin/ps', ['-A', '-o', 'pid=,ppid=,lstart='], { maxBuffer: 16_777_216 });
  const rows = stdout.split('\n').map((line) => PS_LINE.exec(line));
  return new Map(rows.flatMap((row) => (row ? [[Number(row[1]), { parent: Number(row[2]), started: row[3] ?? '' }]] : [])));
};

/** Empty when the system does not tell. */
export const readProcessTable = (): Promise<ProcessTable> =>
  (process.platform === 'linux' ? fromProcFolder() : fromPs()).catch(() => new Map());

/** The roots that run, and all processes below them. */
export const withDescendants = (table: ProcessTable, roots: Iterable<number>): ProcessTable => {
  const children = Map.groupBy(table.keys(), (id) => table.get(id)?.parent);
  const found = new Map<number, RunningProcess>();
  const waiting = [...roots];
  for (let id = waiting.pop(); id !== undefined; id = waiting.pop()) {
    const row = table.get(id);
    if (!row || found.has(id)) continue;
    found.set(id, row);
    waiting.push(...(children.get(id) ?? []));
  }
  return found;
};
