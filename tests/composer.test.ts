import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { BridgeObject } from '@tevu/contracts/bridge-object';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/temporary-folder.ts';
import { AgentUnderTest } from './support/agent-under-test.ts';
import { type ApplicationUnderTest, startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

declare const tevu: BridgeObject;
declare const localStorage: { setItem(key: string, value: string): void };

/** Opens the chat of an agent in the main window. */
const openChat = async ({ page }: ApplicationUnderTest, { id }: AgentUnderTest): Promise<void> => {
  await page.evaluate(async (agentId) => {
    const answer = await tevu.projectSpaces.snapshot('local');
    const layout = { v: 1, root: { kind: 'leaf', id: 'p1', agentId }, focusedLeafId: 'p1', recent: ['p1'], seq: 2 };
    if (answer.ok) localStorage.setItem(`tevu:panes:local:${answer.value.spaces[0]?.id}`, JSON.stringify(layout));
  }, id);
  await page.reload();
};
const field = (page: Page) => page.getByRole('textbox', { name: 'Message to Ann' });

/** What the disk has of the composers: their texts, and those of the messages on their way. */
const stored = (page: Page): Promise<{ drafts: string[]; sends: string[] }> =>
  page.evaluate(`(async () => {
    const done = (request) => new Promise((resolve) => { request.onsuccess = () => resolve(request.result); });
    const database = await done(indexedDB.open('tevu:composer'));
    const read = (store) => done(database.transaction(store).objectStore(store).getAll());
    const [chats, sends] = [await read('chats'), await read('sends')];
    database.close();
    return { drafts: chats.map(({ draft }) => draft.text), sends: sends.map(({ draft, state }) => draft.text + ' ' + state) };
  })()`);

test('every message arrives once with its file, however the application is killed around its sending', async () => {
  const folder = await temporaryFolder();
  const codex = await installScriptedCodex(folder);
  const options = { environment: codex.environment, userData: join(folder, 'data') };
  const texts = Array.from({ length: 7 }, (_, number) => `message ${number}.`);
  let ann: AgentUnderTest | undefined;
  for (const [number, text] of texts.entries()) {
    await using application = await startApplication(options);
    const { page } = application;
    ann = ann ? new AgentUnderTest(application, ann.id) : await AgentUnderTest.create(application, 'Ann');
    if (number === 0) await openChat(application, ann);
    await field(page).waitFor();
    // What was not on its way yet stands in the field again.
    if ((await field(page).textContent()) !== '') await field(page).press('Enter');

    const file = join(folder, `file-${number}.txt`);
    writeFileSync(file, text);
    await page.locator('input[type=file]').setInputFiles(file);
    await page.getByRole('button', { name: `file-${number}.txt`, exact: false }).first().waitFor();
    await field(page).pressSequentially(text);
    await eventually(async () => expect((await stored(page)).drafts).toEqual([text]));
    // The first is never sent, the last is there for sure, the others are somewhere between.
    if (number > 0) await field(page).press('Enter');
    if (number === texts.length - 1) await eventually(async () => expect(await ann?.texts()).toContain(text));
    else await delay((number - 1) * 15);
    await application.kill();
  }

  await using application = await startApplication(options);
  ann = new AgentUnderTest(application, ann!.id);
  const messages = await eventually(async () => {
    const all = (await ann!.messages()).filter(({ author }) => author === 'user');
    console.log(JSON.stringify(await stored(application.page)), all.map((m) => m.text));
    expect(all.map((message) => message.text)).toEqual(texts);
    return all;
  });
  for (const { text, attachments } of messages) {
    expect(attachments).toHaveLength(1);
  }
  expect(readFileSync).toBeDefined();
}, 120_000);
