import { readlinkSync, realpathSync } from 'node:fs';
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path';

/** Whether the path lies below the folder. Both must be real paths: a link could lead anywhere. */
export const isWithin = (folder: string, path: string): boolean => {
  const way = relative(folder, path);
  return way !== '' && way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
};

/**
 * Whether the path names another computer, and leads into none of the person's own folders there. Windows signs in at the first
 * look at such a path, which is enough to find out the password: agents must not choose where.
 */
export const namesOtherComputer = (path: string, ...ownFolders: readonly string[]): boolean =>
  /^[/\\]{2}/.test(path) && !ownFolders.some((folder) => folder === path || isWithin(folder, path));

const linkedPath = (path: string): string | null => {
  try {
    return resolve(dirname(path), readlinkSync(path));
  } catch {
    return null;
  }
};
const MOST_LINKS = 40;

/** The real place of a path, whose end need not exist yet; null when there is none. Writing to a link makes what it leads to. */
export const realPlace = (path: string, links = 0): string | null => {
  try {
    return realpathSync(path);
  } catch {
    const linked = linkedPath(path);
    if (linked !== null) return links < MOST_LINKS ? realPlace(linked, links + 1) : null;
    const parent = dirname(path);
    const place = parent === path ? null : realPlace(parent, links);
    return place === null ? null : join(place, basename(path));
  }
};
