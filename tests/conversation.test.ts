/*
 * Takes one chat through files, approvals, a choice, waiting messages and a stop, and checks that
 * a second window and a restarted application show the same. The scripted turns are picked by
 * words in what is typed, so the texts and the script belong together. The window is worked
 * largely by keyboard, which makes the place of the focus part of what is tested. What the two
 * windows say at the end is kept in `chat` and compared with the page after the restart.
 */
import { existsSync, writeFileSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

const field = (page: Page) => page.getByRole('textbox', { name: 'Message to Otto' });
const chats = (page: Page) => page.getByRole('complementary', { name: 'Chats' });
const waiting = (page: Page) => page.getByRole('region', { name: 'Waiting messages' }).getByRole('listitem');
const message = (page: Page, hasText: string) => page.getByRole('article').filter({ hasText });
/** All that the chat says, down to files, steps and times. */
const said = (page: Page) => page.getByRole('article').allTextContents();

test('a conversation with everything in it goes on in a second window and after a restart', async () => {
  const folder = await temporaryFolder();
  const userData = join(folder, 'data');
  const numbers = Array.from({ length: 5000 }, (_, number) => `No.${number + 1}`).join(' ');
  const codex = await installScriptedCodex(folder, {
    turns: [
      { when: 'Read this', steps: [{ say: 'Three notes, and old files beside them.' }] },
      {
        when: 'Tidy up',
        steps: [
          { run: 'echo yes > tidy', because: 'Delete the old files' },
          { run: 'echo yes > public', because: 'Publish the notes' },
          { ask: 'Where shall they go?', choices: ['Archive', 'Bin'] },
        ],
      },
      // It never gets to its end
      { when: 'Count', steps: [{ say: numbers, everyMs: 50 }] },
      { when: 'third', steps: [{ say: 'All done.' }] },
    ],
  });
  const options = { userData, environment: codex.environment };
  // Declared outside the block because the comparison comes after the first application is gone.
  // The block ends that application before the second one opens the same data.
  let chat: string[];
  {
    await using application = await startApplication(options);
    const { page } = application;
    await page.setViewportSize({ width: 1200, height: 2000 });
    const otto = await AgentUnderTest.create(application, 'Otto');
    await chats(page).getByRole('button', { name: 'Otto', exact: true }).click();
    // The keys go to whatever has the focus, not to a named field. After an approval or a choice
    // the focus must therefore be back in the message field, or the next text is lost.
    const say = async (text: string) => {
      await page.keyboard.type(text);
      await page.keyboard.press('Enter');
    };

    const notes = join(folder, 'notes.txt');
    writeFileSync(notes, 'Three notes');
    await page.locator('input[type=file]').setInputFiles(notes);
    await page.getByRole('button', { name: 'notes.txt' }).first().waitFor();
    await say('Read this');
    await message(page, 'Three notes, and').waitFor();

    await say('Tidy up');
    await page.getByRole('group', { name: 'Run a command?' }).getByText('Delete the old files').waitFor();
    await page.getByRole('button', { name: 'Allow', exact: true }).click();
    await page.getByRole('group', { name: 'Run a command?' }).getByText('Publish the notes').waitFor();
    await page.getByRole('button', { name: 'Deny' }).press('Enter');
    await page.getByRole('radio', { name: 'Archive' }).click();
    await message(page, 'You chose: Archive').waitFor();
    const [workspace = ''] = await readdir(join(userData, 'Tevu/Agents'));
    // The allowed command has left its file, and the denied one has not.
    expect(['tidy', 'public'].map((file) => existsSync(join(userData, 'Tevu/Agents', workspace, file)))).toEqual([true, false]);

    await say('Count');
    await message(page, 'No.1 No.2').waitFor();
    // The counting turn is still running, so these three wait. The last is left unfinished on
    // purpose and completed by the edit below.
    for (const text of ['first', 'second', 'thi']) await say(text);
    await page.getByRole('button', { name: 'Edit message 3' }).focus();
    // The third message moves up twice, from 3 to 2 to 1, and the others become `first`, `second`
    // behind it. The wait between the presses makes sure that the focus has followed the moved
    // message, since the next press acts on what is focused.
    for (const place of [2, 1]) {
      await page.keyboard.press('Alt+ArrowUp');
      await page.locator(`:focus[aria-label="Edit message ${place}"]`).waitFor();
    }
    await page.keyboard.press('Enter');
    // Typing before the field holds the old text would not complete it. With `thi` in place, `rd`
    // makes `third`.
    await field(page).filter({ hasText: 'thi' }).waitFor();
    await say('rd');

    await chats(page).getByRole('button', { name: /^Otto/ }).press('Shift+F10');
    // The menu takes the focus a moment after it shows, also from one of its items.
    await page.getByRole('menu').and(page.locator(':focus')).waitFor();
    await page.getByRole('menuitem', { name: 'Open in a window' }).press('Enter');
    const other = await application.waitFor(() => application.pages[1]);
    await eventually(async () =>
      expect(await waiting(other).locator('.agent-queue-text').allTextContents()).toEqual(['third', 'first', 'second']),
    );
    // The stop comes from the second window and ends the counting. The waiting messages then go
    // out, and `third` among them brings `All done.`.
    await other.getByRole('button', { name: 'Stop' }).click();
    for (const one of [page, other]) await message(one, 'All done.').waitFor();
    // What was said before the stop still comes into view
    const counted = (await otto.texts()).find((text) => text.startsWith('No.1'))!;
    for (const one of [page, other]) await message(one, counted.trim()).waitFor();
    // The button disappears when nothing runs any more, so the texts compared next have stopped
    // growing.
    for (const one of [page, other]) await one.getByRole('button', { name: 'Stop' }).waitFor({ state: 'detached' });
    await other.setViewportSize({ width: 700, height: 2000 });
    // The windows may catch up at different times, so the reading is repeated until both say the
    // same.
    chat = await eventually(async () => {
      const here = await said(page);
      expect(await said(other)).toEqual(here);
      return here;
    });
  }
  expect(chat).toHaveLength(11);
  expect(chat[0]).toContain('notes.txt');
  const [last] = (await codex.received('turn/start')).slice(-1);
  // The three waiting messages went to Codex as one input, in the order that the person gave them.
  expect(last?.params?.input).toEqual([expect.objectContaining({ text: expect.stringMatching(/third\s+first\s+second$/) })]);

  await using application = await startApplication(options);
  const { page } = application;
  await page.setViewportSize({ width: 1200, height: 2000 });
  // No chat is opened by hand in this run: the application must come back to Otto by itself, with
  // the same texts down to the times.
  await eventually(async () => expect(await said(page)).toEqual(chat));
});
