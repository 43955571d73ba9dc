/**
 * Remembers in a file which agent programs run. One that outlived the application, because it hung, still holds the sessions of
 * its agents: the next start ends it.
 */
import { readFile } from 'node:fs/promises';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { Effect } from 'effect';
import { isMissingFileError, writeJsonFileAtomically } from '../../core/atomic-files.ts';
import { createTevuLogger } from '../../core/logger.ts';
import { endForeignTree } from '../../core/processes/child-process.ts';
import { readProcessTable } from '../../core/processes/process-table.ts';

const logger = createTevuLogger('provider-processes');

interface Entry {
  readonly id: number;
  /** Another program may have the id by now. */
  readonly started: string;
}
const isEntry = (value: unknown): value is Entry =>
  isDynamicRecord(value) && Number.isSafeInteger(value.id) && Number(value.id) > 1 && isString(value.started);

/** Linux counts the start of a process from that of the computer. */
const readBootId = (): Promise<string> => readFile('/proc/sys/kernel/random/boot_id', 'utf8').catch(() => '');

export class LeftOverPrograms {
  readonly #file: string;
  #writing: Promise<void> = Promise.resolve();

  constructor(file: string) {
    this.#file = file;
  }

  /** Call it whenever a program came or went. */
  remember(ids: () => readonly number[]): void {
    this.#writing = this.#writing
      .then(() => this.#write(ids()))
      .catch((failure) => logger.warn('Running programs are not noted.', failure));
  }

  async #write(ids: readonly number[]): Promise<void> {
    const table = await readProcessTable();
    const programs = ids.flatMap((id) => {
      const started = table.get(id)?.started;
      return started === undefined ? [] : [{ id, started }];
    });
    await Effect.runPromise(
      writeJsonFileAtomically(this.#file, { boot: await readBootId(), programs }, { createDirectory: true }),
    );
  }

  /** Before this run starts its first program. */
  async end(): Promise<void> {
    try {
      const stored: unknown = JSON.parse(await readFile(this.#file, 'utf8'));
      if (!isDynamicRecord(stored) || !Array.isArray(stored.programs) || stored.boot !== (await readBootId())) return;
      const table = await readProcessTable();
      const left = stored.programs.filter(isEntry).filter(({ id, started }) => table.get(id)?.started === started);
      if (left.length === 0) return;
      logger.warn('Agent programs of an earlier run are ended.', { count: left.length });
      await Promise.all(left.map(({ id }) => endForeignTree(id)));
    } catch (failure) {
      if (!isMissingFileError(failure)) logger.warn('It is unknown whether programs of an earlier run are left.', failure);
    }
  }
}
