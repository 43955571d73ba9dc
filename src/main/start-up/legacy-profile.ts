/** Files that builds under the product's former name left in the data folder get their current names, before anything reads them. */
import { existsSync } from 'node:fs';
import { copyFile, mkdir, readdir, rename, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { legacyOf } from '@tevu/contracts/legacy-names';
import { errorCode } from '@tevu/contracts/user-errors';
import { isMissingFileError } from '../../backend/core/atomic-files.ts';

const FORMER = legacyOf('tevu');
const BACKUP = 'renaming-former-files';

export interface ProfileRename {
  readonly renamed: readonly string[];
  readonly error: unknown;
}

type Rename = (from: string, to: string) => Promise<void>;
interface Pair {
  readonly former: string;
  readonly current: string;
}

/** All of them or none: a database must never part from the journal beside it. */
export const migrateLegacyProfileFiles = async (folder: string, move: Rename = rename): Promise<ProfileRename> => {
  const at = (name: string) => join(folder, name);
  const kept = (name: string) => join(folder, BACKUP, name);
  let pairs: readonly Pair[] = [];
  try {
    pairs = await formerFiles(folder);
    if (pairs.length === 0) return { renamed: [], error: null };
    await mkdir(join(folder, BACKUP), { recursive: true, mode: 0o700 });
    for (const { former } of pairs) await copyFile(at(former), kept(former));
    for (const { former, current } of pairs) await move(at(former), at(current));
    await rm(join(folder, BACKUP), { recursive: true });
    return { renamed: pairs.map(({ current }) => current), error: null };
  } catch (error) {
    try {
      for (const { former, current } of pairs.toReversed()) {
        if (!existsSync(at(former)) && existsSync(at(current))) await rename(at(current), at(former));
        if (!existsSync(at(former)) && existsSync(kept(former))) await copyFile(kept(former), at(former));
      }
      await rm(join(folder, BACKUP), { recursive: true, force: true });
      return { renamed: [], error };
    } catch (failedReturn) {
      return { renamed: [], error: failedReturn };
    }
  }
};

/** Without those whose current file is there already: it is the newer one. */
const formerFiles = async (folder: string): Promise<Pair[]> => {
  const entries = await readdir(folder, { withFileTypes: true }).catch((failure) => {
    if (isMissingFileError(failure)) return [];
    throw failure;
  });
  return entries
    .filter((entry) => entry.isFile() && entry.name.startsWith(FORMER))
    .map(({ name }) => ({ former: name, current: name.replace(FORMER, 'tevu') }))
    .filter(({ current }) => !existsSync(join(folder, current)))
    .sort((one, other) => (one.former < other.former ? -1 : 1));
};

/** Without a path, which could name the person. */
export const profileMigrationWarning = (failure: unknown): string => {
  const name = failure instanceof Error ? failure.constructor.name : 'Error';
  const label = [name, errorCode(failure)].filter(Boolean).join(' ');
  return `Profile file migration failed (${label}). Tevu will open the current files and try again on the next launch.`;
};

/** The profiles of the embedded browser. */
export const migrateLegacyBrowserPartitions = async (userData: string): Promise<string[]> => {
  const folder = join(userData, 'Partitions');
  const names = await readdir(folder).catch(() => []);
  const moved: string[] = [];
  for (const former of names.filter((name) => name.startsWith(`${FORMER}-browser`))) {
    const current = former.replace(FORMER, 'tevu');
    if (existsSync(join(folder, current))) continue;
    await rename(join(folder, former), join(folder, current)).then(
      () => moved.push(current),
      () => {},
    );
  }
  return moved;
};
