import { copyFile, mkdir, rename } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { Worker } from 'node:worker_threads';
import type { Effect } from 'effect';
import { causeHelpers } from '../core/effect-boundary.ts';
import { createTevuLogger } from '../core/logger.ts';
import { StoredStateFailure } from '../core/stored-state-failure.ts';
import { startCheckpoints } from './checkpoints.ts';
import type { Connection } from './connection.ts';
import { DatabaseCore } from './database-core.ts';
import type { UpgradeProgress } from './schema/migrate.ts';
import { takesLongToOpen, upgradeInWorker } from './upgrade-in-worker.ts';

const logger = createTevuLogger('database');
const { io } = causeHelpers(StoredStateFailure);

/** The main database as the services of the main process share it. */
export class TevuDatabase extends DatabaseCore {
  #isUpgrading = false;
  #checkpoints: Worker | null = null;

  override get connection(): Connection {
    if (this.#isUpgrading) throw new Error('The database is being upgraded.');
    return super.connection;
  }

  /**
   * Opens the database before anything reads it. `onProgress` hears of an upgrade or a check that takes longer than a moment;
   * the main loop stays free meanwhile.
   */
  initialize(onProgress: (progress: UpgradeProgress) => void = () => {}): Effect.Effect<void, StoredStateFailure> {
    return io(async (signal) => {
      if (takesLongToOpen(this.userDataPath)) {
        this.#isUpgrading = true;
        try {
          await upgradeInWorker(this.options, onProgress, signal);
        } catch (failure) {
          // Opening it here tries again, and tells the caller what is wrong.
          logger.warn('The database could not be upgraded in a thread of its own.', failure);
        } finally {
          this.#isUpgrading = false;
        }
      }
      this.connection.row('SELECT 1');
      this.#checkpoints ??= startCheckpoints(this.userDataPath);
    });
  }

  override close(): void {
    void this.#checkpoints?.terminate();
    this.#checkpoints = null;
    super.close();
  }

  /** Keeps the content that a state file of an older build has before it is imported. */
  backupLegacyFile(path: string): Effect.Effect<void, StoredStateFailure> {
    return io(async () => {
      const folder = join(this.userDataPath, 'legacy-backup-v1');
      const target = join(folder, basename(path));
      await mkdir(folder, { recursive: true, mode: 0o700 });
      await copyFile(path, `${target}.partial`);
      await rename(`${target}.partial`, target);
    });
  }
}
