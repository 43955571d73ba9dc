/** Runs the application without windows, as the server of a team. No browser is needed. */
import { claimInstance } from '@tevu/shell/instance-lock';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { createTevuLogger } from '../../backend/core/logger.ts';
import { logDroppedEntries } from '../../backend/core/logging/dropped-entries.ts';
import { createSafeStorageCipher } from '../../backend/core/sealed-secrets.ts';
import { renameLegacyMcpServerIds } from '../../backend/database/legacy-mcp-servers.ts';
import { buildInfo } from '../build-info.ts';
import type { ApplicationFolders } from '../folders.ts';
import { stopStuckExitAfterLimit } from '../life-cycle/stuck-exit.ts';
import { registerAreas } from '../services.ts';
import { removeClaudeCodeSessionEnvironment } from '../start-up/agent-session-environment.ts';
import { closeDataFolder } from '../start-up/closed-folder.ts';
import { openKeyring } from '../start-up/keyring.ts';
import { writeMainLog } from '../start-up/main-log.ts';
import type { ServerMode } from './environment.ts';
import { headlessApplication } from './headless-application.ts';

const logger = createTevuLogger('server');

/** Answers once members can reach the server; false when another Tevu has the folder. */
export const runServer = async (folders: ApplicationFolders, serverMode: ServerMode): Promise<boolean> => {
  const lock = await claimInstance(folders.userData, { arguments: [], workingDirectory: process.cwd() });
  if (!lock) return false;
  closeDataFolder(folders.userData);
  writeMainLog(folders.logs);
  stopStuckExitAfterLimit(folders.logs);
  removeClaudeCodeSessionEnvironment(process.env);
  logDroppedEntries(logger);

  const { keyring, answered: keyringAnswered } = openKeyring(folders.userData);
  const work: (() => unknown)[] = [];
  const application = headlessApplication(
    {
      build: buildInfo(),
      folders,
      secrets: createSafeStorageCipher({ userDataPath: folders.userData, keyring }),
      serverMode,
      whenStarted: (begin) => void work.push(begin),
    },
    () => lock.release(),
  );
  const { services, shutDown } = application;
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => void shutDown.quit());
  lock.onLaunch(() => logger.warn('Somebody opened Tevu with the data folder of this server, which has no windows.'));

  try {
    await runCauseEffect(services.preferences.load);
    await runCauseEffect(services.database.initialize());
    renameLegacyMcpServerIds(services.database.connection);
    registerAreas(application);
    await runCauseEffect(services.agentService.open);
    await keyringAnswered;
    await Promise.all(work.map((begin) => begin()));
    if (services.teamHost.status.phase !== 'online')
      throw new Error(services.teamHost.status.message ?? 'The server is not online.');
  } catch (failure) {
    logger.error('The server could not start.', failure);
    await shutDown.quit(1);
  }
  process.on('uncaughtException', (failure) => logger.error('Something failed that nobody had expected.', failure));
  return true;
};
