import type { ProviderId } from '@tevu/contracts/agents';
import { runCauseEffect } from '../effect-boundary.ts';
import { processGroup, type ShellProcess } from './process-groups.ts';
import { type CpuSeconds, listProcesses, type ProcessRecord, providerTrees, type Usage, usageByKey } from './process-usage.ts';

export interface ProcessSources {
  readonly shellProcesses: () => Promise<readonly ShellProcess[]>;
  readonly browserTabPids: () => ReadonlySet<number>;
  /** The agent programs that run, by process id. */
  readonly agentPrograms: () => ReadonlyMap<number, ProviderId>;
}

export interface UsageSample {
  /** Memory and processor share by metric. */
  readonly figures: Readonly<Record<string, number>>;
  readonly providerTreeSupported: boolean;
}

const mainProcess = (): ProcessRecord => {
  const { user, system } = process.cpuUsage();
  const rssKb = process.memoryUsage.rss() / 1024;
  return { pid: process.pid, ppid: process.ppid, rssKb, cpuSeconds: (user + system) / 1e6, command: '' };
};

/** Measures the application's own processes and those of its agent programs, from one sample to the next. */
export class UsageSampler {
  readonly #sources: ProcessSources;
  #previousCpuSeconds: CpuSeconds | null = null;
  #sampledAt = 0;

  constructor(sources: ProcessSources) {
    this.#sources = sources;
  }

  /** The next sample has nothing to compare with. */
  reset(): void {
    this.#previousCpuSeconds = null;
  }

  async sample(now: number): Promise<UsageSample> {
    const [processes, shell] = await Promise.all([runCauseEffect(listProcesses), this.#sources.shellProcesses()]);
    const tabs = this.#sources.browserTabPids();
    const groups = new Map(shell.map((shellProcess) => [shellProcess.pid, processGroup(shellProcess, tabs)]));
    const own = [mainProcess(), ...processes.filter(({ pid }) => pid !== process.pid && groups.has(pid))];
    const interval = [this.#previousCpuSeconds, (now - this.#sampledAt) / 1000] as const;
    const trees = providerTrees({
      processes,
      rootPid: process.pid,
      excludedPids: new Set(groups.keys()),
      registry: this.#sources.agentPrograms(),
      previousCpuSeconds: interval[0],
      elapsedSeconds: interval[1],
    });
    this.#previousCpuSeconds = new Map([...trees.cpuSeconds, ...own.map(({ pid, cpuSeconds }) => [pid, cpuSeconds] as const)]);
    this.#sampledAt = now;

    const usage: (readonly [owner: string, Usage])[] = [
      ...usageByKey(
        own.map((row) => ['total', row] as const),
        ...interval,
      ),
      ...usageByKey(
        own.map((row) => [groups.get(row.pid) ?? 'main', row] as const),
        ...interval,
      ),
      ...trees.usage.map(({ provider, ...figures }) => [`provider_${provider}`, figures] as const),
    ];
    const programs = trees.usage.filter(({ provider }) => provider !== 'other');
    const figures: Record<string, number> = {
      provider_process_count: programs.reduce((sum, { processCount }) => sum + processCount, 0),
    };
    for (const [owner, { rssMb, cpuPct }] of usage) {
      figures[`${owner}_rss_mb`] = rssMb;
      if (cpuPct !== null) figures[`${owner}_cpu_pct`] = cpuPct;
    }
    return { figures, providerTreeSupported: processes.length > 0 };
  }
}
