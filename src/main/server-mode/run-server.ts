/** Runs the application as the server of a team. No browser is needed. */
import { claimInstance } from '@tevu/shell/instance-lock';
import { createTevuLogger } from '../../backend/core/logger.ts';
import { buildInfo } from '../build-info.ts';
import type { ApplicationFolders } from '../folders.ts';
import { closeDataFolder } from '../start-up/closed-folder.ts';
import type { ServerMode } from './environment.ts';
import { openHeadless } from './open-headless.ts';

const logger = createTevuLogger('server');

/** Answers once members can reach the server; false when another Tevu has the folder. */
export const runServer = async (folders: ApplicationFolders, serverMode: ServerMode): Promise<boolean> => {
  const lock = await claimInstance(folders.userData, { arguments: [], workingDirectory: process.cwd() });
  if (!lock) return false;
  closeDataFolder(folders.userData);
  lock.onLaunch(() => logger.warn('Somebody opened Tevu with the data folder of this server, which has no windows.'));
  await openHeadless({ build: buildInfo(), folders, serverMode, localServer: null, released: () => lock.release() });
  return true;
};
