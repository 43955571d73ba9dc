/*
 * Registers a scripted program as a custom agent, lets Otto use it, and changes one of its
 * settings in the side panel and back. The program's answers name the settings it was given, so
 * each turn shows in the chat what was in force.
 */
import { join } from 'node:path';
import type { BridgeObject } from '@tevu/contracts/bridge-object';
import { expect, test } from 'vitest';
import { AgentUnderTest, askAgents } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';

declare const tevu: BridgeObject;

test('what an agent’s program offers by itself can be set, counts from the next turn, and goes back', async () => {
  await using application = await startApplication();
  const { page } = application;
  // The Node that runs this test also runs the script, so nothing has to be installed.
  const program = { command: process.execPath, args: [join(import.meta.dirname, 'support/scripted-acp.ts')], env: [] };
  await page.evaluate((input) => tevu.customAgents.save(input), { ...program, id: 'mine', name: 'Mine', usagePrompt: null });
  await eventually(async () => {
    const models = await askAgents(application, 'listModels');
    expect(models.map(({ id }) => id)).toContain('mine/default');
  });
  const otto = await AgentUnderTest.create(application, 'Otto');
  await askAgents(application, 'updateAgent', { agentId: otto.id, provider: 'acp', model: 'mine/default' });
  const chats = page.getByRole('complementary', { name: 'Chats' });
  await chats.getByText('Otto', { exact: true }).click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Settings' }).click();
  await otto.send('Hello');
  await page.getByText('Settings: dry, false.').last().waitFor();

  const panel = page.getByRole('complementary', { name: 'Side panel' });
  // `force` skips Playwright's checks whether the element can take a click.
  await panel.getByRole('switch', { name: 'Name the sources' }).click({ force: true });
  await panel.getByText('Counts from the next turn.').waitFor();
  await otto.send('Again');
  await page.getByText('Settings: dry, true.').last().waitFor();
  // The note stands only until a turn has used the change.
  await panel.getByText('Counts from the next turn.').waitFor({ state: 'detached' });

  await panel.getByRole('button', { name: 'Back to its own settings' }).click();
  // The button is offered only while a setting differs from the program's own, so it vanishes with
  // its use.
  await panel.getByRole('button', { name: 'Back to its own settings' }).waitFor({ state: 'detached' });
  await otto.send('And now');
  // Looks at the last text alone: the first answer said the same, so a search of the page could
  // succeed too early.
  await eventually(async () => expect((await otto.texts()).at(-1)).toBe('Settings: dry, false.'));
});
