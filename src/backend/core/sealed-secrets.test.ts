import { readdir, readFile, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import { type ComputerKeyring, createSafeStorageCipher, decryptFileSecret } from './sealed-secrets.ts';
import { temporaryFolder } from './testing/temporary-folder.ts';

const UNAVAILABLE = 'This computer cannot keep secrets safely, so nothing was saved.';
const keyring = { isReady: true, key: null as Uint8Array | null };
const computer: ComputerKeyring = { isReady: () => keyring.isReady, key: () => keyring.key };

let userDataPath: string;
beforeEach(async () => {
  userDataPath = await temporaryFolder();
  Object.assign(keyring, { isReady: true, key: null });
});
const cipherOf = (platform: NodeJS.Platform = 'linux') =>
  createSafeStorageCipher({ userDataPath, keyring: computer, platform })('error.app.secretStorageUnavailable');

test('without a keyring, secrets are sealed under a key file that only the person can read', async () => {
  const sealed = cipherOf().encrypt('sesame ✓');
  const [name] = await readdir(userDataPath);
  const key = await readFile(join(userDataPath, name!));
  expect([key.length, (await stat(join(userDataPath, name!))).mode & 0o777]).toEqual([32, 0o600]);
  expect(Buffer.from(sealed).toString()).not.toContain('sesame');
  expect([cipherOf().decrypt(sealed), decryptFileSecret(key, sealed)]).toEqual(['sesame ✓', 'sesame ✓']);
  expect(decryptFileSecret(key, cipherOf().encrypt(''))).toBe('');

  const empty = cipherOf().encrypt('');
  expect(() => decryptFileSecret(key, empty.subarray(0, -1))).toThrow('The secret storage value is not valid.');
  for (const index of [empty.length - 1, empty.length - 20]) {
    const changed = Uint8Array.from(sealed, (byte, at) => (at === index ? byte ^ 1 : byte));
    expect(() => decryptFileSecret(key, changed)).toThrow();
  }
});

test('a keyring takes over, and each secret stays readable where its key is at hand', () => {
  const old = cipherOf().encrypt('old');
  keyring.key = new Uint8Array(32).fill(7);
  const fresh = cipherOf().encrypt('new');
  expect(Buffer.from(fresh).toString()).not.toContain('new');
  expect([cipherOf().decrypt(fresh), cipherOf().decrypt(old)]).toEqual(['new', 'old']);
  expect(() => cipherOf().decrypt(Buffer.from('something else'))).toThrow('The secret storage value is not valid.');

  keyring.key = null;
  expect(() => cipherOf().decrypt(fresh)).toThrow(UNAVAILABLE);
  const meanwhile = cipherOf().encrypt('meanwhile');
  keyring.key = new Uint8Array(32).fill(7);
  expect([cipherOf().decrypt(fresh), cipherOf().decrypt(meanwhile)]).toEqual(['new', 'meanwhile']);
});

test.each([
  ['before the shell is ready', () => Object.assign(keyring, { isReady: false }), 'linux'],
  ['without a keyring elsewhere than on Linux', () => {}, 'darwin'],
  ['with a damaged key file', () => writeFile(join(userDataPath, 'secret-storage.key'), 'short'), 'linux'],
] as const)('%s nothing can be stored', async (_when, prepare, platform) => {
  await prepare();
  const cipher = cipherOf(platform);
  expect(cipher.canPersist()).toBe(false);
  expect(() => cipher.encrypt('x')).toThrow(UNAVAILABLE);
  expect(() => cipher.decrypt(Buffer.from('ring:x'))).toThrow(UNAVAILABLE);
  expect(await readFile(join(userDataPath, 'secret-storage.key'), 'utf8').catch(() => 'short')).toBe('short');
});
