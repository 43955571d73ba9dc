import { execFile } from 'node:child_process';
import { randomUUID } from 'node:crypto';

/** Keeps one short text where only this person's session can read it. */
export interface Keyring {
  /** Stores a text and answers the reference to recall it by, which is no secret. Never replaces what was stored before. */
  store(secret: string): Promise<string>;
  /** Null when the keyring does not give it: it is locked, or holds no such text. */
  recall(reference: string): Promise<string | null>;
}

/** Long enough for a person who must unlock the keyring first. */
const ANSWER_MILLISECONDS = 60_000;
const LABEL = 'Tevu';

/** Secrets go through the standard input: a program's arguments can be seen by everybody on the computer. */
const run = (program: string, programArguments: readonly string[], input = ''): Promise<string> =>
  new Promise((resolve, reject) => {
    const child = execFile(program, programArguments, { timeout: ANSWER_MILLISECONDS }, (failure, output) => {
      // the failure's own text can hold what the program printed
      if (failure) reject(new Error(`${program} did not answer (${failure.code ?? failure.signal}).`));
      else resolve(output.trim());
    });
    child.stdin?.on('error', () => {}).end(input);
  });

const recallWith = (program: string, programArguments: readonly string[], input?: string): Promise<string | null> =>
  run(program, programArguments, input).then(
    (secret) => secret || null,
    () => null,
  );

const secretService: Keyring = {
  store: async (secret) => {
    const reference = randomUUID();
    await run('secret-tool', ['store', `--label=${LABEL}`, 'application', 'tevu', 'key', reference], secret);
    return reference;
  },
  recall: (reference) => recallWith('secret-tool', ['lookup', 'application', 'tevu', 'key', reference]),
};

const keychain: Keyring = {
  store: async (secret) => {
    const reference = randomUUID();
    await run('security', ['-i'], `add-generic-password -a ${reference} -s ${LABEL} -w ${secret}\n`);
    return reference;
  },
  recall: (reference) => recallWith('security', ['find-generic-password', '-a', reference, '-s', LABEL, '-w']),
};

const dataProtection = (operation: 'Protect' | 'Unprotect'): readonly string[] => [
  '-NoProfile',
  '-Command',
  `Add-Type -AssemblyName System.Security
$bytes = [Convert]::FromBase64String([Console]::In.ReadToEnd())
[Convert]::ToBase64String([Security.Cryptography.ProtectedData]::${operation}($bytes, $null, 'CurrentUser'))`,
];
/** Windows keeps no text but seals it for this person: the sealed text is the reference. */
const windowsProtection: Keyring = {
  store: (secret) => run('powershell.exe', dataProtection('Protect'), secret),
  recall: (reference) => recallWith('powershell.exe', dataProtection('Unprotect'), reference),
};

const KEYRINGS: Partial<Record<NodeJS.Platform, Keyring>> = { darwin: keychain, linux: secretService, win32: windowsProtection };

/** The keyring of this system, or null where none can be; whether it answers shows when it is asked. */
export const systemKeyring = (): Keyring | null => KEYRINGS[process.platform] ?? null;
