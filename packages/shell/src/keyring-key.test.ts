import { chmodSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { keyringKey } from './keyring-key.ts';

test.runIf(process.platform === 'linux')('the keyring gives the same key again, and a locked one loses nothing', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'tevu-keyring-'));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  // a keyring program of the desktop that keeps its texts in a folder, until it is locked
  const program = join(folder, 'secret-tool');
  writeFileSync(
    program,
    `#!/bin/sh
[ -e ${folder}/locked ] && exit 1
for reference; do :; done
case "$1" in store) cat > "${folder}/entry-$reference";; lookup) cat "${folder}/entry-$reference";; esac`,
  );
  chmodSync(program, 0o755);
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);
  onTestFinished(() => void vi.unstubAllEnvs());

  const options = { referenceFile: join(folder, 'data/reference') };
  const key = await keyringKey(options);
  expect(key).toHaveLength(32);
  writeFileSync(join(folder, 'locked'), '');
  expect(await keyringKey(options)).toBeNull();
  rmSync(join(folder, 'locked'));
  expect(await keyringKey(options)).toEqual(key);
});
