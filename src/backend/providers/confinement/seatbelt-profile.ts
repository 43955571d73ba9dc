/** The rules by which macOS confines a process. Of all rules that match an operation, the last one decides. */
import { join } from 'node:path';

export interface SeatbeltPaths {
  readonly writable: readonly string[];
  readonly protected: readonly string[];
  readonly protectedInProjects: { readonly folders: readonly string[]; readonly names: readonly string[] } | null;
  readonly writableContents: readonly string[];
  readonly lockFolders: readonly string[];
  readonly home: string;
  /** A path under every name that the system may know it by. */
  readonly realPaths: (path: string) => readonly string[];
}

const DEVICES = ['/dev/null', '/dev/zero', '/dev/tty', '/dev/ptmx', '/dev/dtracehelper'];

const quoted = (text: string): string => `"${text.replace(/["\\]/g, '\\$&')}"`;
const escaped = (text: string): string => text.replace(/[\\^$.*+?()[\]{}|/-]/g, '\\$&');
const rule = (what: string, operation: string, filters: readonly string[]): string[] =>
  filters.length === 0 ? [] : [`(${what} ${operation} ${filters.join(' ')})`];
const subpath = (path: string): string => `(subpath ${quoted(path)})`;
const literal = (path: string): string => `(literal ${quoted(path)})`;
/** A regular expression stands between quotes of its own, in which a backslash is itself. */
const regex = (pattern: string): string => `(regex #"${pattern.replaceAll('"', '\\"')}")`;

/** Without them macOS would ask the person for the music library as soon as a program looks around. */
export const mediaLibraryRules = ({
  allowed,
  home,
  realPaths,
}: Pick<SeatbeltPaths, 'home' | 'realPaths'> & { allowed: readonly string[] }) => {
  const widened = (paths: readonly string[]) => [...new Set(paths.flatMap(realPaths))];
  const folders = widened([join(home, 'Music'), join(home, 'Movies')]);
  const open = widened(allowed).filter((path) => folders.some((folder) => path === folder || path.startsWith(`${folder}/`)));
  return [
    ...['file-read*', 'file-write*'].flatMap((operation) => rule('deny', operation, folders.map(subpath))),
    ...['file-read*', 'file-write*'].flatMap((operation) => rule('allow', operation, open.map(subpath))),
  ];
};

export const seatbeltProfile = (paths: SeatbeltPaths): string => {
  const { home, protectedInProjects, realPaths } = paths;
  const widened = (given: readonly string[]) => [...new Set(given.flatMap(realPaths))];
  const writable = widened(paths.writable);
  const locks = widened(paths.lockFolders).map(literal);
  const names = protectedInProjects?.names.map(escaped).join('|') ?? '';
  const inProjects = names === '' ? [] : widened(protectedInProjects?.folders ?? []);
  const kept = [
    ...widened(paths.protected).flatMap((path) => [literal(path), subpath(path)]),
    ...inProjects.map((folder) => regex(`^${escaped(folder)}/(.*/)?(${names})(/|$)`)),
  ];
  return [
    '(version 1)',
    '(allow default)',
    '(deny file-write*)',
    ...rule('allow', 'file-write*', writable.map(subpath)),
    ...rule('allow', 'file-write-data', widened(paths.writableContents).map(literal)),
    ...rule('allow', 'file-write*', locks),
    ...(locks.length === 0
      ? []
      : [`(deny file-write-create (require-all (require-any ${locks.join(' ')}) (require-not (vnode-type DIRECTORY))))`]),
    ...rule('allow', 'file-write*', [...DEVICES.map(literal), regex('^/dev/ttys[0-9]+$'), regex('^/dev/fd/')]),
    ...mediaLibraryRules({ allowed: paths.writable, home, realPaths }),
    ...rule('deny', 'file-write*', kept),
    '',
  ].join('\n');
};
