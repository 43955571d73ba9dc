import type { BridgeRequest } from './bridge.ts';
import { type BrowserEnd, Chromium } from './chromium.ts';
import { CLIPBOARD_ORIGIN, Clipboard } from './clipboard.ts';
import { Dialogs } from './dialogs.ts';
import { Displays } from './displays.ts';
import { type ShellFeature, unsupportedFeatures } from './features.ts';
import { hasDisplay } from './has-display.ts';
import { Helper } from './helper.ts';
import { KeepAwake } from './keep-awake.ts';
import { Notifications } from './notifications.ts';
import type { Page } from './page.ts';
import { pageKeySettings } from './page-keys-part.ts';
import { Schemes } from './schemes.ts';
import { findDialogProgram } from './system-dialogs.ts';
import { TransferServer } from './transfer-server.ts';
import { Windows } from './windows.ts';

export type PagePermission = 'microphone' | 'camera' | 'clipboard-read' | 'clipboard-write';

/** A page's request, with its sender as the browser process reports it. */
export interface PageRequest extends BridgeRequest {
  readonly page: Page;
}

export interface LeaveAttempt {
  readonly page: Page;
  readonly address: string;
  /** Whether the person has just clicked or typed. */
  readonly userGesture: boolean;
}

export interface ShellOptions {
  /** The Chromium-family program. */
  readonly browser: string;
  /** One that runs already, with the same settings. It is started anew when that failed. */
  readonly begun?: Promise<Chromium> | null;
  /** Folder of the browser's profile; the caller owns it. */
  readonly profile: string;
  /** By default, where there is no display. */
  readonly headless?: boolean;
  /** The name that the desktop knows the windows by. */
  readonly windowClass: string;
  /** Origins of the application's own pages: only they get the bridge, permissions and events. */
  readonly pageOrigins: readonly string[];
  /** Permissions of those pages; every other is refused without a question. */
  readonly permissions?: readonly PagePermission[];
  /** Text of the bridge script, which finds its `PageTransport` under the name `tevuTransport`. */
  readonly pageScript: string;
  /** Answers a request with a value or a promise; the message of a failure reaches the page. */
  readonly onRequest: (request: PageRequest) => unknown;
  /** A page tried to leave the application or to open a window. It was refused; the address is yours to open elsewhere. */
  readonly onLeave: (attempt: LeaveAttempt) => void;
  /** Names that pages may look up, besides this computer's own. */
  readonly reachableHosts?: readonly string[];
  /** Opens a second debugging port on loopback, for tests; its number is in `DevToolsActivePort` in the profile. */
  readonly debugPort?: number | null;
  /** Leaves the keys of the browser's developer tools to it. */
  readonly developerTools?: boolean;
  /** Draws without the graphics hardware. */
  readonly softwareDrawing?: boolean;
  /** Hears what the browser writes about its own troubles. */
  readonly onOutput?: (text: string) => void;
  readonly log?: (message: string, cause: unknown) => void;
}

/** The running desktop shell. */
export interface Shell {
  readonly isHeadless: boolean;
  /** What this computer can't do. Calls that need it fail with an `UnsupportedError`. */
  readonly unsupported: ReadonlySet<ShellFeature>;
  readonly schemes: Schemes;
  readonly windows: Windows;
  readonly displays: Displays;
  readonly dialogs: Dialogs;
  readonly notifications: Notifications;
  readonly clipboard: Clipboard;
  readonly keepAwake: KeepAwake;
  /** The browser's own processes now: `browser`, `renderer`, `GPU` and helpers. */
  processes(): Promise<readonly { readonly type: string; readonly id: number }[]>;
  /** Resolves when the browser has ended, expected or not. */
  readonly ended: Promise<BrowserEnd>;
  /** Closes every window without asking, and the browser. */
  stop(): Promise<void>;
}

/** Starts the browser, without a window, and resolves when windows can be opened. */
export const startShell = async (options: ShellOptions): Promise<Shell> => {
  const isHeadless = options.headless ?? !hasDisplay();
  const { pageOrigins, debugPort = null, reachableHosts = [], log = () => {} } = options;
  const settings = {
    profile: options.profile,
    headless: isHeadless,
    windowClass: options.windowClass,
    reachableHosts,
    debugPort,
    softwareDrawing: options.softwareDrawing,
  };
  const start = () => Chromium.start(options.browser, settings);
  const starting = options.begun?.catch(start) ?? start();
  const transfers = await TransferServer.start();
  const browser = await starting.catch((failure: unknown) => {
    transfers.stop();
    throw failure;
  });
  if (options.onOutput) browser.hear(options.onOutput);
  const stop = async () => {
    await browser.stop();
    transfers.stop();
  };
  const { pipe } = browser;
  const unsupported = unsupportedFeatures({
    isHeadless,
    isDebugged: debugPort !== null,
    hasFolderDialog: findDialogProgram() !== null,
  });
  const helper = new Helper(pipe, options.profile);
  const displays = new Displays(helper);
  const windows = new Windows(pipe, helper, displays, {
    script: options.pageScript,
    origins: pageOrigins,
    keys: pageKeySettings(options.developerTools ?? false),
    transfers,
    onRequest: (page, request) => options.onRequest({ ...request, page }),
    onLeave: (page, address, userGesture) => options.onLeave({ page, address, userGesture }),
  });
  const schemes = new Schemes(pipe.browser, transfers, (request, url) => windows.refuses(request, url), log);
  const clipboard = new Clipboard(schemes, () => windows.openService());

  const grant = (origin: string, names: readonly string[]) =>
    names.map((name) => pipe.browser.send('Browser.setPermission', { origin, permission: { name }, setting: 'granted' }));
  await Promise.all([
    schemes.start(),
    ...pageOrigins.flatMap((origin) => grant(origin, [...(options.permissions ?? []), 'loopback-network'])),
    ...grant(CLIPBOARD_ORIGIN, ['clipboard-read', 'clipboard-write', 'loopback-network']),
    pipe.browser.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
    windows.start(),
    displays.list(),
  ]).catch(async (failure: unknown) => {
    await stop();
    throw failure;
  });
  return {
    isHeadless,
    unsupported,
    schemes,
    windows,
    displays,
    dialogs: new Dialogs(pipe.browser, helper, transfers, unsupported),
    notifications: new Notifications(helper, unsupported),
    clipboard,
    keepAwake: new KeepAwake(helper, unsupported),
    processes: async () => (await pipe.browser.send('SystemInfo.getProcessInfo')).processInfo,
    ended: browser.ended,
    stop,
  };
};
