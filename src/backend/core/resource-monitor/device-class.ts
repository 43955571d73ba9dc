const GIBIBYTE = 1024 ** 3;

export interface DeviceClass {
  readonly ramClass: string;
  readonly cpuClass: string;
  readonly arch: string;
  readonly hostKind: 'server' | 'desktop';
}
export interface DeviceFacts {
  readonly totalMemoryBytes: number;
  readonly cpuCount: number;
  readonly arch: string;
  /** Whether this is a headless server process. */
  readonly server: boolean;
}

const classOf = (value: number, classes: readonly (readonly [limit: number, name: string])[], above: string): string =>
  classes.find(([limit]) => value <= limit)?.[1] ?? above;

/** What kind of computer this is, so coarsely that it tells nobody apart. */
export const deviceClass = ({ totalMemoryBytes, cpuCount, arch, server }: DeviceFacts): DeviceClass => ({
  // Systems report a little less memory than is built in, and some a little more.
  ramClass: classOf(
    totalMemoryBytes / GIBIBYTE,
    [
      [8.5, 'le8'],
      [16.5, '16'],
      [32.5, '32'],
      [64.5, '64'],
    ],
    'gt64',
  ),
  cpuClass: classOf(
    cpuCount,
    [
      [4, 'le4'],
      [8, 'le8'],
      [12, 'le12'],
      [16, 'le16'],
    ],
    'gt16',
  ),
  arch: ['arm64', 'x64'].includes(arch) ? arch : 'other',
  hostKind: server ? 'server' : 'desktop',
});
