/*
 * Opens the main window and a chat window, changes the appearance, language and size from the
 * first, and expects both to follow. Each window's look is read inside its page and compared with
 * the widths measured before the change. At the end the main window is loaded again, to see that
 * the chosen colours are there before anything is painted.
 */
import type { BridgeObject } from '@tevu/contracts/bridge-object';
import type { Page } from 'playwright';
import { expect, it, vi } from 'vitest';
import { startApplication } from './support/application.ts';

/** What a page offers to the functions below, which run in it. */
declare const tevu: BridgeObject;
/**
 * Of the browser's globals, just the parts that are read here are declared.
 */
declare const innerWidth: number;
declare const document: { readonly documentElement: { readonly lang: string; readonly dataset: Record<string, string> } };

/**
 * The callback runs in the page, so it can use nothing from this module, and its result comes back
 * as a copy.
 */
const lookOf = (page: Page) =>
  page.evaluate(() => {
    const { lang, dataset } = document.documentElement;
    return { lang, scheme: dataset.tevuColorScheme, width: innerWidth };
  });

/** Notes when the page got its colours, and answers whether that was before its first frame. */
const isColouredBeforeFirstFrame = async (page: Page): Promise<unknown> => {
  // The script takes effect with the next load, before the page's own scripts. It watches the
  // document because the root element may not exist yet, and stops at the first sight of a colour
  // scheme, so the time noted is the earliest.
  await page.addInitScript(`
    new MutationObserver((_, observer) => {
      if (!document.documentElement?.dataset.tevuColorScheme) return;
      globalThis.colouredAt = performance.now();
      observer.disconnect();
    }).observe(document, { attributes: true, childList: true, subtree: true });
  `);
  await page.reload();
  // The entry must exist before the next line reads its start time.
  await page.waitForFunction("performance.getEntriesByName('first-paint').length > 0");
  // Both times count from the start of the same load. A page that never got its colours has no
  // such variable, and the evaluation then fails instead of answering false.
  return page.evaluate("colouredAt <= performance.getEntriesByName('first-paint')[0].startTime");
};

it('opens the workspace in the chosen colours, and every window follows a change of colours, size and language', async () => {
  await using application = await startApplication();
  const { page } = application;
  await page.getByRole('complementary', { name: 'Chats' }).waitFor();
  await page.evaluate(() => tevu.openChatWindow({ serverId: 'local', agentId: 'agent-1' }));
  const chat = await application.waitFor(() => application.pages[1]);
  await chat.getByRole('main').waitFor();
  // Measured before the size changes. At 200 percent a window has room for half as many CSS
  // pixels: 1200 become 600.
  const widths = [(await lookOf(page)).width, (await lookOf(chat)).width];

  await page.evaluate(() =>
    Promise.all([
      tevu.setAppAppearancePreference({ appearance: 'light' }),
      tevu.setAppLanguagePreference({ language: 'de' }),
      tevu.setAppInterfaceSizePreference({ percent: 200 }),
    ]),
  );
  // The windows follow in their own time, so both are read again until they agree with the
  // choices.
  await vi.waitFor(async () => {
    const looks = [await lookOf(page), await lookOf(chat)];
    expect(looks).toEqual(widths.map((width) => ({ lang: 'de', scheme: 'light', width: width / 2 })));
  });

  // The system now asks for dark, so light after the reload can only come from the choice made
  // above.
  await page.emulateMedia({ colorScheme: 'dark' });
  expect(await isColouredBeforeFirstFrame(page)).toBe(true);
  expect(await lookOf(page)).toMatchObject({ scheme: 'light' });
});
