/*
 * Checks that the composer neither loses nor doubles what a person writes, across killed
 * applications and between two windows. The first test sends six messages with a file over six
 * runs on one data folder, ends the runs at different moments, and compares what arrived in a
 * seventh. The second lets two windows reach for the same waiting message, then repeats the save
 * directly against the application. Both read the composer database in the page, to know what is
 * on the disk before they go on.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { BridgeObject } from '@tevu/contracts/bridge-object';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest, askAgents } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

/**
 * This exists in the page, not in the test process. The declaration gives it a type for the
 * function that `page.evaluate` runs there.
 */
declare const tevu: BridgeObject;

const openChat = (page: Page) => page.getByRole('complementary', { name: 'Chats' }).getByRole('button', { name: /^Ann/ }).click();
const field = (page: Page) => page.getByRole('textbox', { name: 'Message to Ann' });
const waiting = (page: Page) => page.getByRole('region', { name: 'Waiting messages' }).getByRole('listitem');

/**
 * Just the parts that these tests compare. `edit` is null while no waiting message is being
 * edited, and its two ids name the message and the one attempt to edit it.
 */
interface KeptChat {
  readonly draft: { readonly text: string; readonly attachments: readonly unknown[] };
  readonly edit: { readonly deliveryId: string; readonly editId: string } | null;
}
/** What the disk has of the composers. */
const keptChats = (page: Page): Promise<KeptChat[]> =>
  page.evaluate(`(async () => {
    const done = (request) => new Promise((resolve) => { request.onsuccess = () => resolve(request.result); });
    const database = await done(indexedDB.open('tevu:composer'));
    const chats = await done(database.transaction('chats').objectStore('chats').getAll());
    database.close();
    return chats;
  })()`);

test('every message arrives once with its file, however the application is killed around its sending', async () => {
  const folder = await temporaryFolder();
  const codex = await installScriptedCodex(folder);
  const options = { environment: codex.environment, userData: join(folder, 'data') };
  const texts = Array.from({ length: 6 }, (_, number) => `message ${number}.`);
  let agentId = '';
  // Each round has an application of its own, and `texts` gives both the order and the expected
  // result.
  for (const [number, text] of texts.entries()) {
    await using application = await startApplication(options);
    const { page } = application;
    // The agent is created in the first round. Later rounds find it in the shared data folder.
    if (agentId === '') agentId = (await AgentUnderTest.create(application, 'Ann')).id;
    await openChat(page);
    // What had not left yet stands in the field again, with its file.
    await field(page).and(page.locator('[contenteditable=true]')).waitFor();
    // Text in the field means that the message of the round before never left. It is sent first,
    // so the order holds: `message 0.` goes out in round 1, ahead of `message 1.`.
    if ((await field(page).textContent()) !== '') await field(page).press('Enter');

    const file = join(folder, `file-${number}.txt`);
    writeFileSync(file, text);
    await page.locator('input[type=file]').setInputFiles(file);
    await page
      .getByRole('button', { name: `file-${number}.txt` })
      .first()
      .waitFor();
    await field(page).pressSequentially(text);
    // The kill may come right after this, so the draft must be on the disk by now. Matching the
    // arrays also fixes their lengths: one chat with one attachment, which the file of an earlier
    // message would break.
    await eventually(async () => expect(await keptChats(page)).toMatchObject([{ draft: { text, attachments: [{}] } }]));
    // The first is killed before it is sent, the last after it has arrived, the others somewhere on their way.
    if (number > 0) await field(page).press('Enter');
    // Rounds 0 to 4 wait 0, 8, 16, 24 and 32 milliseconds, so the kill meets the sending at
    // different stages. The last round waits for the arrival instead, as no later round could send
    // its message again.
    if (number === texts.length - 1) {
      await eventually(async () => expect(await new AgentUnderTest(application, agentId).texts()).toContain(text));
    } else await delay(number * 8);
    await application.kill();
  }

  await using application = await startApplication(options);
  const ann = new AgentUnderTest(application, agentId);
  const messages = await eventually(async () => {
    const all = (await ann.messages()).filter(({ author }) => author === 'user');
    // Comparing the whole list catches a lost message, a doubled one and a wrong order alike.
    expect(all.map(({ text }) => text)).toEqual(texts);
    return all;
  });
  const contents = messages.map(({ attachments = [] }) =>
    application.page.evaluate(
      (files) => Promise.all(files.map(async (file) => (await fetch(file ?? '')).text())),
      attachments.map(({ previewUrl }) => previewUrl),
    ),
  );
  // Each file was written with the text of its message, so message 3 must have exactly one file
  // that reads `message 3.`. A file that is lost, doubled or attached to another message shows
  // here.
  expect(await Promise.all(contents)).toEqual(texts.map((text) => [text]));
  await eventually(async () => expect(await keptChats(application.page)).toEqual([]));
});

test('two windows edit one waiting message: the second is refused, and a save that comes again changes nothing', async () => {
  const folder = await temporaryFolder();
  // This turn never finishes, which keeps the later messages waiting where they can be edited.
  const codex = await installScriptedCodex(folder, { turns: [{ when: 'task', steps: [{ stall: true }] }] });
  await using application = await startApplication({ environment: codex.environment });
  const { page } = application;
  const { id: agentId } = await AgentUnderTest.create(application, 'Ann');
  await openChat(page);
  await page.evaluate((id) => tevu.openChatWindow({ serverId: 'local', agentId: id }), agentId);
  // The new window takes a moment to appear. Until then nothing is found and the wait goes on.
  const other = await application.waitFor(() => application.pages.find((one) => one !== page));
  const windows = [page, other];

  await field(page).pressSequentially('A task');
  await field(page).press('Enter');
  await page.getByRole('button', { name: 'Stop' }).waitFor();
  for (const text of ['later', 'last']) {
    await field(page).pressSequentially(text);
    await field(page).press('Enter');
  }
  // This draft is in the field when the edit begins. It has to step aside for the edited text and
  // come back after the save.
  await field(page).pressSequentially('half written');

  // Both buttons get the focus first, so that the two key presses can go out together and compete
  // for the edit.
  for (const one of windows) await one.getByRole('button', { name: 'Edit message 1' }).focus();
  await Promise.all(windows.map(({ keyboard }) => keyboard.press('Enter')));
  const isRefused = (one: Page) => one.getByText('is being edited on another device').first().isVisible();
  // Either window may win. Sorting makes the check independent of which: exactly one is refused.
  await eventually(async () => expect((await Promise.all(windows.map(isRefused))).toSorted()).toEqual([false, true]));
  // Both show the one edit that there is.
  for (const one of windows) await eventually(async () => expect(await field(one).textContent()).toBe('later'));

  await field(other).press('End');
  await field(other).pressSequentially(' today');
  // The ids of the edit are taken while it is open, because the repeated save below needs them
  // after it has ended.
  const [kept] = await eventually(async () => {
    const chats = await keptChats(page);
    expect(chats).toMatchObject([{ draft: { text: 'later today' } }]);
    return chats;
  });
  await field(other).press('Enter');
  for (const one of windows) {
    await eventually(async () =>
      expect(await waiting(one).allTextContents()).toEqual([
        expect.stringMatching(/^later today/),
        expect.stringMatching(/^last/),
      ]),
    );
    await eventually(async () => expect(await field(one).textContent()).toBe('half written'));
  }

  // From here the save goes straight to the application with the ids of the finished edit, as if
  // the same request came a second time.
  const { deliveryId, editId } = kept!.edit!;
  const save = (text: string) => {
    const message = { agentId, deliveryId, editId, text, keepAttachmentIds: [], attachmentDraftIds: [] };
    return askAgents(application, 'editQueuedMessage', { action: 'save', ...message });
  };
  const before = await askAgents(application, 'listQueue', agentId);
  // The same text again is accepted and returns the queue as it was. Another text under the same
  // `editId` is rejected, and the queue must be equal after that too.
  expect(await save('later today')).toEqual(before);
  await expect(save('something else')).rejects.toThrow();
  expect(await askAgents(application, 'listQueue', agentId)).toEqual(before);
});
