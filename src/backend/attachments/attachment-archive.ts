/** Several files saved as one. */
import { randomUUID } from 'node:crypto';
import { createWriteStream } from 'node:fs';
import { rename, rm } from 'node:fs/promises';
import { extname } from 'node:path';
import { Readable } from 'node:stream';
import { finished } from 'node:stream/promises';
import { safeFileName } from '@tevu/contracts/ipc-attachments';
import { ZipFile } from 'yazl';

export interface ArchiveEntry {
  readonly name: string;
  readonly size: number;
  readonly read: () => AsyncIterable<Uint8Array>;
}
export interface ArchiveLimits {
  readonly fileBytes: number;
  readonly totalBytes: number;
  readonly fileTooLarge: (name: string) => string;
  readonly totalTooLarge: string;
}

/** Names that differ in case only would overwrite each other where the archive is unpacked. */
const entryNamer = () => {
  const used = new Set<string>();
  return (name: string): string => {
    const plain = safeFileName(name) || 'attachment';
    const ending = extname(plain);
    let free = plain;
    for (let number = 2; used.has(free.toLowerCase()); number += 1) {
      free = `${plain.slice(0, plain.length - ending.length)} (${number})${ending}`;
    }
    used.add(free.toLowerCase());
    return free;
  };
};

/** Writes the archive as its entries are read, so that none of them is in memory as a whole. */
export const writeArchive = async (path: string, entries: readonly ArchiveEntry[], limits: ArchiveLimits): Promise<void> => {
  const { fileBytes, totalBytes, fileTooLarge, totalTooLarge } = limits;
  const temporary = `${path}.${randomUUID()}.tmp`;
  const nameOf = entryNamer();
  let total = 0;
  const assertRoom = (name: string, fileSize: number, added: number): void => {
    if (fileSize > fileBytes) throw new Error(fileTooLarge(name));
    if (total + added > totalBytes) throw new Error(totalTooLarge);
  };
  const measured = async function* ({ read }: ArchiveEntry, name: string) {
    let size = 0;
    for await (const chunk of read()) {
      size += chunk.length;
      assertRoom(name, size, chunk.length);
      total += chunk.length;
      yield chunk;
    }
  };
  const archive = new ZipFile();
  const output = createWriteStream(temporary, { flags: 'wx', mode: 0o600 });
  const written = finished(archive.outputStream.pipe(output));
  // Whoever fails first ends the other.
  written.catch(() => {});
  try {
    for (const entry of entries) {
      const name = nameOf(entry.name);
      assertRoom(name, entry.size, entry.size);
      const stream = Readable.from(measured(entry, name));
      archive.addReadStream(stream, `./${name}`, { compress: false });
      await Promise.race([finished(stream), written]);
    }
    archive.end();
    await written;
    await rename(temporary, path);
  } finally {
    output.destroy();
    await rm(temporary, { force: true });
  }
};
