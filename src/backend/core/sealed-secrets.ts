/** One cipher for every secret in a file of the data folder: the computer's keyring, or on Linux without one a key file. */
import { createCipheriv, createDecipheriv, randomBytes, randomUUID } from 'node:crypto';
import { chmodSync, closeSync, fsyncSync, openSync, readFileSync, renameSync, rmSync, writeSync } from 'node:fs';
import { join } from 'node:path';
import type { SourceKey } from '@tevu/i18n/messages/en/source';
import { sourceText } from '@tevu/i18n/source-text';
import { isMissingFileError } from './atomic-files.ts';
import { createTevuLogger } from './logger.ts';

const logger = createTevuLogger('sealed-secrets');

export interface SecretCipher {
  readonly encrypt: (text: string) => Uint8Array;
  readonly decrypt: (sealed: Uint8Array) => string;
  /** Whether a secret can be stored now. */
  readonly canPersist: () => boolean;
}

/** The keyring of this computer. */
export interface ComputerKeyring {
  /** Whether it has answered; before that nobody knows whether there is one. */
  readonly isReady: () => boolean;
  /** Null where no keyring gives one. */
  readonly key: () => Uint8Array | null;
}

/** A sealed text begins with the place of its key; then come the vector, the authentication tag and the text itself. */
const KEYRING_PREFIX = Buffer.from('tevu-keyring-1:');
const KEY_FILE_PREFIX = Buffer.from('tevu-file-secret-1:');
const ALGORITHM = 'aes-256-gcm';
const KEY_BYTES = 32;
const IV_BYTES = 12;
const HEAD_BYTES = IV_BYTES + 16;

const startsWith = (value: Uint8Array, prefix: Buffer): boolean => prefix.equals(value.subarray(0, prefix.length));

const seal = (key: Uint8Array, prefix: Buffer, text: string): Uint8Array => {
  const iv = randomBytes(IV_BYTES);
  const cipher = createCipheriv(ALGORITHM, key, iv);
  const body = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
  return Buffer.concat([prefix, iv, cipher.getAuthTag(), body]);
};

const unseal = (key: Uint8Array, prefix: Buffer, value: Uint8Array): string => {
  const body = value.subarray(prefix.length);
  if (!startsWith(value, prefix) || body.length < HEAD_BYTES) throw new Error('The secret storage value is not valid.');
  const decipher = createDecipheriv(ALGORITHM, key, body.subarray(0, IV_BYTES), { authTagLength: HEAD_BYTES - IV_BYTES });
  decipher.setAuthTag(body.subarray(IV_BYTES, HEAD_BYTES));
  return Buffer.concat([decipher.update(body.subarray(HEAD_BYTES)), decipher.final()]).toString('utf8');
};

/** The text of a secret that was sealed under a key file. */
export const decryptFileSecret = (key: Uint8Array, value: Uint8Array): string => unseal(key, KEY_FILE_PREFIX, value);

const createKeyFile = (path: string): Uint8Array => {
  const key = randomBytes(KEY_BYTES);
  const temporary = `${path}.${randomUUID()}.tmp`;
  try {
    const file = openSync(temporary, 'wx', 0o600);
    try {
      writeSync(file, key);
      fsyncSync(file);
    } finally {
      closeSync(file);
    }
    renameSync(temporary, path);
  } finally {
    rmSync(temporary, { force: true });
  }
  return key;
};

const readKeyFile = (path: string): Uint8Array => {
  const key = readFileSync(path);
  // Never replaced: secrets may still be sealed under it, and a copy of it may come back.
  if (key.length !== KEY_BYTES) throw new Error('The key file is damaged.');
  chmodSync(path, 0o600);
  return key;
};

export interface SealedSecretsOptions {
  readonly userDataPath: string;
  readonly keyring: ComputerKeyring;
  readonly platform?: NodeJS.Platform;
}
export type SafeStorageCipher = (unavailableKey: SourceKey) => SecretCipher;

/** Made once for a data folder. Each store then asks for the cipher with the message that it shows when there is none. */
export const createSafeStorageCipher = ({
  userDataPath,
  keyring,
  platform = process.platform,
}: SealedSecretsOptions): SafeStorageCipher => {
  const keyPath = join(userDataPath, 'secret-storage.key');
  let knownKey: Uint8Array | null = null;
  const existingKey = (): Uint8Array => {
    knownKey ??= readKeyFile(keyPath);
    return knownKey;
  };
  const anyKey = (): Uint8Array => {
    try {
      return existingKey();
    } catch (error) {
      if (!isMissingFileError(error)) throw error;
      knownKey = createKeyFile(keyPath);
      return knownKey;
    }
  };
  const keyringKey = (): Uint8Array | null => (keyring.isReady() ? keyring.key() : null);
  const usesKeyFile = (): boolean => platform === 'linux' && keyring.isReady() && keyring.key() === null;

  return (unavailableKey) => {
    const unavailable = (cause?: unknown): Error => {
      if (cause !== undefined) logger.warn('The secret storage failed.', cause);
      return new Error(sourceText(unavailableKey), { cause });
    };
    const orUnavailable = <Value>(run: () => Value): Value => {
      try {
        return run();
      } catch (cause) {
        throw unavailable(cause);
      }
    };
    return {
      encrypt: (text) => {
        const key = keyringKey();
        if (key) return seal(key, KEYRING_PREFIX, text);
        if (usesKeyFile()) return seal(orUnavailable(anyKey), KEY_FILE_PREFIX, text);
        throw unavailable();
      },
      // What was sealed under the key file stays readable when the computer gets a keyring.
      decrypt: (sealed) => {
        if (startsWith(sealed, KEY_FILE_PREFIX)) return decryptFileSecret(orUnavailable(existingKey), sealed);
        const key = keyringKey();
        if (key) return unseal(key, KEYRING_PREFIX, sealed);
        throw unavailable();
      },
      canPersist: () => {
        try {
          return keyringKey() !== null || (usesKeyFile() && anyKey().length === KEY_BYTES);
        } catch (error) {
          logger.warn('The secret storage failed.', error);
          return false;
        }
      },
    };
  };
};
