import type { Page } from '@tevu/shell/page';
import type { Shell } from '@tevu/shell/shell';
import type { SafeStorageCipher } from '../backend/core/sealed-secrets.ts';
import type { BuildInfo } from './build-info.ts';
import type { ApplicationFolders } from './folders.ts';
import type { PageDirectory } from './ipc/page-directory.ts';
import type { PageEvents } from './ipc/page-events.ts';
import type { RequestDoor } from './ipc/requests.ts';
import type { LinkDelivery } from './life-cycle/link-delivery.ts';
import type { ShutDown } from './life-cycle/shut-down.ts';
import type { Teardown } from './life-cycle/teardown.ts';
import type { ServerMode } from './server-mode/environment.ts';
import type { TeamApi } from './team-api/team-api.ts';
import type { ChatWindows } from './windows/chat-windows.ts';
import type { MainWindow } from './windows/main-window.ts';
import type { MessageBoxes } from './windows/message-box.ts';

/** The windows, and what else the desktop offers. */
export interface Desktop {
  readonly shell: Shell;
  /** The file of the application's icon. */
  readonly iconPath: string;
  readonly mainWindow: MainWindow;
  readonly chatWindows: ChatWindows;
  readonly messageBoxes: MessageBoxes;
  /** Closes every window, once it is remembered where they stood. */
  readonly close: () => Promise<void>;
}

export interface LocalServer {
  readonly serverName: string;
  /** With it the other installation signs in. */
  readonly ownerSecret: string;
}

/** Every long-lived service by its name. An area adds its own in its file. */
// biome-ignore lint/suspicious/noEmptyInterface: areas add their services
export interface Services {}

/** How an area makes its services. */
export type Builders = { readonly [Name in keyof Services]?: (application: Application) => Services[Name] };

/** What every area is built from, and may hold on to. */
export interface Application {
  readonly build: BuildInfo;
  readonly folders: ApplicationFolders;
  /** Null where there are windows, and in a local server. */
  readonly serverMode: ServerMode | null;
  /** What a server that another installation runs on its computer was told; null everywhere else. */
  readonly localServer: LocalServer | null;
  /** Built at first use, so areas need no order. Services that need each other read this when they work, not when they are built. */
  readonly services: Services;
  /** A promise, because services are built while the browser starts. */
  readonly desktop: Promise<Desktop>;
  /** The open pages, and as what each of them counts. */
  readonly pages: PageDirectory;
  /** Requests of the pages. */
  readonly door: RequestDoor<Page>;
  /** Requests of team members. */
  readonly api: TeamApi;
  /** Events to the pages. */
  readonly events: PageEvents;
  readonly links: LinkDelivery;
  readonly secrets: SafeStorageCipher;
  readonly teardown: Teardown;
  readonly shutDown: ShutDown;
  /** Work that waits until the first window shows its page. */
  readonly whenStarted: (work: () => unknown) => void;
}
