import { chmodSync } from 'node:fs';
import { basename } from 'node:path';

/**
 * A data folder that was copied here or unpacked can be open to every user of the computer. One that somebody chose by another name
 * may hold more than the application's own files, and stays as it is.
 */
export const closeDataFolder = (folder: string): void => {
  if (basename(folder) !== 'Tevu') return;
  try {
    chmodSync(folder, 0o700);
  } catch {
    // Some file systems know no rights.
  }
};
