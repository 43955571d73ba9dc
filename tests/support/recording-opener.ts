import { chmodSync, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { temporaryFolder } from '../../src/backend/core/testing/temporary-folder.ts';

/** Stands in for the system's opener, and keeps what it was asked to open. */
export const recordingOpener = async () => {
  const folder = await temporaryFolder();
  const list = join(folder, 'opened');
  writeFileSync(join(folder, 'xdg-open'), `#!/bin/sh\necho "$1" >> ${list}\n`);
  chmodSync(join(folder, 'xdg-open'), 0o755);
  return {
    environment: { PATH: `${folder}${delimiter}${process.env.PATH}` },
    /** Sorted: each address has an opener of its own, and a later one may be quicker. */
    opened: () => (existsSync(list) ? readFileSync(list, 'utf8').split('\n').slice(0, -1).sort() : []),
  };
};
