import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { BridgeObject } from '@tevu/contracts/bridge-object';
import type { Page } from 'playwright';
import { expect, it } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest, askAgents, heardEvents, listen } from './support/agent-under-test.ts';
import { type ApplicationUnderTest, startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import type { CodexScenario } from './support/scripted-codex.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

declare const tevu: BridgeObject;
declare const document: { readonly activeElement: { readonly ariaLabel: string | null } | null };

const startWithOtto = async (turns: CodexScenario['turns']) => {
  const codex = await installScriptedCodex(await temporaryFolder(), { turns });
  const application = await startApplication({ environment: codex.environment });
  const otto = await AgentUnderTest.create(application, 'Otto');
  return { application, otto, codex };
};
/** The agent's chat in a window of its own. */
const openChat = async (application: ApplicationUnderTest, { id: agentId }: AgentUnderTest): Promise<Page> => {
  await application.page.evaluate((target) => tevu.openChatWindow(target), { serverId: 'local', agentId });
  const chat = await application.waitFor(() => application.pages[1]);
  await composer(chat).waitFor();
  return chat;
};
const composer = (chat: Page) => chat.getByRole('textbox', { name: /Otto/ });
const focused = (chat: Page) => chat.evaluate(() => document.activeElement?.ariaLabel);

it('runs a command only once the person allows it, and leaves the focus where the person writes', async () => {
  const lines = Array.from({ length: 30 }, (_, line) => `echo ${line} >> long.txt`).join('\n');
  const { application, otto } = await startWithOtto([
    { when: 'first', steps: [{ run: 'pwd; echo yes > first.txt', because: 'Write the first file' }] },
    { when: 'second', steps: [{ run: 'echo yes > second.txt', because: 'Write the second file' }, { say: 'Went on.' }] },
    { when: 'long', steps: [{ run: lines, because: 'Write many lines' }] },
  ]);
  await using _ = application;
  const chat = await openChat(application, otto);
  await composer(chat).pressSequentially('first');
  await chat.keyboard.press('Enter');
  const card = chat.getByRole('group', { name: 'Run a command?' });
  await card.waitFor();
  await chat.keyboard.type('and then');
  const { workspacePath: workspace } = (await askAgents(application, 'listAgents'))[0]!;
  expect(await composer(chat).textContent()).toContain('and then');
  expect(existsSync(join(workspace, 'first.txt'))).toBe(false);
  await card.getByRole('button', { name: 'Allow', exact: true }).click();
  await eventually(async () => expect(await readFile(join(workspace, 'first.txt'), 'utf8')).toBe('yes\n'));
  await card.waitFor({ state: 'detached' });
  await eventually(async () => expect(await focused(chat)).toContain('Otto'));

  await otto.send('second');
  await card.getByRole('button', { name: 'Deny' }).press('Enter');
  await chat.getByText('Went on.').waitFor();
  expect(existsSync(join(workspace, 'second.txt'))).toBe(false);
  await eventually(async () => expect(await focused(chat)).toContain('Otto'));

  // A page that comes later hears only the beginning of a long command.
  await otto.send('long');
  await card.waitFor();
  await chat.reload();
  const allow = card.getByRole('button', { name: 'Allow', exact: true });
  await allow.waitFor();
  expect(await allow.isDisabled()).toBe(true);
  await card.getByRole('button', { name: 'Show all' }).click();
  await card.getByText('echo 29 >> long.txt').waitFor();
  await allow.click();
  await eventually(async () => expect((await readFile(join(workspace, 'long.txt'), 'utf8')).split('\n')).toHaveLength(31));
});

it('takes answers by choice and in own words, waits longer when asked to, and follows another window', async () => {
  const ask = 'Which colour should the door have?';
  const block = {
    type: 'confirm',
    title: 'Paint it today?',
    fields: [{ label: 'Coats', select: 'coats', options: ['One', 'Two'] }],
    actions: [{ id: 'yes', label: 'Paint' }],
  };
  const { application, otto, codex } = await startWithOtto([
    { when: 'paint', steps: [{ call: 'ask_ui', with: { block } }] },
    { when: 'door', steps: [{ ask, choices: ['Green (recommended)', 'Red'] }] },
  ]);
  await using _ = application;
  const chat = await openChat(application, otto);
  await listen(application);
  const card = chat.getByRole('group', { name: 'Question', exact: true });
  const answers = async () => {
    const lines = await codex.received();
    return lines.flatMap((line) => {
      const { result } = line as { result?: { answers?: { question?: { answers: string[] } } } };
      return result?.answers?.question?.answers ?? [];
    });
  };

  await otto.send('door');
  await card.getByText('in 10 min.').first().waitFor();
  await card.getByRole('button', { name: 'Wait' }).click();
  await eventually(async () => {
    const deadlines = (await heardEvents(application, 'prompt')).map(({ autoPick }) => Date.parse(autoPick?.at ?? ''));
    expect(deadlines.at(-1)).toBeGreaterThan(deadlines[0]!);
  });
  await card.getByRole('radio', { name: /Green/ }).click();
  await chat.getByText('You chose: Green').waitFor();

  await otto.send('door again');
  await card.getByRole('textbox').fill('Blue, like the sea');
  await chat.keyboard.press('Enter');
  await chat.getByText('You chose: Blue, like the sea').waitFor();

  await otto.send('door once more');
  await card.waitFor();
  const { requestId } = (await heardEvents(application, 'prompt')).at(-1)!;
  await askAgents(application, 'respondToPrompt', { requestId, answers: { question: ['Red'] } });
  await card.waitFor({ state: 'detached' });
  await expect.poll(answers).toEqual(['Green (recommended)', 'Blue, like the sea', 'Red']);

  await otto.send('paint');
  await chat.getByRole('combobox', { name: 'Coats' }).selectOption('Two');
  await chat.getByRole('button', { name: 'Paint' }).click();
  await chat.getByText('Paint · Two').waitFor();
});
