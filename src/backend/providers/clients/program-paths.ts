/** Where agent programs are, beside the search path: the usual folders of installers and package managers. */
import { constants } from 'node:fs';
import { access, realpath, stat } from 'node:fs/promises';
import { posix, win32 } from 'node:path';

const DEFAULT_PATHEXT = '.COM;.EXE;.BAT;.CMD';
const runnableEndings = (pathExtensions: string | undefined): string[] =>
  (pathExtensions?.trim() || DEFAULT_PATHEXT).split(';').map((ending) => ending.trim().toLowerCase());

/** Whether Windows can start the file by its ending. */
export const isWindowsRunnable = (path: string, pathExtensions?: string): boolean => {
  const ending = /\.[^.\\/]*$/.exec(path)?.[0];
  return ending !== undefined && runnableEndings(pathExtensions).includes(ending.toLowerCase());
};

export const isExecutableFile = async (path: string): Promise<boolean> => {
  try {
    if (!(await stat(path)).isFile()) return false;
    if (process.platform === 'win32') return isWindowsRunnable(path, process.env.PATHEXT);
    await access(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
};

/** The files that a command could name, in the order of the search path. */
export const searchPathCandidates = (
  command: string,
  searchPath: string,
  platform: NodeJS.Platform = process.platform,
  pathExtensions: string | undefined = process.env.PATHEXT,
): string[] => {
  const isWindows = platform === 'win32';
  const { join, delimiter, isAbsolute } = isWindows ? win32 : posix;
  const names = isWindows ? runnableEndings(pathExtensions).map((ending) => command + ending) : [command];
  return searchPath
    .split(delimiter)
    .filter((folder) => isAbsolute(folder))
    .flatMap((folder) => names.map((name) => join(folder, name)));
};

/** Folders of version managers are left out: only their own shell set-up knows which version counts. */
export const posixFallbackPaths = (command: string, home: string, platform: NodeJS.Platform = process.platform): string[] => {
  const own: Readonly<Record<string, string>> = { claude: '.claude/local', opencode: '.opencode/bin', grok: '.grok/bin' };
  const pnpm = platform === 'darwin' ? 'Library/pnpm' : '.local/share/pnpm';
  const inHome = ['.local/bin', own[command], '.npm-global/bin', '.volta/bin', '.bun/bin', pnpm].filter(
    (folder) => folder !== undefined,
  );
  const shared = ['/opt/homebrew/bin', '/usr/local/bin', '/usr/bin'];
  return [...inHome.map((folder) => posix.join(home, folder)), ...shared].map((folder) => posix.join(folder, command));
};

export interface WindowsFolders {
  readonly LOCALAPPDATA?: string;
  readonly APPDATA?: string;
}
export const windowsFallbackPaths = (command: string, home: string, folders: WindowsFolders = process.env): string[] => {
  const local = folders.LOCALAPPDATA?.trim();
  const roaming = folders.APPDATA?.trim();
  const winget = `Microsoft\\WinGet\\Links\\${command}.exe`;
  const own: Readonly<Record<string, readonly (readonly [string | undefined, string])[]>> = {
    codex: [[local, 'Programs\\OpenAI\\Codex\\bin\\codex.exe']],
    claude: [[local, winget]],
    'cursor-agent': [[local, 'cursor-agent\\cursor-agent.cmd']],
    grok: [
      [home, '.grok\\bin\\grok.exe'],
      [local, winget],
    ],
    opencode: [
      [home, '.opencode\\bin\\opencode.exe'],
      [local, winget],
    ],
  };
  const places: readonly (readonly [string | undefined, string])[] = [
    ...(own[command] ?? []),
    [roaming, `npm\\${command}.cmd`],
    [home, `.local\\bin\\${command}.exe`],
    [home, `.bun\\bin\\${command}.exe`],
    [home, `.bun\\bin\\${command}.cmd`],
    [local, `pnpm\\${command}.exe`],
    [local, `pnpm\\${command}.cmd`],
  ];
  return places.flatMap(([folder, path]) => (folder ? [win32.join(folder, path)] : []));
};

const TARGETS: Readonly<Record<string, { readonly name: string; readonly architectures: readonly string[] }>> = {
  darwin: { name: 'mac', architectures: ['arm64', 'x64'] },
  linux: { name: 'linux', architectures: ['x64', 'arm64'] },
  win32: { name: 'win', architectures: ['x64'] },
};
/** The copy that comes with the application, or null where there is none for this computer. */
export const bundledProviderExecutable = (
  provider: string,
  platform: NodeJS.Platform = process.platform,
  architecture: string = process.arch,
  resources: string | null = null,
): string | null => {
  const target = TARGETS[platform];
  if (!target?.architectures.includes(architecture)) return null;
  const isWindows = platform === 'win32';
  const { join, resolve } = isWindows ? win32 : posix;
  const path = join(provider, target.name, architecture, 'bin', isWindows ? `${provider}.exe` : provider);
  return resources ? join(resources, path) : resolve('build', path);
};

/** Those that can be started, each file once, however many names lead to it. */
export const executableFiles = async (paths: readonly string[]): Promise<string[]> => {
  const files = await Promise.all(
    paths.map(async (path) => ((await isExecutableFile(path)) ? { path, file: await realpath(path).catch(() => path) } : null)),
  );
  const found = new Map<string, string>();
  for (const entry of files) if (entry && !found.has(entry.file)) found.set(entry.file, entry.path);
  return [...found.values()];
};
