import { createHash } from 'node:crypto';
import { chmod, mkdir, readdir, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isMissingFileError } from '../core/atomic-files.ts';
import { createTevuLogger } from '../core/logger.ts';
import type { RemoteFile } from '../neighbours/joined-server-files.ts';
import { sanitizeName } from './file-names.ts';

const logger = createTevuLogger('attachments');
const LIFETIME_MS = 7 * 86_400_000;
const SWEEP_INTERVAL_MS = 86_400_000;

const digest = (text: string): string => createHash('sha256').update(text).digest('hex');

/**
 * Copies of files from joined servers that were opened on this computer, for the programs that show them. Each server has a
 * folder of its own, which goes when the person leaves the server; a file that nobody opened for a week goes too.
 */
export class RemoteFileCache {
  readonly #folder: string;
  #timer: NodeJS.Timeout | null = null;

  constructor({ folder }: { readonly folder: string }) {
    this.#folder = folder;
  }

  /** Cleans up now and once a day. */
  start(): void {
    this.#timer ??= setInterval(() => void this.sweep(), SWEEP_INTERVAL_MS).unref();
    void this.sweep();
  }

  dispose(): void {
    if (this.#timer !== null) clearInterval(this.#timer);
  }

  /** Answers where the copy lies. The same file has the same place each time. */
  async keep(serverId: string, fileId: string, { name, bytes }: RemoteFile): Promise<string> {
    const folder = join(this.#folder, digest(serverId), digest(fileId));
    await mkdir(folder, { recursive: true, mode: 0o700 });
    const path = join(folder, sanitizeName(name));
    await writeFile(path, bytes, { mode: 0o600 });
    await chmod(path, 0o600);
    return path;
  }

  /** Removes the copies of all other servers. */
  async keepServers(serverIds: readonly string[]): Promise<void> {
    const kept = new Set(serverIds.map(digest));
    await this.#attempt(async () => {
      for (const name of await readdir(this.#folder)) {
        if (!kept.has(name)) await rm(join(this.#folder, name), { recursive: true, force: true });
      }
    });
  }

  async sweep(now: number = Date.now()): Promise<void> {
    await this.#attempt(async () => {
      for (const file of await readdir(this.#folder, { recursive: true, withFileTypes: true })) {
        if (!file.isFile() || now - (await stat(join(file.parentPath, file.name))).mtimeMs < LIFETIME_MS) continue;
        await rm(file.parentPath, { recursive: true, force: true });
      }
    });
  }

  async #attempt(clean: () => Promise<void>): Promise<void> {
    try {
      await clean();
    } catch (failure) {
      // Nothing was kept yet.
      if (!isMissingFileError(failure)) logger.warn('Old copies of remote files could not be removed.', failure);
    }
  }
}
