import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { Chromium } from '@tevu/shell/chromium';
import { hasDisplay } from '@tevu/shell/has-display';
import { claimInstance, type InstanceLock } from '@tevu/shell/instance-lock';
import { legacyEnvValue } from '../../backend/core/environment.ts';
import { type ApplicationFolders, applicationFolders } from '../folders.ts';
import { removeClaudeCodeSessionEnvironment } from './agent-session-environment.ts';
import { closeDataFolder } from './closed-folder.ts';

export const WINDOW_CLASS = 'Tevu';
/** Notes of starts whose graphics failed. */
export const GRAPHICS_NOTES = { crashed: 'graphics-crash.json', unfinished: 'graphics-start.json' } as const;
/** Settings that change how the browser is started. */
const BROWSER_SETTINGS = ['TEVU_DISABLE_GPU', 'TEVU_AUTH_API_URL', 'TEVU_REMOTE_SIGNAL_URL'];

export interface FirstSteps {
  readonly launchArguments: readonly string[];
  readonly folders: ApplicationFolders;
  readonly lock: InstanceLock;
  /** Null when something unusual must be looked at before the browser starts. */
  readonly browser: Promise<Chromium> | null;
}

/**
 * Takes the data folder and starts the browser, for which everything else waits. This uses little code, so that a start from the
 * sources can do it before they are bundled. Ends the process when the application runs already.
 */
export const takeFirstSteps = async (launchArguments: readonly string[], isPackaged = false): Promise<FirstSteps> => {
  const folders = applicationFolders(launchArguments);
  const lock = await claimInstance(folders.userData, { arguments: launchArguments, workingDirectory: process.cwd() });
  if (!lock) process.exit(0);
  closeDataFolder(folders.userData);
  removeClaudeCodeSessionEnvironment(process.env);
  return { launchArguments, folders, lock, browser: isUsual(folders) ? startBrowser(folders, debugPortOf(isPackaged)) : null };
};

const isUsual = ({ userData }: ApplicationFolders): boolean =>
  BROWSER_SETTINGS.every((name) => legacyEnvValue(name) === undefined) &&
  Object.values(GRAPHICS_NOTES).every((note) => !existsSync(join(userData, note)));

/** A second way into the browser, for tests. */
export const debugPortOf = (isPackaged: boolean): number | null => {
  const port = isPackaged ? undefined : process.env.TEVU_DEV_DEBUG_PORT;
  return port ? Number(port) : null;
};

export const browserProgram = (): string => process.env.TEVU_BROWSER ?? 'chromium';

const startBrowser = ({ browser: profile }: ApplicationFolders, debugPort: number | null): Promise<Chromium> => {
  const browser = Chromium.start(browserProgram(), {
    profile,
    headless: !hasDisplay(),
    windowClass: WINDOW_CLASS,
    reachableHosts: [],
    debugPort,
  });
  // Whoever uses it hears of a failure.
  browser.catch(() => {});
  return browser;
};
