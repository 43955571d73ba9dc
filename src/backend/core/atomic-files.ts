/** Small state files: a reader sees the old content or the new one, never a mixture, and nobody else may read them. */
import { randomUUID } from 'node:crypto';
import { lstat, mkdir, open, rename, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import { setTimeout as sleep } from 'node:timers/promises';
import { errorCode } from '@tevu/contracts/user-errors';
import { Data, Effect } from 'effect';
import { causeHelpers, wrappingFailure } from './effect-boundary.ts';

export type AtomicWriteStep = 'directory' | 'write' | 'rename';
export class AtomicFileWriteError extends Data.TaggedError('AtomicFileWriteError')<{
  readonly operation: AtomicWriteStep;
  readonly cause: unknown;
}> {}

export interface AtomicWriteOptions {
  /** Creates the folder, and those above it, when they are missing. */
  readonly createDirectory?: boolean;
}

const RENAME_WAITS_MS = [20, 50, 100, 250, 500];
/** Windows refuses to replace a file that another program has open. Elsewhere these codes but the last are final. */
const HELD_CODES = process.platform === 'win32' ? ['EPERM', 'EACCES', 'EBUSY'] : ['EBUSY'];

export const isMissingFileError = (cause: unknown): boolean => errorCode(cause) === 'ENOENT';

const step = async <Value>(operation: AtomicWriteStep, run: () => Promise<Value>): Promise<Value> => {
  try {
    return await run();
  } catch (cause) {
    throw new AtomicFileWriteError({ operation, cause });
  }
};

const writeWhole = async (path: string, content: string | Uint8Array): Promise<void> => {
  const file = await open(path, 'wx', 0o600);
  try {
    await file.writeFile(content);
    await file.sync();
  } catch (cause) {
    await file.close().catch(() => {});
    throw cause;
  }
  await file.close();
};

type Rename = (from: string, to: string) => Promise<void>;
const renameOnceFree = async (move: Rename, from: string, to: string): Promise<void> => {
  for (const wait of RENAME_WAITS_MS) {
    try {
      return await move(from, to);
    } catch (cause) {
      if (!HELD_CODES.includes(errorCode(cause) ?? '')) throw cause;
    }
    await sleep(wait);
  }
  await move(from, to);
};

/** The write over a rename of one's own, for a test of files that another program holds. */
export const atomicWriter =
  (move: Rename) =>
  (path: string, content: string | Uint8Array, options: AtomicWriteOptions = {}) =>
    Effect.uninterruptible(
      Effect.tryPromise({
        try: async () => {
          if (options.createDirectory) await step('directory', () => mkdir(dirname(path), { recursive: true, mode: 0o700 }));
          const temporary = `${path}.${randomUUID()}.tmp`;
          try {
            await step('write', () => writeWhole(temporary, content));
            await step('rename', () => renameOnceFree(move, temporary, path));
          } finally {
            await rm(temporary, { force: true }).catch(() => {});
          }
        },
        catch: (failure) => failure as AtomicFileWriteError,
      }),
    );

/** Replaces the whole content of a file. Each file needs one owner: of two writers, the last rename wins. */
export const writeFileAtomically: ReturnType<typeof atomicWriter> = atomicWriter(rename);

export const writeJsonFileAtomically = (path: string, value: unknown, options?: AtomicWriteOptions) =>
  writeFileAtomically(path, `${JSON.stringify(value, null, 2)}\n`, options);

/** A folder or file of this person that is not as it must be. */
export class PrivateFileFailure extends wrappingFailure('PrivateFileFailure') {}
const { io } = causeHelpers(PrivateFileFailure);

const assertPrivate = async (path: string): Promise<void> => {
  const folder = await lstat(path);
  if (!folder.isDirectory()) throw new Error('The private folder is no folder.');
  if (process.platform === 'win32') return;
  if (folder.uid !== process.getuid?.()) throw new Error('The private folder belongs to another user.');
  if ((folder.mode & 0o077) !== 0) throw new Error('The private folder is open to other users.');
};

/** Fails unless the folder is there and closed to everybody else. */
export const requireClosedDirectory = (path: string) => io(() => assertPrivate(path));

/** Creates the folder when it is missing, closed to everybody else. */
export const privateDirectory = (path: string) =>
  io(async () => {
    await mkdir(path, { recursive: true, mode: 0o700 });
    await assertPrivate(path);
  });

/** Moves a damaged file out of the way of a new one and answers where it is now. */
export const setAsideDamagedFile = (path: string) =>
  io(async () => {
    const aside = `${path}.damaged-${new Date().toISOString().replaceAll(/[:.]/g, '-')}`;
    await rename(path, aside);
    return aside;
  });
