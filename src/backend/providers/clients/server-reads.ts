/**
 * What agents may read while this computer is a server for a team: the home folder and the application's own folders are closed
 * to them, but for the places that an agent needs to work.
 */
import { accessSync, constants, type Dirent, readdirSync } from 'node:fs';
import { dirname, join, sep } from 'node:path';

export interface ServerReads {
  readonly closed: readonly string[];
  /** Places inside of the closed ones that stay readable. */
  readonly open: readonly string[];
  /** The folder that all agents share, and may write. */
  readonly sharedRoot: string;
}

interface ServerFolders {
  readonly home: string;
  /** The folder with the workspaces, which people open too. */
  readonly agentHome: string;
  readonly userData: string;
  readonly runtimeDirectory: string;
  readonly sharedRoot: string;
}
export const serverReadsFor = ({ home, agentHome, userData, runtimeDirectory, sharedRoot }: ServerFolders): ServerReads => ({
  closed: [home, userData, runtimeDirectory],
  // The keys of agents are not among them: an agent gets the folder with its own keys, and no other's.
  open: [
    ...[
      'Transfers',
      'local-skills',
      'provider-runtimes',
      'runtimes',
      'provider-state/github',
      'provider-state/claude-skill-plugins',
    ].map((path) => join(userData, path)),
    agentHome,
    ...['Downloads', '.agents/skills', '.gitconfig', '.config/git', '.local/bin', '.codex/tmp', '.codex/skills'].map((path) =>
      join(home, path),
    ),
  ],
  sharedRoot,
});

const isInside = (path: string, folder: string): boolean => path.startsWith(folder === dirname(folder) ? folder : folder + sep);
const isReadable = (path: string): boolean => {
  try {
    accessSync(path, constants.R_OK);
    return true;
  } catch {
    return false;
  }
};
const entriesOf = (folder: string): Dirent[] => {
  try {
    return readdirSync(folder, { withFileTypes: true });
  } catch {
    return [];
  }
};

/** A sandbox has its own; the computer's would show every process. */
const SYSTEM_FOLDERS = ['/proc', '/dev'];

/**
 * Everything around the closed places, as it is now. Nothing can be opened inside of a place that is closed by name, so a profile
 * names what may be read instead, and a folder on the way to a closed place is never named whole.
 */
export const readableAround = (closed: readonly string[], folder = '/'): string[] =>
  entriesOf(folder).flatMap((entry) => {
    const path = join(folder, entry.name);
    if (SYSTEM_FOLDERS.includes(path) || closed.includes(path) || entry.isSymbolicLink()) return [];
    if (closed.some((place) => isInside(place, path))) return readableAround(closed, path);
    return isReadable(path) ? [path] : [];
  });
