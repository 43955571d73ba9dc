/** What each approval level answers without asking the person. */
import { homedir } from 'node:os';
import { delimiter, dirname, join, relative, resolve, sep } from 'node:path';
import type { ApprovalKind, ApprovalMode } from '@tevu/contracts/ipc-approvals';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { namesOtherComputer, realPlace } from '../../attachments/paths.ts';

/** `tool`: one of the application's own tools asks. */
export type LevelKind = Exclude<ApprovalKind, 'delegation-budget'> | 'tool';

/** Files that programs read as soon as somebody opens a terminal or works in the folder, and that can make them run anything. */
const CONFIG_FILES = [
  '.bash_login',
  '.bash_profile',
  '.bashrc',
  '.envrc',
  '.gitconfig',
  '.mcp.json',
  '.npmrc',
  '.pnpmfile.cjs',
  '.pre-commit-config.yaml',
  '.profile',
  '.yarnrc',
  '.yarnrc.yml',
  '.zlogin',
  '.zprofile',
  '.zshenv',
  '.zshrc',
  'config.fish',
  'crontab',
  'lefthook.yml',
  'microsoft.powershell_profile.ps1',
  'profile.ps1',
];
const CONFIG_FOLDERS = [
  '.claude',
  '.codex',
  '.cursor',
  '.devcontainer',
  '.gemini',
  '.husky',
  '.idea',
  '.vscode',
  'autostart',
  'launchagents',
  'launchdaemons',
  'systemd',
];

export const isExecutableConfigPath = (path: string): boolean => {
  const parts = path
    .toLowerCase()
    .split(/[/\\]+/)
    .filter((part) => part !== '');
  const name = parts.at(-1) ?? '';
  return (
    CONFIG_FILES.includes(name) ||
    parts.slice(0, -1).some((folder) => CONFIG_FOLDERS.includes(folder)) ||
    parts.some((part, index) => part === '.git' && parts[index + 1] === 'hooks') ||
    (name === 'config' && parts.at(-2) === '.git')
  );
};

const pathsIn = (value: unknown): string[] => {
  if (isString(value)) return value.trim() === '' ? [] : [value];
  if (Array.isArray(value)) return value.flatMap(pathsIn);
  return isDynamicRecord(value) && isString(value.path) ? pathsIn(value.path) : [];
};

/** Every program names the paths of its request in its own way. */
export const namedPaths = (params: unknown): string[] =>
  isDynamicRecord(params)
    ? ['grantRoot', 'paths', 'path', 'file_path', 'filePath', 'locations'].flatMap((key) => pathsIn(params[key]))
    : [];

/** The files of a change. Older programs name them by the keys of a record. */
export const changedPaths = (params: unknown): string[] => {
  const changes = isDynamicRecord(params) && isDynamicRecord(params.fileChanges) ? Object.entries(params.fileChanges) : [];
  const moved = changes.flatMap(([path, change]) => [path, ...(isDynamicRecord(change) ? pathsIn(change.move_path) : [])]);
  return [...namedPaths(params), ...moved];
};

/** Whatever lies hidden in the home folder is read by some program, if not run. */
const isHiddenAtHome = (path: string): boolean => /^(?:\.(?!\.)|AppData[/\\])/i.test(relative(homedir(), path));
const WINDOWS_FOLDERS = ['SystemRoot', 'ProgramFiles', 'ProgramFiles(x86)', 'ProgramData'];
/** What lies there runs for everybody, or as soon as somebody calls a command by its name. */
const SYSTEM_FOLDERS: readonly string[] =
  process.platform === 'win32'
    ? WINDOWS_FOLDERS.flatMap((name) => process.env[name] ?? [])
    : ['/etc', '/usr', '/bin', '/sbin', '/lib', '/Library', '/System', '/var/spool/cron', '/private/etc', '/private/var/at'];
/** Their systems find a file by its name in any letters. */
const asFound = (path: string): string => (process.platform === 'linux' ? path : path.toLowerCase());
const isBelow = (path: string, folder: string): boolean => asFound(path).startsWith(asFound(folder) + sep);

const runsByName = (path: string): boolean => {
  const folder = asFound(dirname(path));
  const searched = (process.env.PATH ?? '').split(delimiter).filter((entry) => entry !== '');
  return (
    [...SYSTEM_FOLDERS, join(homedir(), 'bin')].some((system) => isBelow(path, system)) ||
    searched.some((entry) => asFound(resolve(entry)) === folder)
  );
};

/** A link hides what it leads to. */
const runsLater = (path: string): boolean =>
  [path, namesOtherComputer(path) ? null : realPlace(path)].some(
    (place) => place !== null && (isExecutableConfigPath(place) || isHiddenAtHome(place) || runsByName(place)),
  );

/** Writing what runs by itself later is as good as running it. So is writing nobody knows what. */
export const levelKind = (kind: Exclude<LevelKind, 'tool'>, params: unknown): LevelKind => {
  if (kind !== 'file-change') return kind;
  const paths = changedPaths(params);
  return paths.length === 0 || paths.some(runsLater) ? 'command' : kind;
};

export const approvalModeAnswers = (mode: ApprovalMode, kind: LevelKind, isWithinReach: boolean): boolean => {
  if (!isWithinReach || mode === 'ask') return false;
  return mode === 'full' || kind === 'file-change';
};
