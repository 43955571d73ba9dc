/** The processes of the shell, by what they do for the application. */
export const PROCESS_GROUPS = [
  'main',
  'gpu',
  'window',
  'browser_tab',
  'network',
  'storage',
  'audio',
  'video',
  'utility_other',
] as const;
export type ProcessGroup = (typeof PROCESS_GROUPS)[number];

export interface ShellProcess {
  readonly type: string;
  readonly pid: number;
  readonly serviceName?: string | undefined;
}

const UTILITY_GROUPS = new Map<string | undefined, ProcessGroup>([
  ['network.mojom.NetworkService', 'network'],
  ['storage.mojom.StorageService', 'storage'],
  ['audio.mojom.AudioService', 'audio'],
  ['video_capture.mojom.VideoCaptureService', 'video'],
]);

export const processGroup = ({ type, pid, serviceName }: ShellProcess, browserTabPids: ReadonlySet<number>): ProcessGroup => {
  if (type === 'Browser') return 'main';
  if (type === 'GPU') return 'gpu';
  if (type === 'Tab') return browserTabPids.has(pid) ? 'browser_tab' : 'window';
  return (type === 'Utility' && UTILITY_GROUPS.get(serviceName)) || 'utility_other';
};

export const GONE_REASONS = ['crashed', 'killed', 'oom', 'launch_failed', 'integrity_failure'] as const;
export type GoneReason = (typeof GONE_REASONS)[number];

const REASONS = new Map<string, GoneReason>([
  ['crashed', 'crashed'],
  ['abnormal-exit', 'crashed'],
  ['killed', 'killed'],
  ['oom', 'oom'],
  ['memory-eviction', 'oom'],
  ['launch-failed', 'launch_failed'],
  ['integrity-failure', 'integrity_failure'],
]);
/** Why a process went away; an orderly end, or a reason that this build does not know, is none. */
export const goneReason = (reason: string): GoneReason | null => REASONS.get(reason) ?? null;
