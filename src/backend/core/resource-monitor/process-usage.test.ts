import { expect, test } from 'vitest';
import { deviceClass } from './device-class.ts';
import { type ProcessRecord, parseCpuTime, parsePsOutput, providerTrees } from './process-usage.ts';

test.each([
  ['1-02:03:04', 93_784],
  ['12:34.56', 754.56],
  ['05.32', 5.32],
  ['1:2:3:4', null],
  ['12:', null],
  ['x-02:03', null],
])('processor time %s', (text, seconds) => expect(parseCpuTime(text)).toBe(seconds));

test('a listing gives the lines that can be read', () => {
  const text = '  PID PPID RSS TIME ARGS\n   42  1  2048  0:01.50  /usr/bin/node a b  \n 43 1 10 later x\n44 1 10 0:01\n';
  expect(parsePsOutput(text)).toEqual([{ pid: 42, ppid: 1, rssKb: 2048, cpuSeconds: 1.5, command: '/usr/bin/node a b' }]);
});

test('what an agent program started counts for it, and the windows of the application for nobody', () => {
  const row = (pid: number, ppid: number, command: string): ProcessRecord => ({ pid, ppid, command, rssKb: 1024, cpuSeconds: 6 });
  const input = {
    processes: [
      row(1, 0, 'tevu'),
      row(2, 1, '/opt/tool --serve'),
      row(3, 2, '/usr/bin/claude'),
      row(4, 1, '/bin/sh'),
      row(5, 4, 'node /opt/opencode.js run'),
      row(6, 5, 'git status'),
      row(7, 1, 'chromium'),
      row(8, 7, 'codex'),
      row(9, 99, 'codex'),
    ],
    rootPid: 1,
    excludedPids: new Set([7]),
    registry: new Map([[2, 'codex' as const]]),
    elapsedSeconds: 10,
  };
  const first = providerTrees({ ...input, previousCpuSeconds: null });
  expect(
    new Map(first.usage.map(({ provider, processCount, rssMb, cpuPct }) => [provider, [processCount, rssMb, cpuPct]])),
  ).toEqual(
    new Map([
      ['codex', [2, 2, null]],
      ['opencode', [2, 2, null]],
      ['other', [1, 1, null]],
    ]),
  );
  const next = providerTrees({ ...input, previousCpuSeconds: new Map([...first.cpuSeconds, [2, 5], [3, 7]]) });
  expect(next.usage.find(({ provider }) => provider === 'codex')?.cpuPct).toBe(10);
});

test.each([
  [8, 4, 'x64', ['le8', 'le4', 'x64']],
  [16, 6, 'arm64', ['16', 'le8', 'arm64']],
  [17, 16, 'ia32', ['32', 'le16', 'other']],
  [128, 32, 'x64', ['gt64', 'gt16', 'x64']],
])('%d GiB and %d processors', (gibibytes, cpuCount, arch, expected) => {
  const device = deviceClass({ totalMemoryBytes: gibibytes * 1024 ** 3, cpuCount, arch, server: false });
  expect([device.ramClass, device.cpuClass, device.arch]).toEqual(expected);
});
