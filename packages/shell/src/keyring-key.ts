import { randomBytes } from 'node:crypto';
import { closeSync, existsSync, fsyncSync, mkdirSync, openSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { type Keyring, systemKeyring } from './system-keyring.ts';

const KEY_BYTES = 32;

export interface KeyringKeyOptions {
  /** Where the reference lies by which the keyring gives the key. */
  readonly referenceFile: string;
  /** The system's own by default. */
  readonly keyring?: Keyring | null;
}

/**
 * The key in the system's keyring under which an application seals its secrets, made on first use. Null when the keyring does
 * not answer now: a key that is only out of reach is never replaced by another.
 */
export const keyringKey = async ({ referenceFile, keyring = systemKeyring() }: KeyringKeyOptions): Promise<Uint8Array | null> => {
  if (!keyring) return null;
  if (existsSync(referenceFile)) return readKey(await keyring.recall(readFileSync(referenceFile, 'utf8')));
  const key = randomBytes(KEY_BYTES);
  try {
    const reference = await keyring.store(key.toString('base64'));
    // some keyrings take a text and forget it
    if (!readKey(await keyring.recall(reference))?.equals(key)) return null;
    writeWhole(referenceFile, reference);
    return key;
  } catch {
    return null;
  }
};

const readKey = (text: string | null): Buffer | null => {
  const key = Buffer.from(text ?? '', 'base64');
  return key.length === KEY_BYTES ? key : null;
};

/** Whole or not at all, also when the computer stops meanwhile. */
const writeWhole = (path: string, content: string): void => {
  mkdirSync(dirname(path), { recursive: true });
  const unfinished = `${path}.new`;
  const file = openSync(unfinished, 'w', 0o600);
  try {
    writeFileSync(file, content);
    fsyncSync(file);
  } finally {
    closeSync(file);
  }
  renameSync(unfinished, path);
};
