/*
 * Starts, ends and crashes the application, and checks what stays behind and what comes back. The
 * first test changes settings and the window's place, ends the application in one of three ways,
 * and looks for the same state on the next start with the same folder. The second lets ten
 * launches compete for one folder. The third crashes the page again and again. Processes are
 * followed through the process table, windows through the browser's debugging protocol.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { BridgeObject } from '@tevu/contracts/bridge-object';
import { expect, test } from 'vitest';
import { readProcessTable, withDescendants } from '../src/backend/core/processes/process-table.ts';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { ApplicationUnderTest, startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';

declare const tevu: BridgeObject;

/** All processes that belong to the application, and how to see that none of them is left. */
const processesOf = async (application: ApplicationUnderTest) => {
  // Has to be taken while the application runs: once a parent is dead, its children can no longer
  // be traced back to it.
  const processes = withDescendants(await readProcessTable(), [application.processId]);
  const session = await application.browser.newBrowserCDPSession();
  const { processInfo } = await session.send('SystemInfo.getProcessInfo');
  return {
    browser: processInfo.find(({ type }) => type === 'browser')!.id,
    areGone: async () => {
      const table = await readProcessTable();
      // The system may give a freed process id to a stranger. A process therefore counts as gone
      // when its id is missing or now belongs to one with another start time.
      return Array.from(processes).every(([id, { started }]) => table.get(id)?.started !== started);
    },
  };
};

/**
 * Answers the place and size of the page's window, after setting them if `change` is given. It
 * takes two sessions: the page's own tells its target id, and the browser's turns that into the
 * window id that the bounds commands need.
 */
const boundsOf = async ({ browser, page }: ApplicationUnderTest, change?: object) => {
  const session = await browser.newBrowserCDPSession();
  const pageSession = await page.context().newCDPSession(page);
  const { targetInfo } = await pageSession.send('Target.getTargetInfo');
  const { windowId } = await session.send('Browser.getWindowForTarget', { targetId: targetInfo.targetId });
  if (change) await session.send('Browser.setWindowBounds', { windowId, bounds: change });
  const { bounds } = await session.send('Browser.getWindowBounds', { windowId });
  return bounds;
};

test.for(['SIGTERM', 'main process', 'browser'] as const)(
  'however it ends (%s), nothing keeps running and the next start looks the same',
  async (end) => {
    const userData = await temporaryFolder();
    const placed = { left: 120, top: 80, width: 900, height: 700 };
    const saved = { appearance: 'light', language: 'de' };
    // The block disposes of the first application before the second start uses the same folder.
    {
      await using application = await startApplication({ userData });
      const processes = await processesOf(application);
      await application.page.evaluate(() => tevu.setAppAppearancePreference({ appearance: 'light' }));
      await application.page.evaluate(() => tevu.setAppLanguagePreference({ language: 'de' }));
      expect(await boundsOf(application, placed)).toMatchObject(placed);
      // The file may be there already, with the place at which the window opened.
      await eventually(async () => {
        // While the file is missing or half written, reading or parsing throws, and that counts as
        // one more failed try. What the protocol calls `left` and `top` is `x` and `y` in the
        // file.
        const { bounds } = JSON.parse(await readFile(join(userData, 'main-window.json'), 'utf8'));
        expect(bounds).toMatchObject({ x: placed.left, y: placed.top, width: placed.width, height: placed.height });
      });
      if (end === 'SIGTERM') expect(await application.stop()).toBe(0);
      else {
        // Kills the browser alone, so the main process has to notice the loss and end by itself.
        if (end === 'browser') process.kill(processes.browser, 'SIGKILL');
        else await application.kill();
        // Anything but 0 will do, also the null that Node reports for a process ended by a signal.
        expect(await application.ended).not.toBe(0);
      }
      await expect.poll(processes.areGone).toBe(true);
    }
    await using application = await startApplication({ userData });
    const { appearance } = await application.page.evaluate(() => tevu.getAppAppearancePreference());
    const { language } = await application.page.evaluate(() => tevu.getAppLanguagePreference());
    expect({ appearance, language }).toEqual(saved);
    expect(await boundsOf(application)).toMatchObject(placed);
  },
);

test('of ten launches at once, one shows a window and the others hand over to it', async () => {
  const userData = await temporaryFolder();
  // All ten are launched without waiting for one another, on the same folder, each with an address
  // of its own to hand over.
  const launches = Array.from(
    { length: 10 },
    (_, number) => new ApplicationUnderTest(userData, { userData, arguments: [`tevu://plugins/listing-${number}`] }),
  );
  const statuses: (number | null)[] = [];
  for (const { ended } of launches) ended.then((status) => statuses.push(status));
  // Two launches that both kept running would leave the list at eight, and this would fail.
  await eventually(() => expect(statuses).toHaveLength(9));
  const [running] = launches.filter((launch) => launch.isRunning);
  await using application = running!;
  await application.attach();
  // Checked again after attaching: a tenth entry would mean that the remaining launch has ended
  // too.
  expect(statuses).toEqual(Array(9).fill(0));
  expect(application.pages).toHaveLength(1);
});

test('a page that crashes comes back three times, then only when the person asks', async () => {
  await using application = await startApplication();
  // Listens for the crash before causing it, as the event could otherwise pass unheard. The
  // command is not awaited, because a crashed page may never answer it, and its failure is of no
  // interest.
  const crash = async () => {
    const session = await application.page.context().newCDPSession(application.page);
    const gone = application.page.waitForEvent('crash');
    session.send('Page.crash').catch(() => {});
    await gone;
    await application.attach();
  };
  // The question is a page of its own, known by its address, and undefined as long as nobody is
  // asked.
  const question = () => application.pages.find((page) => page.url().includes('/message-box/'));
  for (let time = 1; time <= 3; time += 1) {
    await crash();
    expect(question()).toBeUndefined();
  }
  await crash();
  const box = await application.waitFor(question);
  // The click closes the box, so the wait for that event has to begin together with it.
  await Promise.all([box.waitForEvent('close'), box.getByRole('button', { name: 'Restart tevu' }).click()]);
  await application.attach();
  expect(await application.page.evaluate(() => tevu.getAppInfo())).toMatchObject({ name: 'Tevu' });
});
