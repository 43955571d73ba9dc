import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import {
  chmodSync,
  closeSync,
  existsSync,
  fsyncSync,
  mkdirSync,
  openSync,
  readFileSync,
  renameSync,
  writeFileSync,
} from 'node:fs';
import { dirname } from 'node:path';
import { type Keyring, systemKeyring } from './system-keyring.ts';

const KEY_BYTES = 32;
const VECTOR_BYTES = 12;
const TAG_BYTES = 16;

/** A sealed value begins with the place of its key; then come the vector, the authentication tag and the sealed text. */
const KEYRING_PREFIX = Buffer.from('tevu-keyring-1:');
const KEY_FILE_PREFIX = Buffer.from('tevu-keyfile-1:');

export interface SecretStorageOptions {
  /** Where the key lies when no keyring answers; the reference to the keyring's key lies beside it. */
  readonly keyFile: string;
  /** The system's own by default. */
  readonly keyring?: Keyring | null;
}

/**
 * Seals texts so that a copied file tells nobody anything. The key lies in the system's keyring where one answers, else in a
 * file that only this person may read. What was sealed one way stays readable when new texts are sealed the other way, and a key
 * is never replaced: an unreadable one is a failure, not a reason to make another.
 */
export class SecretStorage {
  readonly #keyFile: string;
  readonly #keyringKey: Buffer | null;
  #fileKey: Buffer | null = null;

  private constructor(keyFile: string, keyringKey: Buffer | null) {
    this.#keyFile = keyFile;
    this.#keyringKey = keyringKey;
  }

  static async open({ keyFile, keyring = systemKeyring() }: SecretStorageOptions): Promise<SecretStorage> {
    mkdirSync(dirname(keyFile), { recursive: true });
    return new SecretStorage(keyFile, keyring && (await keyringKey(keyring, `${keyFile}-reference`)));
  }

  get usesKeyring(): boolean {
    return this.#keyringKey !== null;
  }

  encrypt(text: string): Uint8Array {
    return this.#keyringKey ? seal(this.#keyringKey, KEYRING_PREFIX, text) : seal(this.#keyFromFile(), KEY_FILE_PREFIX, text);
  }

  decrypt(value: Uint8Array): string {
    if (startsWith(value, KEY_FILE_PREFIX)) return decryptFileSecret(this.#keyFromFile(), value);
    if (!startsWith(value, KEYRING_PREFIX)) throw invalidValue();
    if (!this.#keyringKey) throw new Error('The system keyring holds the key of this secret and does not answer.');
    return unseal(this.#keyringKey, KEYRING_PREFIX, value);
  }

  #keyFromFile(): Buffer {
    this.#fileKey ??= existsSync(this.#keyFile) ? readKeyFile(this.#keyFile) : createKeyFile(this.#keyFile);
    return this.#fileKey;
  }
}

/** The text of a value that was sealed with a key file's key. */
export const decryptFileSecret = (key: Uint8Array, value: Uint8Array): string => unseal(key, KEY_FILE_PREFIX, value);

const invalidValue = () => new Error('The secret storage value is not valid.');

const startsWith = (value: Uint8Array, prefix: Buffer): boolean => prefix.equals(value.subarray(0, prefix.length));

const seal = (key: Uint8Array, prefix: Buffer, text: string): Uint8Array => {
  const vector = randomBytes(VECTOR_BYTES);
  const cipher = createCipheriv('aes-256-gcm', key, vector);
  const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()]);
  return Buffer.concat([prefix, vector, cipher.getAuthTag(), sealed]);
};

const unseal = (key: Uint8Array, prefix: Buffer, value: Uint8Array): string => {
  const tagStart = prefix.length + VECTOR_BYTES;
  const textStart = tagStart + TAG_BYTES;
  if (!startsWith(value, prefix) || value.length < textStart) throw invalidValue();
  const cipher = createDecipheriv('aes-256-gcm', key, value.subarray(prefix.length, tagStart), { authTagLength: TAG_BYTES });
  cipher.setAuthTag(value.subarray(tagStart, textStart));
  return Buffer.concat([cipher.update(value.subarray(textStart)), cipher.final()]).toString('utf8');
};

/** The keyring's key, made on first use. Null when the keyring does not answer now. */
const keyringKey = async (keyring: Keyring, referenceFile: string): Promise<Buffer | null> => {
  if (existsSync(referenceFile)) return readKey(await keyring.recall(readFileSync(referenceFile, 'utf8')));
  const key = randomBytes(KEY_BYTES);
  try {
    const reference = await keyring.store(key.toString('base64'));
    // some keyrings take a text and forget it
    if (!readKey(await keyring.recall(reference))?.equals(key)) return null;
    writeOnce(referenceFile, reference);
    return key;
  } catch {
    return null;
  }
};

const readKey = (text: string | null): Buffer | null => {
  const key = Buffer.from(text ?? '', 'base64');
  return key.length === KEY_BYTES ? key : null;
};

const readKeyFile = (path: string): Buffer => {
  const key = readFileSync(path);
  if (key.length !== KEY_BYTES) throw new Error('The key file of the secret storage is damaged.');
  chmodSync(path, 0o600);
  return key;
};

const createKeyFile = (path: string): Buffer => {
  const key = randomBytes(KEY_BYTES);
  writeOnce(path, key);
  return key;
};

/** Whole or not at all, also when the computer stops meanwhile. */
const writeOnce = (path: string, content: string | Uint8Array): void => {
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
