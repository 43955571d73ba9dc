import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { legacyEnvValue } from '../environment.ts';
import { temporaryFolder } from '../testing/temporary-folder.ts';
import { remoteSyncProfileFile } from './remote-sync-profile.ts';
import { developmentRemoteConnectionPath, devRuntimeDirectory } from './runtime-folder.ts';

test.each([
  ['linux', { TEVU_DEV_REGISTRY_DIR: ' /srv/x/../dev ' }, '/srv/dev'],
  ['linux', { TEVU_DEV_REGISTRY_DIR: ' ', XDG_RUNTIME_DIR: '/run/user/1' }, '/run/user/1/tevu-dev'],
  ['linux', { XDG_RUNTIME_DIR: 'run' }, '/home/ada/.cache/tevu/dev'],
  ['darwin', {}, '/home/ada/Library/Caches/Tevu/dev'],
  ['win32', { LOCALAPPDATA: '  ' }, String.raw`\home\ada\AppData\Local\Tevu\tevu-dev-instances`],
  ['win32', { LOCALAPPDATA: String.raw`D:\Local` }, String.raw`D:\Local\Tevu\tevu-dev-instances`],
] as const)('runtime folder on %s with %j', (platform, environment, expected) => {
  expect(devRuntimeDirectory(platform, environment, '/home/ada')).toBe(expected);
});

test('a relative runtime folder is refused', () => {
  expect(() => devRuntimeDirectory('linux', { TEVU_DEV_REGISTRY_DIR: 'dev' }, '/')).toThrow('must be an absolute path.');
});

test.each([
  [' 42 ', '42'],
  ['../42', 'default'],
  [undefined, 'default'],
])('the connection of stack %j', (stack, name) => {
  expect(developmentRemoteConnectionPath({ TEVU_DEV_STACK_ID: stack }, '/run')).toBe(
    join('/run/remote', `connection-${name}.json`),
  );
});

test('the profile holds the requests of this process only, in their order', async () => {
  const userDataPath = await temporaryFolder();
  const path = join(userDataPath, 'remote-sync-profile.jsonl');
  await writeFile(path, 'old\n');
  const options = { isPackaged: false, requested: '1', userDataPath, roundTripMs: 30 };
  expect([
    remoteSyncProfileFile({ ...options, isPackaged: true }),
    remoteSyncProfileFile({ ...options, requested: 'true' }),
  ]).toEqual([null, null]);
  const profile = remoteSyncProfileFile(options);
  profile?.started();
  profile?.push({ status: 200 });
  const lines = await vi.waitFor(async () => {
    const written = (await readFile(path, 'utf8')).trim().split('\n');
    expect(written).toHaveLength(3);
    return written.map((line) => JSON.parse(line) as unknown);
  });
  expect(lines).toEqual([
    { event: 'process', startedAt: expect.any(Number), roundTripMs: 30 },
    { event: 'start' },
    { event: 'end', status: 200 },
  ]);
});

test('a variable is also read under its older name', () => {
  const older = { [['ZEL', 'VAN_SERVER'].join('')]: '1' };
  expect([legacyEnvValue('TEVU_SERVER', older), legacyEnvValue('TEVU_SERVER', { ...older, TEVU_SERVER: '2' })]).toEqual([
    '1',
    '2',
  ]);
  expect(legacyEnvValue('TEVU_SERVER', {})).toBeUndefined();
});
