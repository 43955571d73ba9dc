import { join } from 'node:path';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { createSafeStorageCipher } from '../../backend/core/sealed-secrets.ts';
import { temporaryFolder } from '../../backend/core/testing/temporary-folder.ts';
import type { Application } from '../application.ts';
import { applicationFolders } from '../folders.ts';
import { headlessApplication } from '../server-mode/headless-application.ts';

/** The application as it is before its areas are connected: the database is open, and there is no window. */
export const freshApplication = async (): Promise<Application> => {
  const folder = await temporaryFolder();
  const application = headlessApplication({
    build: { version: '1.0.0', commit: '', variant: 'dev', isPackaged: false },
    folders: applicationFolders(['--user-data-dir', join(folder, 'installation')]),
    secrets: createSafeStorageCipher({ userDataPath: folder, keyring: { isReady: () => true, key: () => null } }),
    serverMode: null,
    localServer: null,
    whenStarted: () => {},
  });
  await runCauseEffect(application.services.preferences.load);
  await runCauseEffect(application.services.database.initialize());
  return application;
};
