import { join } from 'node:path';
import { schemeOrigin } from '@tevu/contracts/custom-schemes';
import type { PageWindow } from '@tevu/shell/page-window';
import type { Shell } from '@tevu/shell/shell';
import { openPath } from '@tevu/shell/system-opener';
import { createTevuLogger } from '../backend/core/logger.ts';
import type { Application, Desktop } from './application.ts';
import { applicationPages } from './pages/application-pages.ts';
import { contentPolicy } from './pages/content-policy.ts';
import { outsideImages } from './pages/outside-images.ts';
import { mainLogFolder } from './start-up/main-log.ts';
import { ChatWindows } from './windows/chat-windows.ts';
import { MainWindow } from './windows/main-window.ts';
import { MessageBoxes } from './windows/message-box.ts';
import { MAX_RELOADS } from './windows/page-recovery.ts';
import { WindowPlacement } from './windows/window-placement.ts';
import { WindowStyle } from './windows/window-style.ts';

const logger = createTevuLogger('windows');

export interface DesktopOptions {
  readonly shell: Shell;
  readonly pagesFolder: string;
  readonly signalOrigins: readonly string[];
}

/** Serves the application's pages and makes its windows, none of which is open yet. */
export const openDesktop = async (
  application: Application,
  { shell, pagesFolder, signalOrigins }: DesktopOptions,
): Promise<Desktop> => {
  const { build, events, folders, links, pages, services, shutDown } = application;
  const { schemes, windows } = shell;
  const messageBoxes = new MessageBoxes(windows);
  const policy = contentPolicy({ isPackaged: build.isPackaged, transferOrigin: schemes.transferOrigin, signalOrigins });
  const servePage = applicationPages(pagesFolder, policy);
  schemes.handle(schemeOrigin('app'), (request) => messageBoxes.respond(request) ?? servePage(request));
  schemes.handleOther(outsideImages);

  /** What keeps ending by itself needs a person; the log may tell them more, so the question stays after it was opened. */
  const askAfterFailure = async (window: PageWindow): Promise<void> => {
    const { translate } = services.preferences.language;
    const path = mainLogFolder(folders.logs);
    while (!window.isClosed && !shutDown.hasBegun) {
      const answer = await messageBoxes.ask({
        title: translate('window.rendererLoop.title'),
        detail: translate('window.rendererLoop.detail', { count: MAX_RELOADS, path }),
        buttons: [translate('window.rendererLoop.restart'), translate('window.rendererLoop.openLog')],
        over: window.normalBounds,
      });
      if (answer !== 1) return;
      await openPath(path).catch((failure) => logger.warn('The log folder did not open.', failure));
    }
  };

  const quitWithoutWindows = () => {
    if (mainWindow.current || chatWindows.targets.length > 0) return;
    if (!services.preferences.appBehavior.get().keepRunningInBackground) void shutDown.quit();
  };
  const mayClose = () => services.quitting.mayClose((mainWindow.current ? 1 : 0) + chatWindows.targets.length <= 1);
  const placement = new WindowPlacement(join(folders.userData, 'main-window.json'));
  await placement.restore();
  const style = new WindowStyle(services.preferences);
  const mainWindow = new MainWindow({
    windows,
    pages,
    placement,
    style,
    isQuitting: () => shutDown.hasBegun,
    onLoading: () => links.forgetPage(),
    mayClose,
    onClosed: quitWithoutWindows,
    askAfterFailure,
  });
  const chatWindows = new ChatWindows({
    windows,
    pages,
    style,
    mayClose,
    announce: (targets) => {
      events.send('app', 'chatWindows', [...targets]);
      quitWithoutWindows();
    },
  });
  return {
    shell,
    iconPath: join(pagesFolder, 'icon.svg'),
    mainWindow,
    chatWindows,
    messageBoxes,
    close: async () => {
      await placement.flush();
      await Promise.all(windows.all.map((window) => window.close()));
    },
  };
};
