/** Where Claude's file tools would reach. Its sandbox confines commands only, so these are checked one by one. */
import { homedir, tmpdir } from 'node:os';
import { join, resolve, sep } from 'node:path';
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { realPaths } from '../../confinement/confine-spawn-target.ts';

export const WRITE_TOOLS = ['Write', 'Edit', 'MultiEdit', 'NotebookEdit'];
const SEARCH_TOOLS = ['Grep', 'Glob', 'LS'];
export const PRIVATE_READ_TOOLS = ['Read', 'NotebookRead', ...SEARCH_TOOLS];
export const MEDIA_TOOLS = [...PRIVATE_READ_TOOLS, ...WRITE_TOOLS];

export const holds = (folder: string, path: string): boolean =>
  path === folder || path.startsWith(folder.endsWith(sep) ? folder : folder + sep);

/** The path without links: a link inside of a folder can lead out of it. */
export const realPlace = (path: string): string => realPaths(path).at(-1) ?? path;

export const fileToolTarget = (path: string, cwd: string, home = homedir()): string =>
  resolve(cwd, /^~(?=$|[/\\])/.test(path) ? join(home, path.slice(1)) : path);

const pathIn = (tool: string, input: DynamicRecord): string | null => {
  const { file_path: file = input.notebook_path, path } = input;
  const given = SEARCH_TOOLS.includes(tool) ? path : file;
  return isString(given) && given !== '' ? given : null;
};

/** The file that a tool changes, when that is outside of the agent's folders and of those for temporary files. */
export const claudeWriteOutsideRoots = (tool: string, input: unknown, cwd: string, roots: readonly string[]): string | null => {
  if (!WRITE_TOOLS.includes(tool)) return null;
  const given = isDynamicRecord(input) ? pathIn(tool, input) : null;
  // Nobody knows where it would write.
  if (given === null) return cwd;
  const target = fileToolTarget(given, cwd);
  const open = [...roots, ...(process.platform === 'win32' ? [] : ['/tmp']), tmpdir()].map(realPlace);
  return open.some((folder) => holds(folder, realPlace(target))) ? null : target;
};

export const mediaToolPath = (tool: string, input: unknown, cwd: string): string | null => {
  const given = MEDIA_TOOLS.includes(tool) && isDynamicRecord(input) ? pathIn(tool, input) : null;
  return given === null ? null : fileToolTarget(given, cwd);
};

export interface ReadRules {
  readonly closed: readonly string[];
  readonly open: readonly string[];
}
const GLOB_LEAVES_ITS_FOLDER = /^[~/\\]|^[a-z]:|(?:^|[/\\])\.\.(?:[/\\]|$)|\{/i;
const PARENT_FOLDER = /(?:^|[/\\])\.\.(?:[/\\]|$)/;

/** Whether a reading tool reaches a place that is closed to the agent. A search reads all that is under its folder. */
export const claudeReadDenied = (
  tool: string,
  input: unknown,
  cwd: string,
  allowed: readonly string[],
  { closed, open }: ReadRules,
): boolean => {
  if (closed.length === 0 || !PRIVATE_READ_TOOLS.includes(tool) || !isDynamicRecord(input)) return false;
  const target = realPlace(fileToolTarget(pathIn(tool, input) ?? '.', cwd));
  const closedPlaces = [...closed, '/proc'].map(realPlace);
  const openPlaces = [...allowed, ...open].map(realPlace);
  const isOpen = (path: string) => openPlaces.some((place) => holds(place, path));
  const { pattern } = input;
  if (tool === 'Glob' && isString(pattern) && GLOB_LEAVES_ITS_FOLDER.test(pattern)) {
    const fixed = /^[^*?[]*/.exec(pattern)?.[0] ?? '';
    if (pattern.includes('{') || PARENT_FOLDER.test(pattern.slice(fixed.length))) return true;
    const start = realPlace(fileToolTarget(fixed, target));
    if (!isOpen(start) && closedPlaces.some((place) => holds(place, start) || holds(start, place))) return true;
  }
  if (isOpen(target)) return false;
  if (closedPlaces.some((place) => holds(place, target))) return true;
  return SEARCH_TOOLS.includes(tool) && closedPlaces.some((place) => holds(target, place));
};
