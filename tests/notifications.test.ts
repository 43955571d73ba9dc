/*
 * Shows three desktop notifications one after the other on a separate screen and ends each in
 * another way. The click handler may fire for the clicked one alone, while the closed handler has
 * to fire for all three, or the test never gets past its wait.
 */
import { startShell } from '@tevu/shell/shell';
import { expect, onTestFinished, test, vi } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { eventually } from './support/eventually.ts';
import { Screen } from './support/screen.ts';
import { needPrograms, SCREEN_PROGRAMS } from './support/system-programs.ts';

test('a notification tells that it was clicked, and always that it is gone', async (context) => {
  needPrograms(context, ...SCREEN_PROGRAMS, 'dunst');
  await using screen = await Screen.open();
  screen.start('dunst');
  const shown = async () => Number(await screen.run('dunstctl', 'count', 'displayed'));
  // Asked again until dunst answers; 0 then means that it listens and shows nothing.
  await eventually(async () => expect(await shown()).toBe(0));
  // `startShell` is given no environment, so the screen's variables go into this process before
  // the call.
  for (const [name, value] of Object.entries(screen.environment)) vi.stubEnv(name, value);
  const profile = await temporaryFolder();
  const shell = await startShell({
    browser: process.env.TEVU_BROWSER ?? '/usr/bin/chromium',
    profile,
    windowClass: 'Tevu',
    pageOrigins: [],
    pageScript: '',
    onRequest: () => {},
    onLeave: () => {},
  });
  onTestFinished(shell.stop);

  const heard: string[] = [];
  for (const end of ['clicked', 'closed by the person', 'withdrawn']) {
    const notification = await shell.notifications.show({ title: end, body: '' });
    notification.onClicked(() => heard.push(`${end}: click`));
    const gone = new Promise<void>((resolve) => notification.onClosed(resolve));
    // Ending it before it is displayed would leave `dunstctl` nothing to act on.
    await eventually(async () => expect(await shown()).toBe(1));
    if (end === 'clicked') await screen.run('dunstctl', 'action', '0');
    else if (end === 'withdrawn') await notification.close();
    else await screen.run('dunstctl', 'close');
    await gone;
    // The next round needs an empty display, or its count of 1 could still be this notification.
    await eventually(async () => expect(await shown()).toBe(0));
  }
  expect(heard).toEqual(['clicked: click']);
});
