import { schemeOrigin } from '@tevu/contracts/custom-schemes';
import { safeBrowserUrl } from '@tevu/contracts/external-links';
import type { InviteLinkOptions } from '@tevu/contracts/invitation-links';
import { BrowserStartError } from '@tevu/shell/chromium';
import type { InstanceLock } from '@tevu/shell/instance-lock';
import type { Page } from '@tevu/shell/page';
import type { LeaveAttempt, PageRequest, Shell } from '@tevu/shell/shell';
import { runCauseEffect } from '../backend/core/effect-boundary.ts';
import { legacyEnvValue } from '../backend/core/environment.ts';
import { createTevuLogger } from '../backend/core/logger.ts';
import { logDroppedEntries } from '../backend/core/logging/dropped-entries.ts';
import { createSafeStorageCipher } from '../backend/core/sealed-secrets.ts';
import { renameLegacyMcpServerIds } from '../backend/database/legacy-mcp-servers.ts';
import { DamagedDatabaseError } from '../backend/database/storage-failures.ts';
import type { Application } from './application.ts';
import type { BuildInfo } from './build-info.ts';
import type { ApplicationFolders } from './folders.ts';
import { PageDirectory } from './ipc/page-directory.ts';
import { PageEvents } from './ipc/page-events.ts';
import { RequestDoor } from './ipc/requests.ts';
import { findDeepLink, parseDeepLink } from './life-cycle/deep-links.ts';
import { LinkDelivery } from './life-cycle/link-delivery.ts';
import { ShutDown } from './life-cycle/shut-down.ts';
import { Teardown } from './life-cycle/teardown.ts';
import { openDesktop } from './open-desktop.ts';
import { createServices, registerAreas } from './services.ts';
import { tellFailedStart } from './start-up/failed-start.ts';
import { openKeyring } from './start-up/keyring.ts';
import type { Graphics } from './start-up/linux-graphics.ts';
import { TeamApi } from './team-api/team-api.ts';
import type { Notice } from './windows/message-box.ts';

const logger = createTevuLogger('application');

const NEVER = new Promise<never>(() => {});

export interface ApplicationStart {
  readonly build: BuildInfo;
  readonly folders: ApplicationFolders;
  readonly graphics: Graphics;
  /** The folder of the built pages. */
  readonly pagesFolder: string;
  readonly launchArguments: readonly string[];
  readonly lock: InstanceLock;
  /** On its way while the services are built. */
  readonly shell: Promise<Shell>;
  readonly signalOrigins: readonly string[];
}

/** How the browser and the system reach the running application. */
export interface RunningApplication {
  readonly answer: (request: PageRequest) => unknown;
  readonly leave: (attempt: LeaveAttempt) => void;
  readonly quit: () => void;
}

export const runApplication = (start: ApplicationStart): RunningApplication => {
  const { build, folders, lock } = start;
  const report = (sentence: string) => (failure: unknown) => logger.error(sentence, failure);
  logDroppedEntries(logger);

  const { keyring, answered: keyringAnswered } = openKeyring(folders.userData);
  const pages = new PageDirectory();
  const started = Promise.withResolvers<void>();
  let hasStarted = false;
  const desktop = start.shell.then((shell) => openDesktop(application, { ...start, shell }));
  const application: Application = {
    build,
    folders,
    serverMode: null,
    localServer: null,
    pages,
    services: createServices(() => application),
    // Without one the start fails, and whoever still waits for it ends with the process.
    desktop: desktop.catch(() => NEVER),
    door: new RequestDoor<Page>({
      isTrusted: ({ window, isMainFrame, origin }) => isMainFrame && origin === schemeOrigin('app') && pages.has(window),
      callersOf: (page) => pages.rolesOf(page),
      shownServerId: (page) => pages.ownChatOf(page)?.serverId ?? application.services.servers.activeId,
      observe: (call) => application.services.performanceTrace.record({ kind: 'ipc', ...call }),
    }),
    api: new TeamApi(() => application.services),
    events: new PageEvents(pages),
    links: new LinkDelivery({
      present: () => present(),
      send: (link) =>
        link.kind === 'invite'
          ? application.events.send('servers', 'invite', link.url)
          : application.events.send('plugins', 'openListing', link.slug),
    }),
    secrets: createSafeStorageCipher({ userDataPath: folders.userData, keyring }),
    teardown: new Teardown(),
    shutDown: new ShutDown({
      steps: [
        () => lock.refuseLaunches(),
        () => start.graphics.end(),
        async () => {
          const opened = await desktop.catch(() => null);
          await opened?.close();
        },
        () => application.door.stop(),
        () => application.teardown.runAll(),
        async () => {
          const shell = await start.shell.catch(() => null);
          await shell?.stop();
        },
        () => lock.release(),
      ],
    }),
    whenStarted: (work) => void started.promise.then(work).catch(report('Work that began with the application failed.')),
  };

  const present = () =>
    void application.desktop.then(({ mainWindow }) => mainWindow.present()).catch(report('The main window did not open.'));

  const open = async (): Promise<void> => {
    await runCauseEffect(application.services.preferences.load);
    await openDatabase(application);
    registerAreas(application);
    await runCauseEffect(application.services.agentService.open);
    await keyringAnswered;
    try {
      application.door.assertComplete();
    } catch (failure) {
      logger.error('Some methods of the pages have no handler.', failure);
    }
    const { mainWindow } = await application.desktop;
    start.graphics.begin();
    await mainWindow.ensure();
    // one careless service must not take the others and their agents along
    process.on('uncaughtException', report('Something failed that nobody had expected.'));
    hasStarted = true;
    started.resolve();
    logger.info('The application has started.', { milliseconds: Math.round(performance.now()) });
  };

  const accountAddress = URL.parse(legacyEnvValue('TEVU_AUTH_API_URL') ?? '');
  const linkOptions: InviteLinkOptions = {
    allowLocalDevelopmentApiUrl: !build.isPackaged,
    selfHostedApiOrigin: accountAddress?.origin ?? null,
  };
  const followLink = (launchArguments: readonly string[]): void => {
    const link = findDeepLink(launchArguments, linkOptions);
    if (link) application.links.accept(link);
  };
  followLink(start.launchArguments);
  lock.onLaunch((launch) => {
    followLink(launch.arguments);
    if (hasStarted) present();
  });

  Promise.race([open(), desktop.then(() => NEVER)]).catch(async (failure) => {
    const isExplained = failure instanceof BrowserStartError || failure instanceof DamagedDatabaseError;
    logger.error('The application could not start.', isExplained ? failure.message : failure);
    const opened = await desktop.catch(() => null);
    await tellFailedStart({
      failure,
      userData: folders.userData,
      translate: application.services.preferences.language.translate,
      messageBoxes: opened?.messageBoxes ?? null,
    }).catch(report('Nobody could be told.'));
    await application.shutDown.quit(1);
  });
  start.shell.then(
    async (shell) => {
      const end = await shell.ended;
      if (end.isExpected) return;
      logger.error('The browser that draws the windows ended.', end);
      await application.shutDown.quit(1);
    },
    () => {},
  );

  return {
    answer: ({ page, document, channel, values }) =>
      application.door.answer({ window: page, isMainFrame: true, origin: document.origin }, channel, values),
    leave: ({ address, userGesture }) => {
      if (!userGesture) return;
      const link = parseDeepLink(address, linkOptions);
      const outside = safeBrowserUrl(address);
      if (link) application.links.accept(link);
      else if (outside !== null)
        application.services.externalLinks.opener.open(outside).catch(report('The address was not opened.'));
    },
    quit: () => void application.shutDown.quit(),
  };
};

/** An update of the application may have to work through years of chats first; the person sees that it does. */
const openDatabase = async ({ desktop, services }: Application): Promise<void> => {
  const { translate } = services.preferences.language;
  const notice: { shown?: Promise<Notice> } = {};
  const show = async (): Promise<Notice> => {
    const { messageBoxes } = await desktop;
    return messageBoxes.tell({ title: translate('startup.upgradeTitle'), detail: translate('startup.upgradeBody') });
  };
  const upgrade = services.database.initialize((progress) => {
    notice.shown ??= show();
    if (progress.step !== 'migrate') return;
    void notice.shown.then(({ advance }) => advance(progress.version / progress.latest));
  });
  await runCauseEffect(upgrade);
  renameLegacyMcpServerIds(services.database.connection);
  const shown = await notice.shown;
  await shown?.close();
};
