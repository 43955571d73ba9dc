import type { FileTarget } from '../message-scope.tsx';
import { fileReferenceName, isFileReference } from './file-references.ts';

const drive = /^[A-Za-z]:[/\\]/;
const scheme = /^[A-Za-z][A-Za-z0-9+.-]*:/;
const placeInFile = /:\d+(?::\d+)?$/;
const separator = /[/\\]/;

/** The trimmed path when a text can name a file of the workspace. */
export const workspaceFileTarget = (text: string): string | undefined => {
  const path = text.trim();
  if (path === '' || path.startsWith('#') || /[\0\r\n]/.test(path)) return undefined;
  if (drive.test(path) || (placeInFile.test(path) && isFileReference(path))) return path;
  return scheme.test(path) ? undefined : path;
};

/** The person's shared folder, as agents write it: from its own name on, or whole. */
const sharedFolder = /^(?:(?:~[/\\])?Tevu[/\\])?Shared[/\\](.+)$/;
const absoluteSharedFolder = /^(?:[A-Za-z]:|~)?[/\\](?:.*[/\\])?Tevu[/\\]Shared[/\\](.+)$/;

/** The form in which a path in the shared folder is opened, or nothing when it lies elsewhere. */
export const sharedFileTarget = (text: string): string | undefined => {
  const path = text.trim();
  if (/[\0\r\n]/.test(path) || /(?:^|[/\\])\.\.(?:[/\\]|$)/.test(path)) return undefined;
  return sharedFolder.test(path) || absoluteSharedFolder.test(path) ? path : undefined;
};

/** The path that a link opens when it names a file of this computer and no page of the web. */
export const localFileTarget = (text: string): string | undefined => {
  const target = text.trim();
  if (target.startsWith('//')) return undefined;
  const path = workspaceFileTarget(target);
  if (path === undefined) return undefined;
  return sharedFileTarget(path) ?? (separator.test(path) || isFileReference(path) ? path : undefined);
};

const decoded = (target: string): string => {
  try {
    return decodeURIComponent(target);
  } catch {
    return target;
  }
};

export const linkFileTarget = (target: string): FileTarget | undefined => {
  const path = localFileTarget(target.replace(/^file:\/\/(?=\/)/i, ''));
  if (path === undefined) return undefined;
  return { kind: sharedFileTarget(path) === undefined ? 'workspace' : 'shared', path: decoded(path) };
};

const folderInCode = /`([^`\r\n]*[/\\])`/g;

/** The one folder that a text names in code: files named without a folder lie in it. Several folders are none. */
export const messageFileDirectory = (text: string): FileTarget | undefined => {
  const folders = new Map<string, FileTarget>();
  for (const [, written = ''] of text.matchAll(folderInCode)) {
    const path = written.trim();
    if (sharedFileTarget(`${path}file`) !== undefined) folders.set(path, { kind: 'shared', path });
    else if (workspaceFileTarget(`${path}file`) !== undefined) folders.set(path, { kind: 'workspace', path });
    if (folders.size > 1) return undefined;
  }
  return folders.values().next().value;
};

const explicitName = /^[^/\\]+\.[A-Za-z0-9][A-Za-z0-9_-]{0,15}$/;
const rooted = /^(?:~?[/\\]|[A-Za-z]:[/\\])/;

/** The file that a piece of code names, in the folder that the text around it named. */
export const mentionedFileTarget = (code: string, folder: FileTarget | undefined): FileTarget | undefined => {
  const text = code.trim();
  const isExplicit = separator.test(text) && explicitName.test(fileReferenceName(text));
  if (!isExplicit && !isFileReference(text)) return undefined;
  const path = workspaceFileTarget(text);
  if (path === undefined) return undefined;
  if (sharedFileTarget(path) !== undefined) return { kind: 'shared', path };
  if (folder === undefined || rooted.test(path)) return { kind: 'workspace', path };
  const between = folder.path.includes('\\') && !folder.path.includes('/') ? '\\' : '/';
  return { kind: folder.kind, path: folder.path.replace(/[/\\]+$/, '') + between + path };
};

const pictureName = /\.(?:png|jpe?g|gif|webp|avif)$/i;
export const isPictureFile = (target: FileTarget): boolean => pictureName.test(fileReferenceName(target.path));

export const sameFile = (a: FileTarget | undefined, b: FileTarget | undefined): boolean =>
  a?.path === b?.path && a?.kind === b?.kind;
