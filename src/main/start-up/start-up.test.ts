import { mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { rename } from 'node:fs/promises';
import { join } from 'node:path';
import { legacyOf } from '@tevu/contracts/legacy-names';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../backend/core/testing/temporary-folder.ts';
import { removeClaudeCodeSessionEnvironment } from './agent-session-environment.ts';
import { closeDataFolder } from './closed-folder.ts';
import { hasNoKeyring } from './keyring.ts';
import { migrateLegacyProfileFiles, profileMigrationWarning } from './legacy-profile.ts';
import { type GraphicsFacts, resolveLinuxGpuMode } from './linux-graphics.ts';

const FORMER = legacyOf('tevu');

const folderWith = async (files: Readonly<Record<string, string>>) => {
  const folder = await temporaryFolder();
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text);
  const read = () => Object.fromEntries(readdirSync(folder).map((name) => [name, readFileSync(join(folder, name), 'utf8')]));
  return { folder, read };
};

test('files under the former name get the current one, but never replace a newer file', async () => {
  const { folder, read } = await folderWith({
    [`${FORMER}.db`]: 'chats',
    [`${FORMER}.db-wal`]: 'last words',
    [`${FORMER}-keys.json`]: 'old keys',
    'tevu-keys.json': 'new keys',
  });
  const result = { renamed: ['tevu.db', 'tevu.db-wal'], error: null };
  expect(await migrateLegacyProfileFiles(folder)).toEqual(result);
  expect(await migrateLegacyProfileFiles(folder)).toEqual({ renamed: [], error: null });
  expect(read()).toEqual({
    'tevu.db': 'chats',
    'tevu.db-wal': 'last words',
    [`${FORMER}-keys.json`]: 'old keys',
    'tevu-keys.json': 'new keys',
  });
});

test.runIf(process.platform !== 'win32')(
  'a data folder that came open is closed, and a folder that may be more is not',
  async () => {
    const folder = await temporaryFolder();
    const modes = ['Tevu', 'everything'].map((name) => {
      const path = join(folder, name);
      mkdirSync(path, { mode: 0o755 });
      closeDataFolder(path);
      return statSync(path).mode & 0o777;
    });
    expect(modes).toEqual([0o700, 0o755]);
  },
);

test('when one file cannot be renamed, all keep their former names', async () => {
  const files = { [`${FORMER}.db`]: 'chats', [`${FORMER}.db-wal`]: 'last words' };
  const { folder, read } = await folderWith(files);
  const failure = Object.assign(new Error(`EACCES: ${folder}`), { code: 'EACCES' });
  const { renamed, error } = await migrateLegacyProfileFiles(folder, (from, to) =>
    from.endsWith('-wal') ? Promise.reject(failure) : rename(from, to),
  );
  expect({ renamed, files: read() }).toEqual({ renamed: [], files });
  expect(profileMigrationWarning(error)).toBe(
    'Profile file migration failed (Error EACCES). Tevu will open the current files and try again on the next launch.',
  );
});

const FACTS: GraphicsFacts = {
  platform: 'linux',
  isServer: false,
  disabled: undefined,
  engine: '150',
  crashedEngine: null,
  unfinishedEngine: null,
};
test.for<[Partial<GraphicsFacts>, boolean, string]>([
  [{}, true, 'default'],
  [{ platform: 'darwin', disabled: '1' }, true, 'not-linux'],
  [{ isServer: true, disabled: '0' }, false, 'server'],
  [{ disabled: '1' }, false, 'environment-off'],
  [{ disabled: '0', crashedEngine: '150' }, true, 'environment-on'],
  [{ disabled: 'yes', crashedEngine: '150', unfinishedEngine: '150' }, false, 'gpu-process-crash'],
  [{ unfinishedEngine: '150' }, false, 'unfinished-start'],
  [{ crashedEngine: '149', unfinishedEngine: '149' }, true, 'default'],
])('graphics with %o: %s, %s', ([facts, hardwareAcceleration, reason]) => {
  expect(resolveLinuxGpuMode({ ...FACTS, ...facts })).toEqual({ hardwareAcceleration, reason });
});

test.for<[NodeJS.ProcessEnv, boolean]>([
  [{}, true],
  [{ XDG_CURRENT_DESKTOP: 'ubuntu:GNOME' }, false],
  [{ XDG_CURRENT_DESKTOP: 'LXQt:KDE' }, true],
  [{ DESKTOP_SESSION: 'my-xfce' }, false],
  [{ DESKTOP_SESSION: 'kde' }, true],
  [{ DESKTOP_SESSION: 'kde', KDE_SESSION_VERSION: '5' }, false],
  [{ KDE_FULL_SESSION: 'true', KDE_SESSION_VERSION: '5' }, false],
  [{ GNOME_DESKTOP_SESSION_ID: '' }, false],
])('a desktop with %o has no keyring: %s', ([environment, expected]) => {
  expect(hasNoKeyring(environment)).toBe(expected);
});

test('agent programs do not inherit the session of the agent that started the application', () => {
  const kept = { PATH: '/bin', CLAUDE_CODE_HOST_CREDS_FILE: '/c', CLAUDE_CODE_PROJECT_DIR_NAME: 'p', AI_AGENT: 'other' };
  const environment = { ...kept, CLAUDECODE: '1', CLAUDE_CODE_SESSION_ID: 's', CLAUDE_CODE_HOST_PLATFORM: 'x' };
  removeClaudeCodeSessionEnvironment(environment);
  expect(environment).toEqual(kept);
});
