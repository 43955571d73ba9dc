import { spawn } from 'node:child_process';
import { dirname } from 'node:path';
import { pathToFileURL } from 'node:url';

/** A program that is still at it after this time has taken the address: some openers stay until their browser ends. */
const TAKEN_MILLISECONDS = 3000;

/** Some mail programs know more fields, with which a link attaches any file of this computer. */
const MAIL_FIELD = /^(?:to|cc|bcc|subject|body|in-reply-to)=/i;

/** Opens a web or mail address with the system's own program for it. No other kind of address leaves the application. */
export const openExternal = async (address: string): Promise<void> => {
  const url = URL.canParse(address) ? new URL(address) : null;
  if (!url || !['http:', 'https:', 'mailto:'].includes(url.protocol)) {
    throw new Error('Only web and mail addresses open outside of the application.');
  }
  if (url.protocol === 'mailto:') {
    const fields = url.search.slice(1).split('&');
    url.search = fields.filter((field) => MAIL_FIELD.test(field)).join('&');
  }
  await openWithSystem(url.href);
};

/** Opens a file with the system's program for its kind, or a folder in the file manager. The path is absolute. */
export const openPath = (path: string): Promise<void> => openWithSystem(path);

/** Shows a file in its folder. The path is absolute. */
export const revealPath = async (path: string): Promise<void> => {
  if (process.platform === 'darwin') return run('open', ['-R', path]);
  // the file manager ends with status 1 when all went well
  if (process.platform === 'win32') return run('explorer.exe', [`/select,"${path}"`], { isVerbatim: true, goodStatus: 1 });
  const message = ['--session', '--dest=org.freedesktop.FileManager1', '--type=method_call', '--print-reply'];
  // a comma would begin the next item of the list
  const item = pathToFileURL(path).href.replaceAll(',', '%2C');
  const show = ['/org/freedesktop/FileManager1', 'org.freedesktop.FileManager1.ShowItems', `array:string:${item}`, 'string:'];
  await run('dbus-send', [...message, ...show]).catch(() => openWithSystem(dirname(path)));
};

const openWithSystem = (target: string): Promise<void> => {
  if (process.platform === 'darwin') return run('open', [target]);
  if (process.platform === 'win32') return run('rundll32.exe', ['url.dll,FileProtocolHandler', target]);
  return run('xdg-open', [target]);
};

const run = (program: string, programArguments: readonly string[], { isVerbatim = false, goodStatus = 0 } = {}): Promise<void> =>
  new Promise((resolve, reject) => {
    const child = spawn(program, programArguments, { detached: true, stdio: 'ignore', windowsVerbatimArguments: isVerbatim });
    child.unref();
    const taken = setTimeout(resolve, TAKEN_MILLISECONDS);
    child.once('error', reject).once('exit', (status) => {
      clearTimeout(taken);
      if (status === 0 || status === goodStatus) resolve();
      else reject(new Error(`${program} ended with status ${status}.`));
    });
  });
