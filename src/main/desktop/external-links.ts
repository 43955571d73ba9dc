import { execFile, spawn } from 'node:child_process';
import { basename } from 'node:path';
import { promisify } from 'node:util';
import {
  decodeExternalLinkTarget,
  type ExternalLinkBrowsers,
  type ExternalLinkTarget,
  isWebAddress,
} from '@tevu/contracts/external-links';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { createTevuLogger } from '../../backend/core/logger.ts';
import { PreferenceFile } from '../../backend/core/preference-file.ts';

const logger = createTevuLogger('external-links');
const run = promisify(execFile);

export interface ExternalLinkPreference {
  readonly target: ExternalLinkTarget;
}

export class ExternalLinkPreferenceStore extends PreferenceFile<ExternalLinkPreference> {
  constructor(path: string) {
    super({
      path,
      name: 'ExternalLinkPreference',
      defaultValue: { target: { kind: 'default' } },
      decode: (file) => {
        const target = isDynamicRecord(file) && file.version === 1 ? decodeExternalLinkTarget(file.target) : null;
        return target && { target };
      },
    });
  }
}

/** The words of a command line. Quotes keep blanks inside a word. */
export const commandWords = (command: string): string[] =>
  Array.from(command.matchAll(/"([^"]*)"|'([^']*)'|(\S+)/g), ([, double, single, plain]) => double ?? single ?? plain ?? '');

const programOf = (command: string): string => commandWords(command)[0] ?? command;
export const externalLinkAppName = (platform: NodeJS.Platform, path: string): string =>
  basename(platform === 'darwin' ? path : programOf(path)).replace(/\.(?:app|exe)$/i, '');

/** Starts the chosen application with a web page, which begins with "http" and so is never taken for an option. */
export const launchApp = async (platform: NodeJS.Platform, path: string, page: string): Promise<void> => {
  if (platform === 'darwin') {
    // without a limit: it waits while macOS asks the person about a downloaded application
    await run('open', ['-a', path, page]);
    return;
  }
  const child = spawn(programOf(path), [...commandWords(path).slice(1), page], { detached: true, stdio: 'ignore' });
  await new Promise((resolve, reject) => child.once('spawn', resolve).once('error', reject));
  child.unref();
};

const BROWSERS_TIMEOUT_MS = 10_000;
const MAC_BROWSERS_SCRIPT = `
ObjC.import('AppKit');
const address = $.NSURL.URLWithString('https://example.com');
const workspace = $.NSWorkspace.sharedWorkspace;
const read = (url) => {
  const path = ObjC.unwrap(url.path);
  return { name: ObjC.unwrap($.NSFileManager.defaultManager.displayNameAtPath(path)), path };
};
const usual = workspace.URLForApplicationToOpenURL(address);
JSON.stringify({
  browsers: ObjC.unwrap(workspace.URLsForApplicationsToOpenURL(address)).map(read),
  defaultBrowser: usual.isNil() ? null : read(usual),
});`;

const readBrowser = (value: unknown) =>
  isDynamicRecord(value) && isString(value.name) && isString(value.path)
    ? [{ name: value.name.replace(/\.app$/, ''), path: value.path }]
    : [];

/** Without those on a mounted disk or in a hidden folder, and without this application itself. */
export const decodeMacBrowsers = (value: unknown, executable = process.execPath): ExternalLinkBrowsers => {
  if (!isDynamicRecord(value) || !Array.isArray(value.browsers)) throw new Error('Invalid browser list.');
  const [own] = /^.*?\.app/.exec(executable) ?? [];
  const installed = value.browsers
    .flatMap(readBrowser)
    .filter(({ path }) => !path.startsWith('/Volumes/') && !path.includes('/.') && path !== own);
  const byName = new Map(installed.toReversed().map((browser) => [browser.name, browser]));
  return {
    defaultBrowser: readBrowser(value.defaultBrowser)[0] ?? null,
    browsers: [...byName.values()].sort((one, other) => one.name.localeCompare(other.name)),
  };
};

const listMacBrowsers = async (): Promise<ExternalLinkBrowsers> => {
  const { stdout } = await run('osascript', ['-l', 'JavaScript', '-e', MAC_BROWSERS_SCRIPT], { timeout: BROWSERS_TIMEOUT_MS });
  return decodeMacBrowsers(JSON.parse(stdout));
};

interface ExternalLinkOpenerOptions {
  readonly preference: () => ExternalLinkPreference;
  readonly platform: NodeJS.Platform;
  readonly openDefault: (address: string) => Promise<void>;
  /** The application with this name did not start. */
  readonly onFallback: (name: string) => void;
}

/** Opens what leads out of the application where the person wants it. A link is never left unopened. */
export class ExternalLinkOpener {
  readonly #options: ExternalLinkOpenerOptions;

  constructor(options: ExternalLinkOpenerOptions) {
    this.#options = options;
  }

  async open(address: string): Promise<void> {
    const { preference, platform, openDefault, onFallback } = this.#options;
    const { target } = preference();
    // TODO(browser): a page opens in a tab of the application's own browser for the kind "tevu".
    if (target.kind !== 'app' || !isWebAddress(address)) return openDefault(address);
    try {
      await launchApp(platform, target.path, new URL(address).href);
    } catch (failure) {
      logger.warn('The chosen browser did not start, so the default browser opens the page.', failure);
      await openDefault(address);
      onFallback(externalLinkAppName(platform, target.path));
    }
  }

  /** Only macOS tells which there are. */
  async listBrowsers(): Promise<ExternalLinkBrowsers> {
    if (this.#options.platform !== 'darwin') return { defaultBrowser: null, browsers: [] };
    try {
      return await listMacBrowsers();
    } catch (failure) {
      logger.warn('The list of browsers did not load.', failure);
      return { defaultBrowser: null, browsers: [] };
    }
  }
}
