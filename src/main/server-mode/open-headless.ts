import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { createTevuLogger } from '../../backend/core/logger.ts';
import { logDroppedEntries } from '../../backend/core/logging/dropped-entries.ts';
import { createSafeStorageCipher } from '../../backend/core/sealed-secrets.ts';
import { renameLegacyMcpServerIds } from '../../backend/database/legacy-mcp-servers.ts';
import type { Application } from '../application.ts';
import { stopStuckExitAfterLimit } from '../life-cycle/stuck-exit.ts';
import { registerAreas } from '../services.ts';
import { removeClaudeCodeSessionEnvironment } from '../start-up/agent-session-environment.ts';
import { openKeyring } from '../start-up/keyring.ts';
import { writeMainLog } from '../start-up/main-log.ts';
import { headlessApplication } from './headless-application.ts';

const logger = createTevuLogger('server');

interface HeadlessStart extends Pick<Application, 'build' | 'folders' | 'localServer' | 'serverMode'> {
  /** Comes after everything else has ended. */
  readonly released: () => void;
}

/** Starts the application without windows. It ends the process when it cannot. Answers once members can reach it. */
export const openHeadless = async ({ released, ...start }: HeadlessStart): Promise<Application> => {
  const { logs, userData } = start.folders;
  writeMainLog(logs);
  stopStuckExitAfterLimit(logs);
  removeClaudeCodeSessionEnvironment(process.env);
  logDroppedEntries(logger);

  const { keyring, answered: keyringAnswered } = openKeyring(userData);
  const secrets = createSafeStorageCipher({ userDataPath: userData, keyring });
  const work: (() => unknown)[] = [];
  const whenStarted = (begin: () => unknown) => void work.push(begin);
  const application = headlessApplication({ ...start, secrets, whenStarted }, released);
  const { services, shutDown } = application;
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => void shutDown.quit());

  try {
    await runCauseEffect(services.preferences.load);
    await runCauseEffect(services.database.initialize());
    renameLegacyMcpServerIds(services.database.connection);
    registerAreas(application);
    await runCauseEffect(services.agentService.open);
    await keyringAnswered;
    await Promise.all(work.map((begin) => begin()));
    const { message, phase } = services.teamHost.status;
    if (phase !== 'online') throw new Error(message ?? 'The server is not online.');
  } catch (failure) {
    logger.error('The server could not start.', failure);
    await shutDown.quit(1);
  }
  process.on('uncaughtException', (failure) => logger.error('Something failed that nobody had expected.', failure));
  return application;
};
