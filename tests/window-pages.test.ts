/*
 * Walks through the window mostly by keyboard: from a chat to the tabs of its side panel, on to a
 * setting that is found by search, and back. The steps build on each other, since several keys go
 * to whatever has the focus and not to a named element. A draft and an open tab are left behind on
 * the way, to be found again at the end.
 */
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

test('the keyboard leads from a chat to its side panel, to a setting and back', async () => {
  const codex = await installScriptedCodex(await temporaryFolder());
  await using application = await startApplication({ environment: codex.environment });
  const { page } = application;
  await AgentUnderTest.create(application, 'Otto');
  await page.getByRole('complementary', { name: 'Chats' }).getByText('Otto', { exact: true }).click();
  const message = page.getByRole('textbox', { name: 'Message to Otto' });
  // Left unsent, to see whether it survives the visit to the settings.
  await message.fill('A draft');

  await page.getByRole('button', { name: 'Open the side panel' }).click();
  const panel = page.getByRole('complementary', { name: 'Side panel' });
  // A function, so that each poll reads the tabs anew.
  const tabs = () => panel.getByRole('tab').allInnerTexts();
  await panel.getByRole('button', { name: 'Settings' }).press('Enter');
  await panel.getByRole('button', { name: 'Open a panel' }).click();
  await page.getByRole('menuitem', { name: 'Files' }).press('Enter');
  // The press waits until Files is the selected tab. The arrow then has to select its neighbour,
  // for which the next line waits in the same way.
  await panel.getByRole('tab', { name: 'Files', selected: true }).press('ArrowLeft');
  await panel.getByRole('tab', { name: 'Settings', selected: true }).press('Delete');
  // Files must have the focus now as well, because the next key goes to the page and not to a tab.
  await expect.poll(tabs).toEqual(['Files']);
  // The last tab gives way to the list of panels, which takes the focus.
  await page.keyboard.press('Delete');
  await expect.poll(tabs).toEqual([]);
  // One step leads from the list to its entry for Files, which Enter opens again.
  await page.keyboard.press('Tab');
  await page.keyboard.press('Enter');
  await panel.getByRole('tab', { name: 'Files', selected: true }).waitFor();

  // Pressed within the message box, so the shortcut has to work while somebody is writing.
  await message.press('Control+Comma');
  await page.getByRole('heading', { name: 'General' }).waitFor();
  await page.getByRole('searchbox', { name: 'Search settings' }).fill('steps');
  await page.getByRole('button', { name: 'Steps of agents' }).press('Enter');
  const steps = page.getByRole('switch', { name: 'Steps of agents' });
  // The search result must lead to the switch itself. Space goes to the focused element, so
  // pressing it any earlier could miss the switch.
  await expect.poll(() => steps.evaluate((element) => element.matches(':focus'))).toBe(true);
  await page.keyboard.press('Space');
  // Space turns the switch over, so being on now means that it was off before.
  await expect.poll(() => steps.isChecked()).toBe(true);

  // The chat is as it was left.
  await page.keyboard.press('Escape');
  await message.getByText('A draft').waitFor();
  await panel.getByRole('tab', { name: 'Files', selected: true }).waitFor();

  // The second way into the settings is by mouse. The locator looks the switch up anew, so this
  // shows that the page opens at the same setting and that the change was kept.
  await page.getByRole('navigation', { name: 'Pages' }).getByRole('button', { name: 'Settings' }).click();
  await expect.poll(() => steps.isChecked()).toBe(true);
});
