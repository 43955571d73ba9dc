/*
 * Takes a person from an empty application to an agent that answers, in three ways: by pointer
 * after signing in, by adding a ready agent unchanged, and by keyboard alone. A scripted program
 * plays the other side, and the constants tie both together: the wish leads to a profile, the
 * question to an answer. The tests then look at what the program received or what the application
 * stored, not just at the screen.
 */
import { join } from 'node:path';
import type { Locator, Page } from 'playwright';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { askAgents } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { installScriptedCodex, type ScriptedCodexInstallation } from './support/scripted-codex-installation.ts';

const WISH = 'Somebody who reads the support inbox';
const QUESTION = 'Who are you?';
const ANSWER = 'I am your first agent.';
const PROFILE = {
  name: 'Kit',
  title: 'Answers customers',
  description: 'Read the support inbox every morning.',
  avatarSeed: 'kit',
  avatarHue: null,
  sectionId: null,
  starterPrompts: [],
};
/**
 * The first reply is a profile as JSON text, which is how the keyboard test comes to an agent
 * called Kit.
 */
const TURNS = [
  { when: WISH, steps: [{ say: JSON.stringify(PROFILE) }] },
  { when: QUESTION, steps: [{ say: ANSWER }] },
];

const answerIsShown = (page: Page): Promise<void> => page.getByRole('main').getByText(ANSWER).waitFor();

/** The one turn in which the program got the question. */
const turnWithQuestion = async (codex: ScriptedCodexInstallation) => {
  // Other turns, such as the one that makes the profile, are left out. Exactly one may remain, so
  // a question that was sent twice fails here.
  const turns = (await codex.received('turn/start')).filter(({ params }) => JSON.stringify(params!.input).includes(QUESTION));
  expect(turns).toHaveLength(1);
  return turns[0]!.params!;
};

test('by pointer: a person signs in to their program and takes a ready agent, which answers', async () => {
  const folder = await temporaryFolder();
  // Without an account the page shows the command for signing in. The script played afterwards no
  // longer says so, and the page learns of it through Check again.
  const codex = await installScriptedCodex(folder, { account: null });
  await using application = await startApplication({ environment: codex.environment, userData: join(folder, 'data') });
  const { page } = application;
  await page.getByText('codex login').waitFor();
  await codex.play({ turns: TURNS });
  await page.getByRole('button', { name: 'Check again' }).click();

  await page.getByRole('button', { name: 'Engineer' }).click();
  await page.getByRole('button', { name: 'Edit before adding' }).click();
  await page.getByRole('button', { name: 'Model' }).click();
  // This is not the model that the other two tests see on the button, so finding it in the turn
  // proves that the choice was passed on.
  await page.getByRole('option', { name: 'GPT-6-Sol' }).click();
  await page.getByRole('button', { name: 'Create the agent' }).click();
  await page.getByRole('textbox', { name: 'Message to Engineer' }).click();
  await page.keyboard.insertText(QUESTION);
  await page.getByRole('button', { name: 'Send' }).click();
  await answerIsShown(page);
  expect(await turnWithQuestion(codex)).toMatchObject({ model: 'gpt-6-sol' });
});

test('a ready agent is added as it is, in the section that the person chose', async () => {
  const codex = await installScriptedCodex(await temporaryFolder());
  await using application = await startApplication({ environment: codex.environment });
  const { page } = application;
  // The section must exist before it can be chosen in the page below.
  await askAgents(application, 'mutateSidebarLayout', { type: 'create', name: 'Office' });
  // The name of a model on the button shows that the program has been found and its models are
  // known.
  await page.getByRole('button', { name: 'GPT-6-Luna' }).waitFor();
  await page.getByRole('button', { name: 'No section' }).click();
  await page.getByRole('option', { name: 'Office' }).click();

  await page.getByRole('button', { name: 'Bookkeeper' }).click();
  // The second click must not add a second agent; the list compared below has to hold exactly one.
  await page.getByRole('button', { name: 'Add the agent' }).dblclick();
  await page.getByRole('textbox', { name: 'Message to Bookkeeper' }).and(page.locator(':focus')).waitFor();
  await page.getByRole('button', { name: 'Which invoices are still open?' }).waitFor();
  const agents = await askAgents(application, 'listAgents');
  expect(agents).toMatchObject([{ templateId: 'bookkeeper', title: 'Invoices and receipts', model: 'gpt-6-luna' }]);
  const { sections, agentAssignments } = await askAgents(application, 'getSidebarLayout');
  // The whole map is compared, so one agent in one section is all it may contain.
  expect(agentAssignments).toEqual({ [agents[0]!.id]: sections[0]!.id });
});

test('by keyboard alone: a person says what they need, and the agent that is made of it answers', async () => {
  const folder = await temporaryFolder();
  const codex = await installScriptedCodex(folder, { turns: TURNS });
  await using application = await startApplication({ environment: codex.environment, userData: join(folder, 'data') });
  const { page } = application;
  // Joins the control with whatever has the focus, and so waits until they are the same element.
  const hasFocus = (control: Locator): Promise<void> => control.and(page.locator(':focus')).waitFor();

  await page.getByRole('button', { name: 'GPT-6-Luna' }).waitFor();
  // Nothing is clicked in this test. Keys go to whatever has the focus, so each press has to wait
  // until the application has moved it there by itself.
  await hasFocus(page.getByRole('textbox', { name: 'Say it in your own words' }));
  await page.keyboard.type(WISH);
  await page.keyboard.press('ControlOrMeta+Enter');
  await hasFocus(page.getByRole('button', { name: 'Create the agent' }));
  await page.keyboard.press('Enter');
  await hasFocus(page.getByRole('textbox', { name: 'Message to Kit' }));
  await page.keyboard.type(QUESTION);
  await page.keyboard.press('Enter');
  await answerIsShown(page);
  // Called for its check that the question arrived once; the result is not needed.
  await turnWithQuestion(codex);
});
