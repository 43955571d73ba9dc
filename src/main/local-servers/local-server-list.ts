import { readFile } from 'node:fs/promises';
import {
  anyText,
  type Decoder,
  decoder,
  identifier,
  list,
  literal,
  nullable,
  record,
  type TypeOf,
  time,
} from '@tevu/contracts/decoder-kit';
import { sourceText } from '@tevu/i18n/source-text';
import { isMissingFileError, setAsideDamagedFile, writeJsonFileAtomically } from '../../backend/core/atomic-files.ts';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { createTevuLogger } from '../../backend/core/logger.ts';

const logger = createTevuLogger('local-servers');
export const LOCAL_SERVER_LIMIT = 5;

const entry = record({
  id: identifier,
  name: anyText,
  createdAt: time,
  encryptedSecret: anyText,
  /** Null until the server has started once. */
  serverId: nullable(identifier),
  fingerprint: nullable(anyText),
  publicKey: nullable(anyText),
});
export interface LocalServerEntry extends Readonly<TypeOf<typeof entry>> {}
const decodeFile: Decoder<{ servers: LocalServerEntry[] }> = decoder(
  record({ version: literal(1), servers: list(entry) }),
  'Invalid list of local servers.',
);

/** The further servers that this installation runs, kept in a file. */
export class LocalServerList {
  readonly #path: string;
  #entries: readonly LocalServerEntry[] = [];
  #writes: Promise<unknown> = Promise.resolve();

  constructor(path: string) {
    this.#path = path;
  }

  get entries(): readonly LocalServerEntry[] {
    return this.#entries;
  }

  async load(): Promise<void> {
    try {
      this.#entries = decodeFile(JSON.parse(await readFile(this.#path, 'utf8'))).servers;
    } catch (failure) {
      if (isMissingFileError(failure)) return;
      logger.error('The list of local servers is damaged and was set aside.', failure);
      await runCauseEffect(setAsideDamagedFile(this.#path));
    }
  }

  add(added: LocalServerEntry): Promise<void> {
    return this.#write((entries) => {
      if (entries.length >= LOCAL_SERVER_LIMIT) throw limitReached();
      return [...entries, added];
    });
  }
  change(id: string, facts: Partial<LocalServerEntry>): Promise<void> {
    return this.#write((entries) => entries.map((one) => (one.id === id ? { ...one, ...facts } : one)));
  }
  remove(id: string): Promise<void> {
    return this.#write((entries) => entries.filter((one) => one.id !== id));
  }

  #write(edit: (entries: readonly LocalServerEntry[]) => readonly LocalServerEntry[]): Promise<void> {
    const written = this.#writes.then(async () => {
      const servers = edit(this.#entries);
      await runCauseEffect(writeJsonFileAtomically(this.#path, { version: 1, servers }, { createDirectory: true }));
      this.#entries = servers;
    });
    this.#writes = written.catch(() => {});
    return written;
  }
}

export const limitReached = (): Error => new Error(sourceText('error.remote.localServerLimit', { limit: LOCAL_SERVER_LIMIT }));
