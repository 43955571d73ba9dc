/** What processes use, and to which agent program each belongs. */
import type { ProviderId } from '@tevu/contracts/agents';
import { Effect } from 'effect';
import { runProgram } from '../processes/run-program.ts';

export interface ProcessRecord {
  readonly pid: number;
  readonly ppid: number;
  readonly rssKb: number;
  /** All processor time that it has used so far. */
  readonly cpuSeconds: number;
  readonly command: string;
}

/** [days-]hours:minutes:seconds, or minutes:seconds with hundredths. */
export const parseCpuTime = (text: string): number | null => {
  const dash = text.indexOf('-');
  const days = dash === -1 ? '0' : text.slice(0, dash);
  const clock = text.slice(dash + 1).split(':');
  if (!/^\d+$/.test(days) || clock.length > 3 || !clock.every((part) => /^\d+(?:\.\d*)?$|^\.\d+$/.test(part))) return null;
  return Number(days) * 86_400 + clock.reduce((seconds, part) => seconds * 60 + Number(part), 0);
};

const PS_LINE = /^[ \t]*(\d+)[ \t]+(\d+)[ \t]+(\d+)[ \t]+(\S+)[ \t]+(\S.*)$/;

export const parsePsOutput = (text: string): ProcessRecord[] =>
  text.split('\n').flatMap((line) => {
    const [, pid, ppid, rssKb, time, command] = PS_LINE.exec(line) ?? [];
    const cpuSeconds = time === undefined ? null : parseCpuTime(time);
    if (cpuSeconds === null || command === undefined) return [];
    return [{ pid: Number(pid), ppid: Number(ppid), rssKb: Number(rssKb), cpuSeconds, command: command.trimEnd() }];
  });

/** Every process of the computer, or none where the system has no such list. */
export const listProcesses: Effect.Effect<ProcessRecord[]> =
  process.platform === 'win32'
    ? Effect.succeed([])
    : runProgram({
        label: 'The process listing',
        target: { command: 'ps', args: ['-A', '-ww', '-o', 'pid=,ppid=,rss=,time=,args='] },
        timeoutMs: 10_000,
        maximumBytes: 33_554_432,
      }).pipe(
        Effect.map(parsePsOutput),
        Effect.catch(() => Effect.succeed([])),
      );

export type CpuSeconds = ReadonlyMap<number, number>;
export interface Usage {
  readonly rssMb: number;
  /** In percent of one processor; null in the first sample. */
  readonly cpuPct: number | null;
  readonly processCount: number;
}

/** Sums up what the processes of each key use. A new process counts with all its processor time. */
export const usageByKey = <Key>(
  processes: Iterable<readonly [Key, ProcessRecord]>,
  previousCpuSeconds: CpuSeconds | null,
  elapsedSeconds: number,
): Map<Key, Usage> => {
  const sums = new Map<Key, { rssKb: number; seconds: number; processCount: number }>();
  for (const [key, { pid, rssKb, cpuSeconds }] of processes) {
    const sum = sums.get(key) ?? { rssKb: 0, seconds: 0, processCount: 0 };
    sum.rssKb += rssKb;
    sum.seconds += Math.max(0, cpuSeconds - (previousCpuSeconds?.get(pid) ?? 0));
    sum.processCount++;
    sums.set(key, sum);
  }
  const isMeasurable = previousCpuSeconds !== null && elapsedSeconds > 0;
  return new Map(
    Array.from(sums, ([key, { rssKb, seconds, processCount }]) => [
      key,
      { rssMb: rssKb / 1024, cpuPct: isMeasurable ? (seconds / elapsedSeconds) * 100 : null, processCount },
    ]),
  );
};

const EXECUTABLES = new Map<string, ProviderId>([
  ['codex', 'codex'],
  ['claude', 'claude'],
  ['grok', 'grok'],
  ['opencode', 'opencode'],
  ['agy', 'antigravity'],
  ['antigravity', 'antigravity'],
  ['cursor-agent', 'cursor'],
  ['cline', 'cline'],
  ['pi', 'pi'],
  ['muse', 'muse'],
]);
/** The program itself, or the script that a runtime such as node runs. */
const providerOfCommand = (command: string): ProviderId | undefined => {
  const names = command.split(' ', 2).map((word) => word.slice(Math.max(word.lastIndexOf('/'), word.lastIndexOf('\\')) + 1));
  return names
    .map((name) => EXECUTABLES.get(name.replace(/\.(?:exe|cmd|[cm]?js)$/, '')))
    .find((provider) => provider !== undefined);
};

export interface ProviderTreesInput {
  readonly processes: readonly ProcessRecord[];
  /** The main process of this application. */
  readonly rootPid: number;
  /** The windows and helpers of the shell, which are no agent programs. */
  readonly excludedPids: ReadonlySet<number>;
  /** The agent programs that the application started. */
  readonly registry: ReadonlyMap<number, ProviderId>;
  readonly previousCpuSeconds: CpuSeconds | null;
  readonly elapsedSeconds: number;
}
export interface ProviderTrees {
  readonly usage: readonly (Usage & { readonly provider: ProviderId | 'other' })[];
  /** For the next sample. */
  readonly cpuSeconds: CpuSeconds;
}

/** What each agent program uses together with everything that it started. */
export const providerTrees = ({
  processes,
  rootPid,
  excludedPids,
  registry,
  previousCpuSeconds,
  elapsedSeconds,
}: ProviderTreesInput): ProviderTrees => {
  const children = Map.groupBy(processes, ({ ppid }) => ppid);
  const owned: [ProviderId | 'other', ProcessRecord][] = [];
  const cpuSeconds = new Map<number, number>();
  const waiting = (children.get(rootPid) ?? []).map((record) => ({ record, inherited: undefined as ProviderId | undefined }));
  for (let next = waiting.pop(); next; next = waiting.pop()) {
    const { record, inherited } = next;
    if (cpuSeconds.has(record.pid) || excludedPids.has(record.pid)) continue;
    const provider = registry.get(record.pid) ?? inherited ?? providerOfCommand(record.command);
    owned.push([provider ?? 'other', record]);
    cpuSeconds.set(record.pid, record.cpuSeconds);
    for (const child of children.get(record.pid) ?? []) waiting.push({ record: child, inherited: provider });
  }
  const usage = usageByKey(owned, previousCpuSeconds, elapsedSeconds);
  return { usage: Array.from(usage, ([provider, figures]) => ({ provider, ...figures })), cpuSeconds };
};
