import { isAbsolute, relative, sep } from 'node:path';

/** Whether the path lies below the folder. Both must be real paths: a link could lead anywhere. */
export const isWithin = (folder: string, path: string): boolean => {
  const way = relative(folder, path);
  return way !== '' && way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way);
};
