import { createHash } from 'node:crypto';
import { readdir, readFile, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { Effect } from 'effect';
import { isMissingFileError, writeFileAtomically } from '../../core/atomic-files.ts';
import { causeHelpers, wrappingFailure } from '../../core/effect-boundary.ts';

/** A session of an agent program could not be found, started or kept. */
export class ThreadOperationFailed extends wrappingFailure('ThreadOperationFailed') {}
const { io, rewrap } = causeHelpers(ThreadOperationFailed);

/**
 * handoffs: what a new session must read with its first turn, until the program has it.
 * toolsets: a fingerprint of the tools and the profile with which a session was started.
 */
const FOLDERS = { handoffs: 'provider-handoffs', toolsets: 'provider-toolsets' } as const;
type Kind = keyof typeof FOLDERS;

const FILE_NAME = /^[0-9a-f]{64}$/;
/** Programs choose the ids of their sessions, so none becomes a path. */
const fileNameOf = (externalThreadId: string): string => createHash('sha256').update(externalThreadId).digest('hex');

/** Small texts that belong to sessions of agent programs, one file each. */
export class SessionFiles {
  readonly #userDataPath: string;

  constructor(userDataPath: string) {
    this.#userDataPath = userDataPath;
  }

  #path(kind: Kind, externalThreadId: string): string {
    return join(this.#userDataPath, FOLDERS[kind], fileNameOf(externalThreadId));
  }

  /** Null when there is none. */
  read(kind: Kind, externalThreadId: string): Effect.Effect<string | null, ThreadOperationFailed> {
    return io(async () => {
      try {
        return await readFile(this.#path(kind, externalThreadId), 'utf8');
      } catch (failure) {
        if (isMissingFileError(failure)) return null;
        throw failure;
      }
    });
  }

  write(kind: Kind, externalThreadId: string, text: string): Effect.Effect<void, ThreadOperationFailed> {
    return rewrap(writeFileAtomically(this.#path(kind, externalThreadId), text, { createDirectory: true }));
  }

  remove(kind: Kind, externalThreadId: string): Effect.Effect<void, ThreadOperationFailed> {
    return io(() => rm(this.#path(kind, externalThreadId), { force: true }));
  }

  removeAll(externalThreadId: string): Effect.Effect<void, ThreadOperationFailed> {
    return Effect.andThen(this.remove('handoffs', externalThreadId), this.remove('toolsets', externalThreadId));
  }

  /** Removes the files of sessions that nobody knows any more. Whatever else lies in the folders stays. */
  keepOnly(externalThreadIds: readonly string[]): Effect.Effect<void, ThreadOperationFailed> {
    return io(async () => {
      const kept = new Set(externalThreadIds.map(fileNameOf));
      for (const folder of Object.values(FOLDERS).map((name) => join(this.#userDataPath, name))) {
        const files = await readdir(folder, { withFileTypes: true }).catch((failure: unknown) => {
          if (isMissingFileError(failure)) return [];
          throw failure;
        });
        for (const file of files) {
          if (file.isFile() && FILE_NAME.test(file.name) && !kept.has(file.name))
            await rm(join(folder, file.name), { force: true });
        }
      }
    });
  }
}
