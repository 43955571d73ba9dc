import { existsSync } from 'node:fs';
import { basename, join, parse } from 'node:path';
import { type ShellFeature, UnsupportedError } from './features.ts';
import type { Helper } from './helper.ts';
import type { PageWindow } from './page-window.ts';
import type { DevToolsSession } from './pipe.ts';
import { askForPath, findDialogProgram } from './system-dialogs.ts';
import type { TransferServer } from './transfer-server.ts';

export interface OpenFilesOptions {
  readonly several?: boolean;
  /** Endings such as `.zip`, or types such as `image/*`; all files without them. */
  readonly types?: readonly string[];
}

/** Dialogs in which a person chooses files and folders of this computer. */
export class Dialogs {
  readonly #browser: DevToolsSession;
  readonly #helper: Helper;
  readonly #transfers: TransferServer;
  readonly #unsupported: ReadonlySet<ShellFeature>;

  constructor(browser: DevToolsSession, helper: Helper, transfers: TransferServer, unsupported: ReadonlySet<ShellFeature>) {
    this.#browser = browser;
    this.#helper = helper;
    this.#transfers = transfers;
    this.#unsupported = unsupported;
  }

  /** The chosen files, in their order; none when the person cancelled. */
  async openFiles(window: PageWindow, { several = false, types = [] }: OpenFilesOptions = {}): Promise<string[]> {
    this.#require('file dialogs');
    return window.runForFiles(
      (page, { multiple, accept }) =>
        new Promise<readonly object[]>((resolve) => {
          const input = page.document.createElement('input');
          Object.assign(input, { type: 'file', multiple, accept });
          input.onchange = () => resolve([...input.files]);
          input.oncancel = () => resolve([]);
          input.click();
        }),
      { multiple: several, accept: types.join() },
    );
  }

  /** Where to write a file, or null; an absolute path is proposed. The person has agreed to replace what is there. */
  async saveFile(title: string, proposedPath: string): Promise<string | null> {
    this.#require('save dialogs');
    const dialog = findDialogProgram();
    if (dialog?.saveFile) return askForPath(dialog.program, dialog.saveFile(title, proposedPath));
    const path = await this.#askBrowser(basename(proposedPath));
    // on Linux the browser's own dialog replaces files without a question
    return path && process.platform === 'linux' ? freePath(path) : path;
  }

  async chooseFolder(title: string): Promise<string | null> {
    this.#require('folder dialogs');
    const dialog = findDialogProgram();
    if (!dialog) throw new UnsupportedError('folder dialogs');
    return askForPath(dialog.program, dialog.chooseFolder(title));
  }

  async #refuseDownloads(): Promise<void> {
    await this.#browser.send('Browser.setDownloadBehavior', { behavior: 'deny' });
  }

  #require(feature: ShellFeature): void {
    if (this.#unsupported.has(feature)) throw new UnsupportedError(feature);
  }

  /** Starts a download that never arrives, for the sake of its dialog: the path is known while nothing is written there yet. */
  async #askBrowser(suggestedName: string): Promise<string | null> {
    const endless = this.#transfers.offerEndless();
    // pages may download nothing, which holds for the extension too, but only while a download starts
    await this.#browser.send('Browser.setDownloadBehavior', { behavior: 'default' });
    try {
      const id = await this.#helper.call((chrome, options) => chrome.downloads.download(options), {
        url: endless.address,
        filename: suggestedName,
        saveAs: true,
      });
      await this.#refuseDownloads();
      return await this.#helper.call(async (chrome, download) => {
        for (;;) {
          const [state] = await chrome.downloads.search({ id: download });
          if (state?.state === 'in_progress' && !state.filename) {
            await new Promise((resolve) => setTimeout(resolve, 50));
            continue;
          }
          await chrome.downloads.cancel(download);
          await chrome.downloads.erase({ id: download });
          return state?.state === 'in_progress' ? state.filename : null;
        }
      }, id);
    } finally {
      await this.#refuseDownloads();
      endless.end();
    }
  }
}

/** The path itself, or the same name with the first free number. */
const freePath = (path: string): string => {
  const { dir, name, ext } = parse(path);
  let free = path;
  for (let number = 1; existsSync(free); number++) free = join(dir, `${name} (${number})${ext}`);
  return free;
};
