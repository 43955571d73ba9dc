/*
 * Drives a narrow window with the keyboard and follows where the focus goes: into a chat, to the
 * list and back, through the search, and to a half-written new agent. The helpers wait for the
 * focus instead of reading it once, since it may arrive after the key. A second start on the same
 * data then shows that the unsent words are still there, and that discarding them can be undone.
 */
import { join } from 'node:path';
import type { Locator } from 'playwright';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

const WORDS = 'Somebody who waters the plants';

test('by keyboard alone in a small window: chats are found and left again, and nothing that was written is lost', async () => {
  const folder = await temporaryFolder();
  const codex = await installScriptedCodex(folder, { turns: [{ steps: [{ say: 'It is on the shelf.' }] }] });
  const options = { environment: codex.environment, userData: join(folder, 'data') };
  {
    await using application = await startApplication(options);
    const { page } = application;
    for (const name of ['Ann', 'Ben']) await AgentUnderTest.create(application, name);
    await page.setViewportSize({ width: 480, height: 800 });
    // Narrowed to the focused element, a locator that may fit several buttons, such as toChats,
    // still gives at most one.
    const hasFocus = (control: Locator): Promise<void> => control.and(page.locator(':focus')).waitFor();
    const press = async (...keys: string[]): Promise<void> => {
      for (const key of keys) await page.keyboard.press(key);
    };
    const chats = page.getByRole('complementary', { name: 'Chats' });
    const chat = (name: string) => chats.locator('.sidebar-chats').getByRole('button', { name, exact: true });
    const outlineOf = (name: string): Promise<string> =>
      chat(name).evaluate((row) => Reflect.get(globalThis, 'getComputedStyle')(row).outlineStyle);
    const writesTo = (name: string) => hasFocus(page.getByRole('textbox', { name: `Message to ${name}` }));
    const toChats = page.getByRole('button', { name: 'Show all chats' });
    const openChats = async (): Promise<void> => {
      await toChats.first().focus();
      await press('Enter');
      await hasFocus(chats.locator('[data-item]'));
    };

    // Without an open chat they may show by themselves.
    await page.locator('.agent-row', { hasText: 'Ben' }).first().waitFor({ state: 'attached' });
    // isHidden answers at once without waiting, so the row above has to be there first.
    if (await chats.isHidden()) await openChats();
    await chat('Ann').focus();
    await press('Enter');
    await writesTo('Ann');
    await openChats();
    await press('Escape');
    await hasFocus(toChats);

    // An answer is said aloud.
    await page.getByRole('textbox', { name: 'Message to Ann' }).focus();
    await page.keyboard.type('Where is the can?');
    await press('Enter');
    await page.getByRole('status').filter({ hasText: 'Ann has answered. It is on the shelf.' }).waitFor({ state: 'attached' });

    // The search gives the focus back from wherever it is closed.
    await press('ControlOrMeta+f');
    await page.keyboard.type('shelf');
    // Only the answer holds the word, not the question, so there is one match.
    await page.getByText('1 of 1').waitFor();
    // Tab leaves the search field, so Escape is tried from a button of the search.
    await press('Tab');
    await hasFocus(page.getByRole('button', { name: 'Match before' }));
    await press('Escape');
    await writesTo('Ann');

    await openChats();
    await chats.getByRole('button', { name: 'New agent or section' }).focus();
    await press('Enter');
    await hasFocus(page.getByRole('menuitem', { name: 'New agent' }));
    await press('Enter');
    await hasFocus(page.getByRole('textbox', { name: 'Say it in your own words' }));
    // This is never submitted: the text has to outlast the switch to Ben, the restart and the
    // discarding.
    await page.keyboard.type(WORDS);

    // The other chat stands beside the open one, and the new agent waits in the list.
    await openChats();
    await chat('Ben').focus();
    await press('Shift+F10');
    await page.getByRole('menuitem', { name: 'Open beside' }).focus();
    await press('Enter');
    await writesTo('Ben');
    // With Ben in front, Ann is still open and can be reached through a button here.
    await page.getByRole('navigation', { name: 'More chats' }).getByRole('button', { name: 'Ann' }).waitFor();

    await openChats();
    await page.emulateMedia({ forcedColors: 'active' });
    expect(await outlineOf('Ann')).toBe('none');
    // The focus goes to Ann first, so the outline of Ben cannot come from the focus: it marks the
    // open chat.
    await chat('Ann').focus();
    expect(await outlineOf('Ben')).toBe('solid');
  }
  await using again = await startApplication(options);
  await again.page.getByRole('button', { name: 'New agent Being made' }).click();
  const words = again.page.getByRole('textbox', { name: 'Say it in your own words' });
  await eventually(async () => expect(await words.inputValue()).toBe(WORDS));
  await again.page.getByRole('button', { name: 'Discard' }).click();
  await again.page.getByRole('textbox', { name: 'Message to Ben' }).waitFor();
  // count does not wait; the chat of Ben, awaited above, shows that the discarding is through.
  expect(await again.page.getByRole('button', { name: 'New agent Being made' }).count()).toBe(0);
  await again.page.getByRole('button', { name: 'Undo' }).click();
  await eventually(async () => expect(await words.inputValue()).toBe(WORDS));
});
