import { join } from 'node:path';
import type { Page } from '@tevu/shell/page';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { createSafeStorageCipher } from '../../backend/core/sealed-secrets.ts';
import { temporaryFolder } from '../../backend/core/testing/temporary-folder.ts';
import type { Application } from '../application.ts';
import { applicationFolders } from '../folders.ts';
import { PageDirectory } from '../ipc/page-directory.ts';
import { PageEvents } from '../ipc/page-events.ts';
import { RequestDoor } from '../ipc/requests.ts';
import { LinkDelivery } from '../life-cycle/link-delivery.ts';
import { ShutDown } from '../life-cycle/shut-down.ts';
import { Teardown } from '../life-cycle/teardown.ts';
import { createServices } from '../services.ts';
import { TeamApi } from '../team-api/team-api.ts';

/** The application as it is before its areas are connected: the database is open, and there is no window. */
export const freshApplication = async (): Promise<Application> => {
  const folder = await temporaryFolder();
  const pages = new PageDirectory();
  const application: Application = {
    build: { version: '1.0.0', commit: '', variant: 'dev', isPackaged: false },
    folders: applicationFolders(['--user-data-dir', join(folder, 'installation')]),
    pages,
    services: createServices(() => application),
    desktop: new Promise(() => {}),
    door: new RequestDoor<Page>({ isTrusted: () => false, callersOf: () => [], shownServerId: () => '' }),
    api: new TeamApi(() => application.services),
    events: new PageEvents(pages),
    links: new LinkDelivery({ present: () => {}, send: () => true }),
    secrets: createSafeStorageCipher({ userDataPath: folder, keyring: { isReady: () => true, key: () => null } }),
    teardown: new Teardown(),
    shutDown: new ShutDown({ steps: [] }),
    whenStarted: () => {},
  };
  await runCauseEffect(application.services.preferences.load);
  await runCauseEffect(application.services.database.initialize());
  return application;
};
