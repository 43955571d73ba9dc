import type { Page } from '@tevu/shell/page';
import type { Application } from '../application.ts';
import { PageDirectory } from '../ipc/page-directory.ts';
import { PageEvents } from '../ipc/page-events.ts';
import { RequestDoor } from '../ipc/requests.ts';
import { LinkDelivery } from '../life-cycle/link-delivery.ts';
import { ShutDown } from '../life-cycle/shut-down.ts';
import { Teardown } from '../life-cycle/teardown.ts';
import { createServices } from '../services.ts';
import { TeamApi } from '../team-api/team-api.ts';

type Given = Pick<Application, 'build' | 'folders' | 'localServer' | 'secrets' | 'serverMode' | 'whenStarted'>;

/** The application as it is where no window ever opens. `released`: what comes after everything else has ended. */
export const headlessApplication = (given: Given, released: () => unknown = () => {}): Application => {
  const pages = new PageDirectory();
  const application: Application = {
    ...given,
    pages,
    services: createServices(() => application),
    desktop: new Promise(() => {}),
    door: new RequestDoor<Page>({ isTrusted: () => false, callersOf: () => [], shownServerId: () => '' }),
    api: new TeamApi(() => application.services),
    events: new PageEvents(pages),
    links: new LinkDelivery({ present: () => {}, send: () => true }),
    teardown: new Teardown(),
    shutDown: new ShutDown({ steps: [() => application.teardown.runAll(), released] }),
  };
  return application;
};
