import { lstat } from 'node:fs/promises';
import { join } from 'node:path';
import type { ServerMode } from './environment.ts';

export const ROOT_PROOF_NAME = /^[0-9a-f]{64}$/;
const OLDEST_MS = 60_000;
/** Clocks of file systems can be ahead. */
const AHEAD_MS = 5000;
const REMEMBERED_MS = OLDEST_MS + AHEAD_MS;
/** Everybody may open a file whose name they know, and nobody may list the names. */
export const PROOF_FOLDER_MODE = 0o711;

/**
 * A request that decides who gets in names a file that only the machine's administrator could have made, just now. Programs of the
 * server's own user, agents among them, can neither make such a file nor learn its name.
 */
export class RootProofs {
  readonly #place: ServerMode['rootProof'];
  readonly #now: () => number;
  readonly #used = new Map<string, number>();

  constructor(place: ServerMode['rootProof'], now: () => number = Date.now) {
    this.#place = place;
    this.#now = now;
  }

  /** A name holds once. */
  async take(name: string): Promise<boolean> {
    if (!ROOT_PROOF_NAME.test(name) || !(await this.#isMade(name).catch(() => false))) return false;
    // Nothing waits from here on: of two requests with one name, one passes.
    const now = this.#now();
    for (const [used, at] of this.#used) if (now - at > REMEMBERED_MS) this.#used.delete(used);
    if (this.#used.has(name)) return false;
    this.#used.set(name, now);
    return true;
  }

  async #isMade(name: string): Promise<boolean> {
    const { folder, ownerUid } = this.#place;
    const [place, file] = await Promise.all([lstat(folder), lstat(join(folder, name))]);
    const age = this.#now() - file.mtimeMs;
    return (
      place.isDirectory() &&
      place.uid === ownerUid &&
      (place.mode & 0o777) === PROOF_FOLDER_MODE &&
      file.isFile() &&
      file.uid === ownerUid &&
      (file.mode & 0o022) === 0 &&
      file.nlink === 1 &&
      age <= OLDEST_MS &&
      age >= -AHEAD_MS
    );
  }
}
