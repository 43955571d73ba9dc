import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { parseArgs } from 'node:util';

/** Where one installation keeps everything. */
export interface ApplicationFolders {
  readonly userData: string;
  readonly logs: string;
  /** Profile of the browser that draws the windows. */
  readonly browser: string;
  /** The `Tevu` folder, which a person opens too: workspaces of agents, shared files, downloads. */
  readonly home: string;
}

interface Places {
  readonly platform: NodeJS.Platform;
  readonly environment: NodeJS.ProcessEnv;
  readonly home: string;
}

const usualUserData = ({ platform, environment, home }: Places): string => {
  if (platform === 'win32') return join(environment.APPDATA || join(home, 'AppData', 'Roaming'), 'Tevu');
  if (platform === 'darwin') return join(home, 'Library', 'Application Support', 'Tevu');
  return join(environment.XDG_CONFIG_HOME || join(home, '.config'), 'Tevu');
};

/** The folder that `--user-data-dir` names. */
const chosenFolder = (launchArguments: readonly string[]): string | null => {
  const options = { 'user-data-dir': { type: 'string' } } as const;
  const { values } = parseArgs({ args: [...launchArguments], options, strict: false });
  const folder = values['user-data-dir'];
  return typeof folder === 'string' && folder !== '' ? folder : null;
};

/** A folder chosen on the command line holds all state of its installation, so that several can run side by side. */
export const applicationFolders = (
  launchArguments: readonly string[],
  places: Places = { platform: process.platform, environment: process.env, home: homedir() },
): ApplicationFolders => {
  const chosen = chosenFolder(launchArguments);
  const userData = chosen === null ? usualUserData(places) : resolve(chosen);
  return {
    userData,
    logs: join(userData, 'logs'),
    browser: join(userData, 'browser'),
    home: join(chosen === null ? places.home : userData, 'Tevu'),
  };
};
