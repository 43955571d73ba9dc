import { randomUUID } from 'node:crypto';
import { constants } from 'node:fs';
import { chmod, lstat, mkdir, open, realpath, rename, rm, stat } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path';

const LARGEST_FILE = 5 * 1024 * 1024;
const KEPT_FILES = 5;

interface AuditOptions {
  /** Folders that agents write to: the file may lie in none of them. */
  readonly forbiddenRoots: readonly string[];
  /** The file makes room for a new one from this size on. */
  readonly maxBytes?: number;
  /** Older files that stay. */
  readonly keep?: number;
}

/** Follows every link on the way, and takes what does not exist yet as it is written. */
export const resolvedPath = async (path: string): Promise<string> => {
  const whole = resolve(path);
  for (let place = whole, missing = ''; ; ) {
    try {
      return join(await realpath(place), missing);
    } catch {
      if (dirname(place) === place) return whole;
      missing = join(basename(place), missing);
      place = dirname(place);
    }
  }
};

const isWithin = (path: string, folder: string): boolean => {
  const way = relative(folder, path);
  return way === '' || !(isAbsolute(way) || way === '..' || way.startsWith(`..${sep}`));
};

/** What agents changed with the application's own tools: a line when an action begins and one when it ends. */
export class ActionAudit {
  readonly #path: string;
  readonly #maxBytes: number;
  readonly #keep: number;
  /** One line after the other. */
  #last: Promise<void> = Promise.resolve();

  static async open(path: string, options: AuditOptions): Promise<ActionAudit> {
    if (!isAbsolute(path)) throw new Error('the audit path must be absolute');
    const place = await resolvedPath(path);
    for (const root of options.forbiddenRoots) {
      if (isWithin(place, await resolvedPath(root))) throw new Error("the audit path must be outside the agents' folders");
    }
    return new ActionAudit(path, options);
  }

  private constructor(path: string, { maxBytes = LARGEST_FILE, keep = KEPT_FILES }: AuditOptions) {
    this.#path = path;
    this.#maxBytes = maxBytes;
    this.#keep = Math.max(1, keep);
  }

  /** Answers once the line is on the disk. */
  async begin(entry: object): Promise<string> {
    const id = randomUUID();
    await this.#append({ id, phase: 'begin', ...entry });
    return id;
  }

  finish(id: string, patch: object): Promise<void> {
    return this.#append({ id, phase: 'final', at: new Date().toISOString(), ...patch });
  }

  #append(record: object): Promise<void> {
    const written = this.#last.then(() => this.#write(`${JSON.stringify(record)}\n`));
    this.#last = written.catch(() => {});
    return written;
  }

  async #write(line: string): Promise<void> {
    const folder = dirname(this.#path);
    await mkdir(folder, { recursive: true, mode: 0o700 });
    if ((await lstat(folder)).isSymbolicLink()) throw new Error('the audit folder is a link');
    await chmod(folder, 0o700);
    await this.#rotate();
    const { O_APPEND, O_CREAT, O_NOFOLLOW = 0, O_NONBLOCK = 0, O_WRONLY } = constants;
    const file = await open(this.#path, O_APPEND | O_CREAT | O_NOFOLLOW | O_NONBLOCK | O_WRONLY, 0o600);
    try {
      if (!(await file.stat()).isFile()) throw new Error('the audit path is not a file');
      await file.chmod(0o600);
      await file.appendFile(line);
      await file.datasync();
    } finally {
      await file.close();
    }
  }

  async #rotate(): Promise<void> {
    const size = await stat(this.#path).then(
      (found) => found.size,
      () => 0,
    );
    if (size < this.#maxBytes) return;
    const older = (number: number): string => `${this.#path}.${number}`;
    await rm(older(this.#keep), { force: true });
    for (let number = this.#keep - 1; number >= 1; number -= 1) {
      await rename(older(number), older(number + 1)).catch(() => {});
    }
    await rename(this.#path, older(1));
  }
}
