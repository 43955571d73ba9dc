import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { temporaryFolder } from '../../backend/core/testing/temporary-folder.ts';
import { installLinuxDesktopEntry } from './desktop-entry.ts';
import { KeepAwake } from './keep-awake.ts';
import { isEnabledAutostartEntry, linuxAutostartLoginItem } from './login-item.ts';

test('the computer stays awake while agents work and around the runs of routines', () => {
  vi.useFakeTimers({ now: 0 });
  const state = { enabled: true, turnRunning: true, nextRoutineAt: null as number | null };
  const told: string[] = [];
  const awake = new KeepAwake({
    enabled: () => state.enabled,
    turnRunning: () => state.turnRunning,
    nextRoutineAt: () => state.nextRoutineAt,
    start: () => told.push('awake'),
    stop: () => told.push('asleep'),
    log: () => {},
  });
  const change = (next: Partial<typeof state>) => {
    Object.assign(state, next);
    awake.sync();
    return told.splice(0);
  };
  expect([change({}), change({})]).toEqual([['awake'], []]);
  expect(change({ enabled: false })).toEqual(['asleep']);
  expect(change({ enabled: true, turnRunning: false, nextRoutineAt: 3_600_000 })).toEqual([]);
  vi.advanceTimersByTime(3_600_000 - 30_000);
  expect(told.splice(0)).toEqual(['awake']);
  vi.advanceTimersByTime(60_000);
  expect(change({})).toEqual([]);
  awake.dispose();
  expect(told).toEqual(['asleep']);
  vi.useRealTimers();
});

test('the login entry follows the person and the desktop', async () => {
  const folder = await temporaryFolder();
  const path = join(folder, 'autostart', 'tevu.desktop');
  const item = linuxAutostartLoginItem(folder, 'tevu.desktop', '/opt/a "b" $c/tevu');
  const isOn = () => runCauseEffect(item.read());
  expect(await isOn()).toBe(false);
  await runCauseEffect(item.write(true));
  expect(await isOn()).toBe(true);
  expect(await readFile(path, 'utf8')).toContain('Exec="/opt/a \\\\"b\\\\" \\\\$c/tevu"\n');

  const switchedOff = '[Desktop Entry]\r\nExec=old\r\nX-GNOME-Autostart-enabled = false\r\n';
  await writeFile(path, switchedOff);
  await runCauseEffect(item.refresh());
  expect([await isOn(), await readFile(path, 'utf8')]).toEqual([false, switchedOff]);
  await runCauseEffect(item.write(false));
  await runCauseEffect(item.write(false));
  expect(await isOn()).toBe(false);
  expect(isEnabledAutostartEntry('[Other]\nHidden=true\n[Desktop Entry]\nHidden=TRUE')).toBe(true);
});

test('links reach a packaged application through its desktop entry, which changes only with it', async () => {
  const home = await temporaryFolder();
  const icon = join(home, 'icon.svg');
  await writeFile(icon, '<svg/>');
  const install = (image: string) => installLinuxDesktopEntry('linux', { APPIMAGE: image }, icon, home);
  expect(install(' ')).toBeNull();
  const path = install('/opt/tevu')!;
  expect(await readFile(path, 'utf8')).toMatch(
    /^\[Desktop Entry\]\n(.+\n)*Exec="\/opt\/tevu" %U\n(.+\n)*MimeType=x-scheme-handler\/tevu;\n$/,
  );
  await mkdir(join(home, 'blocked'));
  expect(installLinuxDesktopEntry('linux', { APPIMAGE: '/a', XDG_DATA_HOME: icon }, icon, home)).toBeNull();
});
