/** Starts the application: first the browser, which takes longest, and the services while it starts. */
import { readFileSync } from 'node:fs';
import { schemeOrigin } from '@tevu/contracts/custom-schemes';
import { translateFor } from '@tevu/i18n/translate-for';
import { claimInstance } from '@tevu/shell/instance-lock';
import { hasDisplay, startShell } from '@tevu/shell/shell';
import { legacyEnvValue } from '../backend/core/environment.ts';
import { createTevuLogger } from '../backend/core/logger.ts';
import { buildInfo } from './build-info.ts';
import { type ApplicationFolders, applicationFolders } from './folders.ts';
import { stopStuckExitAfterLimit } from './life-cycle/stuck-exit.ts';
import { readSelfHostedSignalOrigin } from './pages/content-policy.ts';
import type { RunningApplication } from './run-application.ts';
import { removeClaudeCodeSessionEnvironment } from './start-up/agent-session-environment.ts';
import { closeDataFolder } from './start-up/closed-folder.ts';
import { migrateLegacyBrowserPartitions, migrateLegacyProfileFiles, profileMigrationWarning } from './start-up/legacy-profile.ts';
import { prepareGraphics } from './start-up/linux-graphics.ts';
import { writeMainLog } from './start-up/main-log.ts';

const logger = createTevuLogger('start');

export interface Bundles {
  /** The file with the script that runs in every page before its own code. */
  readonly bridgeScript: string;
  /** The folder of the built pages. */
  readonly pagesFolder: string;
}

export const start = async (bundles: Bundles): Promise<void> => {
  const launchArguments = process.argv.slice(2);
  const folders = applicationFolders(launchArguments);
  try {
    await startIn(folders, launchArguments, bundles);
  } catch (failure) {
    const { tellFailedStart } = await import('./start-up/failed-start.ts');
    await tellFailedStart({ failure, userData: folders.userData, translate: translateFor('en'), messageBoxes: null });
    process.exit(1);
  }
};

const startIn = async (
  folders: ApplicationFolders,
  launchArguments: readonly string[],
  { bridgeScript, pagesFolder }: Bundles,
): Promise<void> => {
  const build = buildInfo();
  const lock = await claimInstance(folders.userData, { arguments: launchArguments, workingDirectory: process.cwd() });
  if (!lock) process.exit(0);
  closeDataFolder(folders.userData);

  const running = Promise.withResolvers<RunningApplication>();
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) {
    process.on(signal, async () => {
      const application = await running.promise;
      application.quit();
    });
  }
  writeMainLog(folders.logs);
  stopStuckExitAfterLimit(folders.logs);
  removeClaudeCodeSessionEnvironment(process.env);
  if (!hasDisplay()) logger.info('There is no display, so the windows of Tevu stay invisible.');

  const graphics = prepareGraphics(folders, hasDisplay());
  const signalOrigins = readSignalOrigins();
  const debugPort = build.isPackaged ? undefined : process.env.TEVU_DEV_DEBUG_PORT;
  const shell = startShell({
    browser: process.env.TEVU_BROWSER ?? 'chromium',
    profile: folders.browser,
    windowClass: 'Tevu',
    pageOrigins: [schemeOrigin('app')],
    permissions: ['microphone', 'clipboard-write'],
    pageScript: readFileSync(bridgeScript, 'utf8'),
    reachableHosts: signalOrigins.map((origin) => new URL(origin).hostname),
    softwareDrawing: hasDisplay() && !graphics.hardwareAcceleration,
    developerTools: !build.isPackaged && process.env.TEVU_DEV_TOOLS === '1',
    debugPort: debugPort ? Number(debugPort) : null,
    onRequest: async (request) => {
      const application = await running.promise;
      return application.answer(request);
    },
    onLeave: async (attempt) => {
      const application = await running.promise;
      application.leave(attempt);
    },
    onOutput: graphics.hear,
    log: (message, cause) => logger.warn(message, cause),
  });

  // The application tells of it, in the person's language.
  shell.catch(() => {});

  const { runApplication } = await import('./run-application.ts');
  const migration = await migrateLegacyProfileFiles(folders.userData);
  if (migration.error) logger.warn(profileMigrationWarning(migration.error));
  await migrateLegacyBrowserPartitions(folders.userData);
  running.resolve(runApplication({ build, folders, graphics, launchArguments, lock, shell, signalOrigins, pagesFolder }));
};

/** Services besides the application's own to which its pages may connect. */
const readSignalOrigins = (): string[] => {
  try {
    const origin = readSelfHostedSignalOrigin(legacyEnvValue('TEVU_AUTH_API_URL'), legacyEnvValue('TEVU_REMOTE_SIGNAL_URL'));
    return origin === null ? [] : [origin];
  } catch (failure) {
    logger.error('Other computers cannot be reached through the account service.', failure);
    return [];
  }
};

/** Without windows, and so without a browser. */
export const startServer = async (...server: Parameters<typeof import('./server-mode/run-server.ts')['runServer']>) => {
  const { runServer } = await import('./server-mode/run-server.ts');
  return runServer(...server);
};
