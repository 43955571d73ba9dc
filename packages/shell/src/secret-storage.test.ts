import { chmodSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { decryptFileSecret, SecretStorage } from './secret-storage.ts';

let folder: string;
let keyFile: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'tevu-secrets-'));
  keyFile = join(folder, 'key');
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

/** A keyring program of the desktop that keeps its texts in a folder, until it is locked. */
const installKeyring = () => {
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
};

test('without a keyring the key lies in a file that only its owner may read', async () => {
  const storage = await SecretStorage.open({ keyFile, keyring: null });
  const sealed = storage.encrypt('grüße');
  expect(Buffer.from(sealed).includes('grüße')).toBe(false);
  expect(storage.encrypt('grüße')).not.toEqual(sealed);
  expect(statSync(keyFile).mode & 0o777).toBe(0o600);
  expect((await SecretStorage.open({ keyFile, keyring: null })).decrypt(sealed)).toBe('grüße');

  const key = readFileSync(keyFile);
  expect(decryptFileSecret(key, storage.encrypt(''))).toBe('');
  expect(() => decryptFileSecret(key, storage.encrypt('').subarray(0, -1))).toThrow('The secret storage value is not valid.');
  expect(() => storage.decrypt(Buffer.from('something else'))).toThrow('The secret storage value is not valid.');
  for (const position of [15, 27, sealed.length - 1]) {
    const changed = Uint8Array.from(sealed);
    changed[position]! ^= 1;
    expect(() => storage.decrypt(changed)).toThrow();
  }

  writeFileSync(keyFile, '');
  const damaged = await SecretStorage.open({ keyFile, keyring: null });
  expect(() => damaged.encrypt('new')).toThrow('damaged');
});

test.runIf(process.platform === 'linux')('a keyring that answers holds the key, and a locked one loses nothing', async () => {
  const before = (await SecretStorage.open({ keyFile, keyring: null })).encrypt('before');
  installKeyring();
  const storage = await SecretStorage.open({ keyFile });
  expect(storage.usesKeyring).toBe(true);
  const sealed = storage.encrypt('text');
  expect(storage.decrypt(before)).toBe('before');

  writeFileSync(join(folder, 'locked'), '');
  const locked = await SecretStorage.open({ keyFile });
  expect(locked.usesKeyring).toBe(false);
  expect(() => locked.decrypt(sealed)).toThrow('keyring');
  const meanwhile = locked.encrypt('meanwhile');

  rmSync(join(folder, 'locked'));
  const again = await SecretStorage.open({ keyFile });
  expect([again.decrypt(sealed), again.decrypt(meanwhile)]).toEqual(['text', 'meanwhile']);
});
