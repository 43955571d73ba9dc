import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

/** The first of these programs that is on the path, by its name. */
export const findProgram = <Name extends string>(names: readonly Name[]): Name | null =>
  names.find((name) => (process.env.PATH ?? '').split(delimiter).some((folder) => isProgram(join(folder, name)))) ?? null;

const isProgram = (path: string): boolean => {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
};
