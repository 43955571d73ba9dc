/*
 * Drags the first of a hundred chats to the end of a long sidebar and checks the order on screen,
 * also after a restart. A drag is put together from small steps: picking up leaves the button
 * down, scrolling and aiming move the pointer, and the test itself lets go. Positions are those in
 * the window at that moment, so they are measured again after scrolling.
 */
import type { Page } from 'playwright';
import { expect, it } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { askAgents } from './support/agent-under-test.ts';
import { type ApplicationUnderTest, startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';

const CHATS = 100;

const list = (page: Page) => page.locator('.sidebar-chats');
const row = (page: Page, name: string) => list(page).getByRole('button', { name, exact: true });
/** The sections and the chats in them, from top to bottom. */
const sidebar = (page: Page): Promise<string[]> => list(page).locator('.sidebar-section-toggle, .agent-row').allInnerTexts();
const middle = async (page: Page, name: string) => {
  const { x, y, width, height } = (await row(page, name).boundingBox())!;
  return { x: x + width / 2, y: y + height / 2 };
};

/**
 * The button stays down, so whoever calls this has to release it. Moving 20 pixels with the button
 * held turns the press into a drag.
 */
const pickUp = async (page: Page, name: string) => {
  const { x, y } = await middle(page, name);
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x, y + 20, { steps: 3 });
};
/** Holds what is dragged at the lower edge of the list until that has scrolled to its end. */
const scrollToTheEnd = async (application: ApplicationUnderTest) => {
  const { page } = application;
  const { x, y, width, height } = (await list(page).boundingBox())!;
  let aside = 0;
  // Starting from 0, aside becomes 10, then 0, then 10, so each round brings a new position while
  // the height stays the same.
  await application.waitFor(async () => {
    // The browser may skip a single move of a drag.
    aside = 10 - aside;
    await page.mouse.move(x + width / 2 + aside, y + height - 4);
    // Scroll positions can be fractions, so less than one pixel from the end counts as the end.
    return list(page).evaluate((element) => element.scrollHeight - element.clientHeight - element.scrollTop < 1);
  });
};

it('takes a chat with the pointer through a long sidebar to its new place, where it still is after a restart', async () => {
  const userData = await temporaryFolder();
  const names = Array.from({ length: CHATS }, (_, index) => `Agent ${index + 1}`);
  const last = names.at(-1)!;
  let moved: string[];
  {
    await using application = await startApplication({ userData });
    const { page } = application;
    const face = { avatarSeed: 'fox', avatarHue: null };
    const make = (name: string) => askAgents(application, 'createAgent', { name, description: '', initialMessage: '', ...face });
    const agents = await Promise.all(names.map(make));
    for (const { id, name } of agents) {
      await askAgents(application, 'mutateSidebarLayout', { type: 'create', name: `Section of ${name}`, agentId: id });
    }
    await eventually(async () => expect(await sidebar(page)).toHaveLength(2 * CHATS));
    const before = await sidebar(page);
    const { revision } = await askAgents(application, 'getSidebarLayout');

    await pickUp(page, 'Agent 1');
    const elsewhere = await middle(page, 'Agent 3');
    await page.mouse.move(elsewhere.x, elsewhere.y, { steps: 3 });
    await page.keyboard.press('Escape');
    await page.mouse.up();

    await pickUp(page, 'Agent 1');
    await scrollToTheEnd(application);
    const target = await middle(page, last);
    // Six pixels above the middle is the upper half of the last row, so the chat lands before it.
    await page.mouse.move(target.x, target.y - 6, { steps: 3 });
    await page.mouse.up();
    // Each agent brings a section and a row, 200 entries in all. Without Agent 1 there are 199,
    // without the last 198; the two then follow in their new order. The old section of Agent 1
    // stays, empty.
    moved = [...before.filter((text) => text !== 'Agent 1').slice(0, -1), 'Agent 1', last];
    await eventually(async () => expect(await sidebar(page)).toEqual(moved));
    // The drag that ended with Escape changed nothing.
    expect(await askAgents(application, 'getSidebarLayout')).toMatchObject({ revision: revision + 1 });
  }
  await using again = await startApplication({ userData });
  await eventually(async () => expect(await sidebar(again.page)).toEqual(moved));
});
