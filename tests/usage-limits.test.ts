/*
 * Takes an agent into a usage limit and out again by way of another model, then undoes that choice
 * in the agent's settings. The scripted Codex first fails the message and is given a new script
 * before the other model is chosen. What the page shows is compared with what the application
 * reports about the agent.
 */
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest, askAgents } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

test('a message that waits for the end of a usage limit goes to another model, which the agent takes by itself from then on', async () => {
  const codex = await installScriptedCodex(await temporaryFolder(), {
    turns: [{ when: 'Count', steps: [{ fail: 'You’ve hit your usage limit.' }] }],
  });
  await using application = await startApplication({ environment: codex.environment });
  const { page } = application;
  const otto = await AgentUnderTest.create(application, 'Otto');
  // Kept from before the limit, to compare with the model that the agent is to return to.
  const before = (await askAgents(application, 'listAgents'))[0]!;
  await page.getByText('Otto', { exact: true }).first().click();
  await otto.send('Count the boxes');
  await page.getByText('Usage limit reached').first().waitFor();

  // The script is exchanged while the message waits. It fits the same word, so the same message,
  // sent again, now gets an answer.
  await codex.play({ turns: [{ when: 'Count', steps: [{ say: 'Twelve boxes.' }] }] });
  await page.getByRole('button', { name: 'Other ways to go on' }).click();
  // This one choice lets the waiting message go on and also changes the agent, as the checks below
  // show.
  await page.getByRole('menuitem', { name: 'Always go on with GPT-6-Sol' }).click();
  await page.getByText('Twelve boxes.').last().waitFor();
  const [agent] = await askAgents(application, 'listAgents');
  // The agent works with the new model and remembers the earlier one for its return.
  expect(agent).toMatchObject({ model: 'gpt-6-sol', usageLimitReturn: { model: before.model } });

  await page.getByRole('complementary', { name: 'Chats' }).getByText('Otto', { exact: true }).click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Settings' }).click();
  const panel = page.getByRole('complementary', { name: 'Side panel' });
  // The button's name includes the chosen model, so finding it shows that the choice became a
  // setting.
  await panel.getByRole('button', { name: 'Backup models GPT-6-Sol' }).click();
  await panel.getByRole('button', { name: 'Remove GPT-6-Sol' }).click();
  // Forced, so Playwright does not wait for the switch itself to be free to take the click.
  await panel.getByRole('switch', { name: 'Ask before switching' }).click({ force: true });
  // Without the model and with the switch changed, the field must be gone and not just be an empty
  // list. The saving may end after the click, hence the repeated look.
  await eventually(async () => expect((await askAgents(application, 'listAgents'))[0]?.backupModels).toBeUndefined());
});
