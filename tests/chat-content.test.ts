import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest, askAgents } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { recordingOpener } from './support/recording-opener.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

const PIXEL = 'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==';

test('what the messages of a chat name opens where the person looks at it', async () => {
  const codex = await installScriptedCodex(await temporaryFolder());
  const { environment, opened } = await recordingOpener();
  await using application = await startApplication({ environment: { ...codex.environment, ...environment } });
  const { page } = application;
  const ann = await AgentUnderTest.create(application, 'Ann');
  const { workspacePath } = (await askAgents(application, 'listAgents'))[0]!;
  const named = 'See `notes/plan.md:2`, the folder [notes](notes/), also as [papers](./notes), `chart.png`';
  const answer = `${named}, \`${join(workspacePath, 'sums.csv')}\` and [the source](https://source.example/page).`;
  await codex.play({ turns: [{ steps: [{ say: answer }] }] });
  mkdirSync(join(workspacePath, 'notes'));
  writeFileSync(join(workspacePath, 'notes', 'plan.md'), '# The plan\nFirst this\nThen that\n');
  writeFileSync(join(workspacePath, 'sums.csv'), 'name,sum\nrent,900\n');
  writeFileSync(join(workspacePath, 'chart.png'), Buffer.from(PIXEL, 'base64'));
  await ann.send('Go on with @[Then that](quote:workspace-file:notes/plan.md#L3)');
  await eventually(async () => expect((await ann.texts()).at(-1)).toBe(answer));
  await page.reload();
  await page.getByRole('complementary', { name: 'Chats' }).getByText('Ann', { exact: true }).click();

  const dialog = page.getByRole('dialog');
  const open = async (name: string): Promise<void> => {
    await page.getByRole('button', { name }).first().click();
    await dialog.waitFor();
  };
  const close = async (): Promise<void> => {
    await page.keyboard.press('Escape');
    await dialog.waitFor({ state: 'detached' });
  };
  /** The lines that are marked, counted from 0. */
  const marked = () => dialog.locator('.file-view-mark').getAttribute('style');

  await open('Open plan.md:2');
  await dialog.getByText('# The plan').waitFor();
  expect(await marked()).toContain('--first: 1');
  await close();
  await open('Then that');
  await dialog.getByText('# The plan').waitFor();
  expect(await marked()).toContain('--first: 2');
  await close();
  // From the folder to the file, which is formatted now that nobody asked for a line.
  await open('Open the folder notes');
  await dialog.getByRole('button', { name: 'plan.md' }).click();
  await dialog.getByRole('heading', { name: 'The plan' }).waitFor();
  await close();
  await open('Open notes');
  await dialog.getByRole('button', { name: 'plan.md' }).waitFor();
  await close();
  // The answer brought a copy of the file along.
  await eventually(async () => expect((await ann.messages()).at(-1)?.attachments).toMatchObject([{ name: 'sums.csv' }]));
  rmSync(join(workspacePath, 'sums.csv'));
  await open('Open sums.csv');
  await dialog.getByText('rent').waitFor();
  await close();
  // The picture stands below the answer that names it.
  await open('Show chart.png');
  await dialog.getByRole('img', { name: 'chart.png' }).waitFor();
  await close();
  await page.getByRole('link', { name: 'the source' }).click();
  await eventually(async () => expect(opened()).toEqual(['https://source.example/page']));
});

test('a page that an agent made runs in its own frame in the chat', async () => {
  const html = '<h1 id="title">Sales</h1><script>title.textContent = "Sales of March";</script>';
  const call = { call: 'tool_call', with: { name: 'show_visual', arguments: { title: 'Sales', html, height: 240 } } };
  const codex = await installScriptedCodex(await temporaryFolder(), { turns: [{ steps: [call, { say: 'Here it is.' }] }] });
  await using application = await startApplication({ environment: codex.environment });
  const { page } = application;
  const ann = await AgentUnderTest.create(application, 'Ann');
  await ann.send('Show me the sales');
  await eventually(async () => expect((await ann.texts()).at(-1)).toBe('Here it is.'));
  await page.getByRole('complementary', { name: 'Chats' }).getByText('Ann', { exact: true }).click();
  // Our own page around it keeps it from leading its frame anywhere.
  const visual = page.frameLocator('iframe').frameLocator('iframe');
  await visual.getByRole('heading', { name: 'Sales of March' }).waitFor();
});

test('a message that is copied brings its file along', async () => {
  const folder = await temporaryFolder();
  const codex = await installScriptedCodex(folder, { turns: [{ steps: [{ say: 'I have read it.' }] }] });
  await using application = await startApplication({ environment: codex.environment });
  const { page } = application;
  await AgentUnderTest.create(application, 'Ann');
  await page.getByRole('complementary', { name: 'Chats' }).getByText('Ann', { exact: true }).click();
  const file = join(folder, 'notes.txt');
  writeFileSync(file, 'Three notes');
  await page.locator('input[type=file]').setInputFiles(file);
  const inComposer = page.locator('.composer-dock').getByRole('button', { name: 'notes.txt' });
  await inComposer.first().waitFor();
  const field = page.getByRole('textbox', { name: 'Message to Ann' });
  await field.fill('Read this');
  await field.press('Enter');
  const message = page.getByRole('article').filter({ hasText: 'Read this' }).first();
  await message.getByRole('button', { name: 'Show notes.txt' }).waitFor();
  await inComposer.first().waitFor({ state: 'detached' });
  // The answer moves the message up, from under a pointer that is there too early.
  await page.getByRole('article').getByText('I have read it.').waitFor();
  await page.getByRole('button', { name: 'Stop' }).waitFor({ state: 'detached' });

  await message.hover();
  await message.getByRole('button', { name: 'Copy', exact: true }).click();
  await field.click();
  await page.keyboard.press('Control+V');
  await inComposer.first().waitFor();
  expect(await field.textContent()).toContain('Read this');
});

test('the answer of another agent shows what it answers, and leads there', async () => {
  const codex = await installScriptedCodex(await temporaryFolder(), {
    turns: [
      { when: 'How many are open', steps: [{ say: 'Twelve' }] },
      { when: 'Twelve', steps: [{ say: 'There are twelve.' }] },
      {
        when: 'Ask Ben',
        steps: [{ call: 'send_message', with: { recipientAgentIds: ['Ben'], text: 'How many are open?' } }, { say: 'I asked.' }],
      },
    ],
  });
  await using application = await startApplication({ environment: codex.environment });
  const { page } = application;
  const ann = await AgentUnderTest.create(application, 'Ann');
  await AgentUnderTest.create(application, 'Ben');
  await ann.send('Ask Ben');
  await page.getByRole('complementary', { name: 'Chats' }).getByText('Ann', { exact: true }).click();
  const marker = page.locator('.chat-action-row').filter({ hasText: 'Message from' });
  await marker.getByRole('button').last().click();
  const answer = page.getByRole('article').filter({ hasText: 'Twelve' });
  await answer.getByText('How many are open?').waitFor();
  await answer.getByRole('button', { name: 'Show the message' }).click();
  await page.locator('.chat-action-row').filter({ hasText: 'Wrote to' }).waitFor();
});
