import { constants, type Dirent } from 'node:fs';
import { chmod, copyFile, lstat, mkdir, readdir, readlink, realpath, symlink } from 'node:fs/promises';
import { dirname, isAbsolute, join, relative, resolve } from 'node:path';
import { isWithin } from '../../attachments/paths.ts';
import { isMissingFileError } from '../../core/atomic-files.ts';

/** What somebody else deletes meanwhile is not part of the copy. */
const unlessGone = async (work: Promise<unknown>): Promise<void> => {
  try {
    await work;
  } catch (failure) {
    if (!isMissingFileError(failure)) throw failure;
  }
};

/**
 * Copies what is in a folder into another one. Links to places in the folder lead to the same places in the copy, and all others
 * where they led.
 */
export const copyFolder = async (source: string, target: string): Promise<void> => {
  const realSource = await realpath(source);

  const wayInside = (folder: string, path: string): string | null =>
    path === folder || isWithin(folder, path) ? relative(folder, path) : null;

  const copyLink = async (from: string, to: string): Promise<void> => {
    const words = await readlink(from);
    const meant = resolve(dirname(from), words);
    const place = await realpath(meant).catch(() => null);
    const way = place === null ? wayInside(source, meant) : wayInside(realSource, place);
    const copied = join(target, way ?? '');
    await symlink(way === null ? words : isAbsolute(words) ? copied : relative(dirname(to), copied) || '.', to);
  };

  const copyEntry = async (entry: Dirent, from: string, to: string): Promise<void> => {
    if (entry.isSymbolicLink()) await copyLink(from, to);
    // Pipes and sockets belong to programs that run.
    else if (entry.isFile()) await copyFile(from, to, constants.COPYFILE_FICLONE);
  };

  const copyContent = async (from: string, to: string): Promise<void> => {
    const entries = await readdir(from, { withFileTypes: true });
    const [folders, others] = [entries.filter((entry) => entry.isDirectory()), entries.filter((entry) => !entry.isDirectory())];
    await Promise.all(others.map((entry) => unlessGone(copyEntry(entry, join(from, entry.name), join(to, entry.name)))));
    for (const { name } of folders) {
      const folder = join(to, name);
      await mkdir(folder);
      await unlessGone(copyContent(join(from, name), folder));
      // Last: a folder can be closed to writing.
      await unlessGone(lstat(join(from, name)).then(({ mode }) => chmod(folder, mode)));
    }
  };

  await copyContent(source, target);
};
