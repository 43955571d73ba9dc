/** From the paths that agents and people write to the files that they mean. */
import type { Stats } from 'node:fs';
import { realpath, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { isAbsolute, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { sourceText } from '@tevu/i18n/source-text';
import { isMissingFileError } from '../core/atomic-files.ts';
import { withoutHome } from '../core/logger.ts';
import { isWithin, namesOtherComputer } from './paths.ts';

/** A path that names nothing within reach. Members of a team must not see where things lie on the host. */
export class WorkspacePathError extends Error {
  override readonly name = 'WorkspacePathError';
  readonly code: 'missing' | 'outside';
  readonly memberMessage: string;
  constructor(code: 'missing' | 'outside', message: string, inputPath: string) {
    super(message);
    this.code = code;
    this.memberMessage = sourceText('error.backend.workspacePathMissingForMember', { path: inputPath });
  }
}

/** Trimmed, with slashes, and without the form of a file address. */
const plainPath = (input: string): string => {
  const path = input.trim();
  if (!/^file:\/\//i.test(path) || !URL.canParse(path)) return path.replaceAll('\\', '/');
  try {
    return fileURLToPath(path).replaceAll('\\', '/');
  } catch {
    return path;
  }
};

const restBehind = (path: string, prefixes: readonly string[]): string | null => {
  const prefix = prefixes.find((one) => path.startsWith(one));
  return prefix === undefined ? null : path.slice(prefix.length);
};

export const sharedPathFromInput = (sharedRoot: string, inputPath: string): string => {
  const path = inputPath.replaceAll('\\', '/');
  const rest = restBehind(path, ['~/Tevu/Shared/', 'Tevu/Shared/', 'Shared/']);
  if (rest === null && isAbsolute(path)) return inputPath;
  return join(sharedRoot, rest ?? path);
};

/** Agents were called bots once. Models and old messages still write their folders that way. */
const workspaceFolders = (agentId: string): string[] => [
  `Tevu/Agents/${agentId}/`,
  `Tevu/Bots/${agentId.replace(/^agent-/, 'bot-')}/`,
];

export const workspacePathFromInput = (workspaceRoot: string, agentId: string, inputPath: string): string => {
  const path = plainPath(inputPath);
  const rest = restBehind(
    path,
    workspaceFolders(agentId).flatMap((folder) => [`~/${folder}`, folder]),
  );
  if (rest !== null) return join(workspaceRoot, rest);
  if (path.startsWith('~/')) return join(homedir(), path.slice(2));
  return isAbsolute(path) ? path : join(workspaceRoot, path);
};

/** "notes.md:12", "notes.md:12:5" and "notes.md#L12-18" name a place in notes.md. */
const LINE_LOCATION = /(?::\d{1,9}(?:[:-]\d{1,9})?|#L\d{1,9}(?:-L?\d{1,9})?)$/;
const withoutLines = (path: string): string => path.replace(LINE_LOCATION, '');

/** A workspace that was moved, or restored on another computer, is still written with its old place. */
const inMovedWorkspace = (workspaceRoot: string, agentId: string, path: string): string[] =>
  workspaceFolders(agentId).flatMap((folder) => {
    const at = path.indexOf(`/${folder}`);
    return at < 0 ? [] : join(workspaceRoot, path.slice(at + folder.length + 1));
  });

const decoded = (path: string): string => {
  try {
    return decodeURIComponent(path);
  } catch {
    return path;
  }
};

const realFile = async (path: string): Promise<string | null> => {
  try {
    return await realpath(path);
  } catch (failure) {
    if (isMissingFileError(failure) || (failure as NodeJS.ErrnoException).code === 'ENOTDIR') return null;
    throw failure;
  }
};

/** Newest first; null when no recorded path ends as the input says. */
export const findRecordedFile = async (
  inputPath: string,
  fileHistory: readonly string[],
  workspaceRoot?: string,
): Promise<string | null> => {
  const path = plainPath(inputPath);
  const parts = path.split('/').filter((part) => part !== '' && part !== '.');
  if (isAbsolute(path) || /^(?:~?\/|[a-z]:)/i.test(path) || parts.length === 0 || parts.includes('..')) return null;
  const suffix = parts.join('/');
  for (const ending of new Set([suffix, withoutLines(suffix)])) {
    for (const recorded of fileHistory.toReversed()) {
      if (!recorded.replaceAll('\\', '/').endsWith(`/${ending}`)) continue;
      const file = await realFile(recorded).catch(() => null);
      if (file === null || (workspaceRoot !== undefined && !isWithin(workspaceRoot, file))) continue;
      if ((await stat(file)).isFile()) return file;
    }
  }
  return null;
};

export interface WorkspaceFile {
  readonly workspaceRoot: string;
  readonly resolvedPath: string;
  readonly insideWorkspace: boolean;
  readonly metadata: Stats;
}
export interface WorkspaceLookup {
  /** What the agent read and wrote last, oldest first. */
  readonly fileHistory?: readonly string[];
  readonly allowOutside?: boolean;
  /** Also the workspace itself. */
  readonly allowRoot?: boolean;
}

/** Every link is followed before anything is said about where the file lies. */
export const resolveWorkspaceFile = async (
  { id, workspacePath }: { readonly id: string; readonly workspacePath: string },
  inputPath: string,
  { fileHistory = [], allowOutside = false, allowRoot = false }: WorkspaceLookup = {},
): Promise<WorkspaceFile> => {
  const workspaceRoot = await realpath(workspacePath);
  const path = workspacePathFromInput(workspacePath, id, inputPath);
  const spellings = [path, withoutLines(path), decoded(path), ...inMovedWorkspace(workspacePath, id, path)];
  const isNear = (place: string) => !namesOtherComputer(place, workspacePath);
  let resolvedPath: string | null = null;
  for (const spelling of new Set(spellings.filter(isNear))) resolvedPath ??= await realFile(spelling);
  resolvedPath ??= await findRecordedFile(inputPath, fileHistory.filter(isNear), allowOutside ? undefined : workspaceRoot);
  if (resolvedPath === null) {
    const places = { path: withoutHome(inputPath.trim()), root: withoutHome(workspacePath) };
    throw new WorkspacePathError('missing', sourceText('error.backend.workspacePathMissing', places), inputPath);
  }
  const insideWorkspace = isWithin(workspaceRoot, resolvedPath) || (allowRoot && resolvedPath === workspaceRoot);
  if (!insideWorkspace && !allowOutside) {
    const shown = withoutHome(plainPath(inputPath));
    throw new WorkspacePathError('outside', sourceText('error.backend.workspaceFileOutsideAt', { path: shown }), inputPath);
  }
  return { workspaceRoot, resolvedPath, insideWorkspace, metadata: await stat(resolvedPath) };
};
