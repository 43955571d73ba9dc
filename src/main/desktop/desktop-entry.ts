import { copyFileSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { createTevuLogger } from '../../backend/core/logger.ts';

const logger = createTevuLogger('desktop');

/** As the key `Exec` wants a path: in quotes, with what would end or change it escaped twice, once for the string and once for the quotes. */
export const quotedForExec = (path: string): string =>
  `"${path.replace(/[\\"`$]/g, (sign) => (sign === '\\' ? '\\\\\\\\' : `\\\\${sign}`)).replaceAll('%', '%%')}"`;

export const linuxDesktopEntry = (appImage: string, icon: string): string =>
  [
    '[Desktop Entry]',
    'Type=Application',
    'Name=Tevu',
    'Comment=Run AI agents on your own computer and share them with a team.',
    `Exec=${quotedForExec(appImage)} %U`,
    `Icon=${icon}`,
    'Terminal=false',
    'Categories=Development;',
    'StartupWMClass=Tevu',
    'MimeType=x-scheme-handler/tevu;',
    '',
  ].join('\n');

const readText = (path: string): string | null => {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return null;
  }
};

/** Lets `tevu:` links reach a packaged application. Answers the path of the entry, or null where there is none. */
export const installLinuxDesktopEntry = (
  platform: NodeJS.Platform,
  { APPIMAGE: image = '', XDG_DATA_HOME: chosen = '' }: NodeJS.ProcessEnv,
  sourceIcon: string,
  home = homedir(),
): string | null => {
  if (platform !== 'linux' || image.trim() === '') return null;
  const data = chosen.trim() === '' ? join(home, '.local', 'share') : chosen;
  const path = join(data, 'applications', 'tevu.desktop');
  const icon = join(data, 'icons', 'hicolor', 'scalable', 'apps', 'tevu.svg');
  try {
    mkdirSync(dirname(icon), { recursive: true });
    copyFileSync(sourceIcon, icon);
    const entry = linuxDesktopEntry(image, icon);
    if (readText(path) === entry) return path;
    mkdirSync(dirname(path), { recursive: true });
    writeFileSync(path, entry, { mode: 0o644 });
    logger.info(`Installed the desktop entry at ${path}.`);
    return path;
  } catch (failure) {
    logger.warn('Unable to install the desktop entry, so tevu:// links stay unregistered.', failure);
    return null;
  }
};
