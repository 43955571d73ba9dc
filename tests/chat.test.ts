/*
 * Drives the application through its page, with a scripted Codex behind it, and checks where a
 * chat stands while it is read and what a reload keeps. The first test runs the application twice
 * over one data folder: once to create the agent, then again after 200 messages were stored while
 * nothing was running. Its scroll checks measure the layout through the helpers at the top,
 * because what counts is what the reader sees. The second test marks, pins and opens things in a
 * single run and reloads the page midway.
 */
import { join } from 'node:path';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { Page } from 'playwright';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest, askAgents } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';
import { storeMessages } from './support/stored-chat.ts';

/**
 * The numbers run from 0 to 199, so the newest stored message is `message-199`.
 */
const EARLIER = 200;
/**
 * Two neighbours share a turn: 6 is the question and 7 the answer of `turn-3`. The filler is
 * repeated one to nine times, so the rows differ in height. The number is also the minute, which
 * `Date.UTC` carries over: message 75 was said at 01:15.
 */
const earlier = (number: number): ConversationMessage => ({
  id: `message-${number}`,
  turnId: `turn-${Math.floor(number / 2)}`,
  author: number % 2 === 0 ? 'user' : 'assistant',
  text: `Earlier message ${number}. ${'It has some words. '.repeat(1 + (number % 9))}`,
  createdAt: new Date(Date.UTC(2025, 0, 1, 0, number)).toISOString(),
  status: 'completed',
});

const list = (page: Page) => page.locator('.tevu-message-list');
const openChat = async (page: Page) => {
  await page.getByRole('complementary', { name: 'Chats' }).getByText('Otto', { exact: true }).click();
  await page.getByRole('textbox', { name: 'Message to Otto' }).waitFor();
};
/** Where a text stands in the window. */
const topOf = async (page: Page, text: string) => (await page.getByText(text).first().boundingBox())?.y;
/** The first message that can be read, and its place. */
const readMessage = (page: Page) =>
  list(page).evaluate((view) => {
    const { top } = view.getBoundingClientRect();
    const rows = [...view.querySelectorAll('[data-chat-search-message]')];
    // A row that the upper edge cuts through begins above `top` and is skipped, so the row found
    // has its beginning in view.
    const row = rows.find((one) => one.getBoundingClientRect().top > top);
    // `message-181` gives 181. With no such row, or an id of another form, the number becomes NaN,
    // which fails the comparison with 140 below and so keeps that wait going.
    const [, number = Number.NaN] = /^message-(\d+)$/.exec(row?.getAttribute('data-chat-search-message') ?? '') ?? [];
    return { number: Number(number), top: row?.getBoundingClientRect().top ?? Number.NaN };
  });

test('a chat opens at what is new, follows the answer, and stays where its reader is', async () => {
  const folder = await temporaryFolder();
  // The end is exclusive: 0 and 400 give `word-0` to `word-399`, and the last of them tells later
  // that the answer is complete.
  const wordsFrom = (from: number, to: number) =>
    Array.from({ length: to - from }, (_, place) => `word-${from + place}`).join(' ');
  // It still grows while the reader goes back.
  const steps = [{ run: 'true' }, { say: wordsFrom(0, 400), everyMs: 40 }];
  const codex = await installScriptedCodex(folder, {
    turns: [{ when: 'Write a lot', steps }, { steps: [{ say: 'Yes.' }] }],
  });
  const options = { environment: codex.environment, userData: join(folder, 'data') };
  // The inner function bounds the life of the first application. It is disposed of on return, so
  // the messages are stored while no application holds the folder.
  const id = await (async () => {
    await using application = await startApplication(options);
    const otto = await AgentUnderTest.create(application, 'Otto');
    await otto.send('Hello');
    await eventually(async () => expect(await otto.texts()).toContain('Yes.'));
    return otto.id;
  })();
  await storeMessages(
    options.userData,
    id,
    Array.from({ length: EARLIER }, (_, number) => earlier(number)),
  );

  await using application = await startApplication(options);
  const { page } = application;
  // Read up to 180 leaves 181 to 199 as new, so the chat has to open with 181 in view and not at
  // its very end.
  await askAgents(application, 'markConversationRead', { agentId: id, throughMessageId: 'message-180' });
  await openChat(page);
  await page.getByRole('separator', { name: 'New messages' }).waitFor();
  // The place is undefined until the text is drawn, which fails the comparison and leads to
  // another try.
  await eventually(async () => expect(await topOf(page, 'Earlier message 181.')).toBeGreaterThan(0));

  await page.getByRole('textbox', { name: 'Message to Otto' }).fill('Write a lot');
  await page.keyboard.press('Enter');
  await page.getByText('word-60').waitFor();
  // The newest end of this list is at a `scrollTop` of 0. One pixel of either sign is allowed.
  expect(await list(page).evaluate((view) => Math.abs(view.scrollTop) <= 1)).toBe(true);

  // Back, past what was loaded, before the answer goes on.
  await list(page).hover();
  // The wheel acts on what lies under the pointer, hence the hover before it. Forty turns ask for
  // up to 16000 pixels upwards.
  for (let turn = 0; turn < 40; turn += 1) await page.mouse.wheel(0, -400);
  await eventually(async () => expect((await readMessage(page)).number).toBeLessThan(140));
  let before = await readMessage(page);
  // The list may still be moving after the wheel. Two readings in a row must agree in number and
  // place: 120 and then 118 fails, 118 and again 118 passes. `before` then holds the settled place
  // that the end of the answer must not shift.
  await eventually(async () => {
    const earlier = before;
    before = await readMessage(page);
    expect(before).toEqual(earlier);
  });
  // The agent is the one from the first run, now reached by its id through the second application.
  const otto = new AgentUnderTest(application, id);
  await eventually(async () => expect((await otto.texts()).at(-1)).toMatch(/word-399$/));
  const after = await readMessage(page);
  expect(after.number).toBe(before.number);
  // With a precision of 0 the two places may differ by less than half a pixel.
  expect(after.top).toBeCloseTo(before.top, 0);

  // Something that was never loaded, and back to the end.
  await page.getByRole('button', { name: 'Search this chat' }).click();
  // The full stop matters: without it the text would also match messages 70 to 79.
  await page.keyboard.type('earlier message 7.');
  await page.getByText('Earlier message 7.').waitFor();
  await page.keyboard.press('Escape');
  await page.getByRole('button', { name: /^(To the newest message|\d+ new messages?)$/ }).click();
  await page.getByText('word-399').waitFor();
  await eventually(async () => expect(await page.getByText('1 step').isVisible()).toBe(true));
});

test('what a person marks in a chat stays marked, a pinned plan makes room for the next, and files open beside the chat', async () => {
  const plan = (step: string) => ({ plan: [{ step, status: 'pending' as const }] });
  // The first turn also writes `found.txt`, which the side panel opens at the end of the test.
  const codex = await installScriptedCodex(await temporaryFolder(), {
    turns: [
      { when: 'Begin', steps: [plan('Read the log'), { run: 'echo "Three queries" > found.txt' }, { say: 'I have begun.' }] },
      { when: 'Go on', steps: [plan('Write the fix'), { say: 'I went on.' }] },
    ],
  });
  await using application = await startApplication({ environment: codex.environment });
  const { page } = application;
  const otto = await AgentUnderTest.create(application, 'Otto');
  await otto.send('Begin');
  await openChat(page);
  const pinned = page.getByRole('region', { name: 'Pinned messages' });

  await list(page).getByText('I have begun.').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'React' }).click();
  await page.getByRole('menuitem', { name: '👍' }).click();
  await page.getByRole('region', { name: 'Plan' }).getByRole('button', { name: 'Pin' }).click();
  await pinned.getByText('Read the log').waitFor();
  await otto.send('Go on');
  await pinned.getByText('Write the fix').waitFor();
  // Seeing the new plan would not be enough, as both plans could be pinned. One item means that
  // the first has given way.
  await eventually(async () => expect(await pinned.getByRole('listitem').count()).toBe(1));

  // What the page held in memory is gone after this, so the pin and the reaction must come back
  // from what was kept.
  await page.reload();
  await openChat(page);
  await pinned.getByText('Write the fix').waitFor();
  await page.getByRole('button', { name: '👍 from You', pressed: true }).waitFor();

  await page.getByRole('button', { name: 'Open the side panel' }).click();
  const panel = page.getByRole('complementary', { name: 'Side panel' });
  await panel.getByRole('button', { name: 'Files' }).click();
  await panel.getByText('found.txt').click();
  await panel.getByText('Three queries').waitFor();
});
