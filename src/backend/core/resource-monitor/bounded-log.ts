import { appendFile, mkdir, readFile, stat } from 'node:fs/promises';
import { dirname } from 'node:path';
import { isMissingFileError, writeFileAtomically } from '../atomic-files.ts';
import { runCauseEffect } from '../effect-boundary.ts';

/** A file of JSON lines that drops its older half whenever it outgrows its limit. */
export class BoundedLog {
  readonly #path: string;
  readonly #maximumBytes: number;
  #last: Promise<void> = Promise.resolve();

  constructor(path: string, maximumBytes: number) {
    this.#path = path;
    this.#maximumBytes = maximumBytes;
  }

  /** Lines are written in the order in which they were given; one failed write does not stop the next. */
  append(records: readonly object[]): Promise<void> {
    const text = records.map((record) => `${JSON.stringify(record)}\n`).join('');
    const write = this.#last.then(() => this.#write(text));
    this.#last = write.catch(() => {});
    return write;
  }

  async lines(): Promise<string[]> {
    await this.#last;
    try {
      return (await readFile(this.#path, 'utf8')).split('\n');
    } catch (error) {
      if (isMissingFileError(error)) return [];
      throw error;
    }
  }

  async #write(text: string): Promise<void> {
    await mkdir(dirname(this.#path), { recursive: true, mode: 0o700 });
    await appendFile(this.#path, text, { mode: 0o600 });
    if ((await stat(this.#path)).size <= this.#maximumBytes) return;
    const content = await readFile(this.#path);
    const newer = content.subarray(content.length - Math.floor(this.#maximumBytes / 2));
    await runCauseEffect(writeFileAtomically(this.#path, newer.subarray(newer.indexOf('\n') + 1)));
  }
}
