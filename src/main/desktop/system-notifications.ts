import { readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { DoNotDisturb } from '@tevu/contracts/preferences';
import { isDynamicRecord } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { openPath } from '@tevu/shell/system-opener';
import { isMissingFileError } from '../../backend/core/atomic-files.ts';

const isActive = (text: string): boolean => {
  try {
    const file: unknown = JSON.parse(text);
    const entries: unknown = isDynamicRecord(file) ? file.data : null;
    return (
      Array.isArray(entries) &&
      entries.some(
        (entry) => isDynamicRecord(entry) && Array.isArray(entry.storeAssertionRecords) && entry.storeAssertionRecords.length > 0,
      )
    );
  } catch {
    return false;
  }
};

/** Whether a Focus of macOS holds notifications back. Other systems do not tell, and nothing is read there. */
export const inspectDoNotDisturb = async (
  platform: NodeJS.Platform = process.platform,
  read: (path: string) => Promise<string> = (path) => readFile(path, 'utf8'),
  home = homedir(),
): Promise<DoNotDisturb> => {
  if (platform !== 'darwin') return { active: false, readable: true };
  try {
    return { active: isActive(await read(join(home, 'Library', 'DoNotDisturb', 'DB', 'Assertions.json'))), readable: true };
  } catch (failure) {
    return { active: false, readable: isMissingFileError(failure) };
  }
};

/** Where a person decides what may notify them. Linux desktops share no such page. */
const SETTINGS_PAGES: Partial<Record<NodeJS.Platform, string>> = {
  darwin: 'x-apple.systempreferences:com.apple.Notifications-Settings.extension',
  win32: 'ms-settings:notifications',
};

export const openNotificationSettings = async (): Promise<void> => {
  const page = SETTINGS_PAGES[process.platform];
  if (page === undefined) throw new Error(sourceText('error.app.notificationSettingsMissing'));
  await openPath(page);
};
