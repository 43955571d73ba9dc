/** What goes wrong with the file of a database, in words for a person: SQLite names only its own side of it. */
import { statfsSync } from 'node:fs';
import { dirname } from 'node:path';
import { sourceText } from '@tevu/i18n/source-text';

/** SQLite's codes for a file whose content is malformed, and for one that is no database. */
const DAMAGED = [11, 26];
const INPUT_OUTPUT = 10;
const FULL = 13;

const codeOf = (failure: unknown): number | null =>
  failure instanceof Error && 'errcode' in failure ? Number(failure.errcode) & 0xff : null;

export class DamagedDatabaseError extends Error {
  constructor(cause?: unknown) {
    super(sourceText('error.backend.databaseIntegrity'), { cause });
    this.name = 'DamagedDatabaseError';
  }
}

const hasNoRoom = (path: string | null): boolean => {
  try {
    return path !== null && statfsSync(dirname(path)).bavail === 0;
  } catch {
    return false;
  }
};

/** Any failure that is none of the file comes back as it was. */
export const explainStorageFailure = (failure: unknown, path: string | null): unknown => {
  const code = codeOf(failure);
  if (code !== null && DAMAGED.includes(code)) return new DamagedDatabaseError(failure);
  // On a full disk SQLite may fail in the files beside the database first, and then only tells of an input or output error.
  if (code === FULL || (code === INPUT_OUTPUT && hasNoRoom(path))) {
    return Object.assign(new Error(sourceText('error.kind.storage'), { cause: failure }), { code: 'ENOSPC' });
  }
  return failure;
};
