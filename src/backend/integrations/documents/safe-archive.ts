import { Writable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { fromBufferPromise } from 'yauzl';

const MOST_ENTRIES = 10_000;
const MOST_BYTES = 200 * 1024 ** 2;

/** Fails for an archive that would fill the memory when it is unpacked, whatever it says of its sizes. */
export const assertSafeArchive = async (archive: Buffer): Promise<void> => {
  const zip = await fromBufferPromise(archive, { lazyEntries: true });
  if (zip.entryCount > MOST_ENTRIES) throw new Error('The archive has too many files.');
  let bytes = 0;
  const measure = () =>
    new Writable({
      write: (chunk: Buffer, _encoding, done) => {
        bytes += chunk.length;
        done(bytes > MOST_BYTES ? new Error('The archive is too large.') : null);
      },
    });
  for await (const entry of zip.eachEntry())
    if (!entry.fileName.endsWith('/')) await pipeline(await zip.openReadStreamPromise(entry), measure());
};
