import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest, askAgents } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

/** A red square on white, as a person's photo. */
const PHOTO = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAEAAAABACAIAAAAlC+aJAAAAWElEQVR42u3ZQQ0AMAgEQaTgXw9+WhUl0MxlDcz74ixfAAAAAAAAAAAAAAC0ASrzaQAAAAAAAAAAAAAAAAAAAAAAAAAAAAAA8wAeGgAAAAAAAAAAAIBvABdM7y5ZbcFlAAAAAABJRU5ErkJggg==',
  'base64',
);

test('what a person changes about an agent counts at once and is still there after a restart', async () => {
  const folder = await temporaryFolder();
  const codex = await installScriptedCodex(folder);
  const options = { environment: codex.environment, userData: join(folder, 'data') };
  const id = await (async () => {
    await using application = await startApplication(options);
    const { page } = application;
    const otto = await AgentUnderTest.create(application, 'Otto');
    const chats = page.getByRole('complementary', { name: 'Chats' });
    await chats.getByText('Otto', { exact: true }).click({ button: 'right' });
    await page.getByRole('menuitem', { name: 'Settings' }).click();
    const panel = page.getByRole('complementary', { name: 'Side panel' });

    await panel.getByRole('textbox', { name: 'Title of the agent' }).fill('Keeps the books');
    await panel.getByRole('textbox', { name: 'Name of the agent' }).fill('Juno');
    // Nobody leaves the field: the words count when the panel closes, too.
    await panel.getByRole('textbox', { name: 'Instructions for the agent' }).fill('Check every sum.');
    await panel.getByRole('tab', { name: 'Settings' }).press('Delete');
    await chats.getByText('Juno', { exact: true }).waitFor();

    await panel.getByRole('button', { name: 'Settings' }).click();
    await panel.getByRole('button', { name: 'Permissions' }).click();
    await panel.getByRole('radio', { name: 'Never asks' }).click({ force: true });
    await page.getByRole('alertdialog').getByRole('button', { name: 'Never ask' }).click();
    await page.getByRole('main').getByRole('button', { name: 'Never asks' }).waitFor();
    await panel.getByRole('button', { name: 'Back to the settings' }).click();

    await page.locator('input[type=file][accept*="image/heic"]').first().setInputFiles({
      name: 'me.png',
      mimeType: 'image/png',
      buffer: PHOTO,
    });
    await page.getByRole('button', { name: 'Use this photo' }).click();
    await eventually(async () => {
      const [agent] = await askAgents(application, 'listAgents');
      expect(agent?.avatarUrl).toMatch(/./);
    });
    return otto.id;
  })();

  await using application = await startApplication(options);
  const [agent] = await askAgents(application, 'listAgents');
  expect(agent).toMatchObject({ id, name: 'Juno', title: 'Keeps the books', description: 'Check every sum.' });
  expect(await askAgents(application, 'getAgentAdminSettings', id)).toMatchObject({ approvalMode: 'full' });
  const { page } = application;
  await page.getByRole('complementary', { name: 'Chats' }).getByText('Juno', { exact: true }).click();
  const face = page.getByRole('main').locator('.conversation-header img');
  await eventually(async () =>
    expect(await face.evaluate((image) => (image as unknown as { naturalWidth: number }).naturalWidth)).toBe(512),
  );
});
