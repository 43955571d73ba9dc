import { readFile, rm } from 'node:fs/promises';
import { homedir } from 'node:os';
import { isAbsolute, join } from 'node:path';
import { isMissingFileError, writeFileAtomically } from '../../backend/core/atomic-files.ts';
import { causeHelpers, runCauseEffect, wrappingFailure } from '../../backend/core/effect-boundary.ts';
import type { BuildInfo } from '../build-info.ts';
import { quotedForExec } from './desktop-entry.ts';

export class LoginItemFailure extends wrappingFailure('LoginItemFailure') {}
const { io } = causeHelpers(LoginItemFailure);

export type LoginItem = ReturnType<typeof linuxAutostartLoginItem>;

/** Null where the system is not asked to open the application: a development run would register a program that is soon gone. */
export const createLoginItem = (
  { isPackaged, variant }: Pick<BuildInfo, 'isPackaged' | 'variant'>,
  environment: NodeJS.ProcessEnv = process.env,
): LoginItem | null => {
  // TODO(packaging): the login items of macOS and Windows, once there is a package for them.
  if (!isPackaged || process.platform !== 'linux') return null;
  const { XDG_CONFIG_HOME: chosen = '', APPIMAGE: image } = environment;
  const configuration = isAbsolute(chosen) ? chosen : join(homedir(), '.config');
  const name = variant === 'production' ? 'tevu.desktop' : `tevu-${variant}.desktop`;
  return linuxAutostartLoginItem(configuration, name, image || process.execPath);
};

/** An entry in the folder from which Linux desktops start programs at login. The person may switch it off there too. */
export const linuxAutostartLoginItem = (configuration: string, name: string, program: string) => {
  const path = join(configuration, 'autostart', name);
  const entry = `[Desktop Entry]\nType=Application\nName=Tevu\nExec=${quotedForExec(program)}\nTerminal=false\n`;
  const isOn = async (): Promise<boolean> => {
    try {
      return isEnabledAutostartEntry(await readFile(path, 'utf8'));
    } catch (failure) {
      if (isMissingFileError(failure)) return false;
      throw failure;
    }
  };
  const writeEntry = () => runCauseEffect(writeFileAtomically(path, entry, { createDirectory: true }));
  return {
    read: () => io(isOn),
    write: (isWanted: boolean) => io(() => (isWanted ? writeEntry() : rm(path, { force: true }))),
    /** An update can change the name of the program. */
    refresh: () =>
      io(async () => {
        if (await isOn()) await writeEntry();
      }),
  };
};

export const isEnabledAutostartEntry = (text: string): boolean => {
  let group = '';
  return text.split(/\r?\n/).every((raw) => {
    const line = raw.trim();
    if (line.startsWith('[')) group = line;
    const [key = '', ...rest] = line.split('=');
    const setting = `${key.trim()}=${rest.join('=').trim()}`;
    return group !== '[Desktop Entry]' || !['Hidden=true', 'X-GNOME-Autostart-enabled=false'].includes(setting);
  });
};
