import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest, askAgents } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

test('a person sees what a change would do before they deny it, and that it was denied', async () => {
  const codex = await installScriptedCodex(await temporaryFolder(), {
    turns: [
      {
        steps: [
          { say: 'I write it down.' },
          { write: 'notes/plan.md', text: 'One\nTwo\n', because: 'Keep it' },
          { say: 'Then not.' },
        ],
      },
    ],
  });
  await using application = await startApplication({ environment: codex.environment });
  const { page } = application;
  const otto = await AgentUnderTest.create(application, 'Otto');
  const [{ workspacePath } = { workspacePath: '' }] = await askAgents(application, 'listAgents');
  await page.getByRole('complementary', { name: 'Chats' }).getByText('Otto', { exact: true }).click();
  await otto.send('Remember this');

  const file = page.getByRole('list', { name: 'Files' }).getByRole('listitem');
  await file.getByTitle(join(workspacePath, 'notes/plan.md')).getByText('notes/plan.md', { exact: true }).waitFor();
  expect(await file.innerText()).toMatch(/Add.*\+2.*One.*Two/s);
  await page.getByRole('button', { name: 'Deny' }).click();

  const folded = page.getByRole('button', { name: /^2 steps.* · 1 not allowed$/ });
  await folded.click();
  await page.getByRole('button', { name: 'Asked to change notes/plan.md Not allowed' }).click();
  await file.getByText('Two').waitFor();
  expect(existsSync(join(workspacePath, 'notes/plan.md'))).toBe(false);
});

test('a question for which the agent does not wait outlives its turn, and the answer reaches the agent as a message', async () => {
  const codex = await installScriptedCodex(await temporaryFolder(), {
    turns: [
      { when: 'logo', steps: [{ askLater: 'Which colour?', choices: ['Green', 'Blue'] }, { say: 'I have asked.' }] },
      { steps: [{ say: 'Noted.' }] },
    ],
  });
  await using application = await startApplication({ environment: codex.environment });
  const { page } = application;
  const otto = await AgentUnderTest.create(application, 'Otto');
  await page.getByRole('complementary', { name: 'Chats' }).getByText('Otto', { exact: true }).click();
  await otto.send('Make a logo');
  await eventually(async () =>
    expect((await otto.messages()).at(-1)).toMatchObject({ text: 'I have asked.', status: 'completed' }),
  );
  await page.getByRole('button', { name: 'Stop' }).waitFor({ state: 'detached' });

  await page.getByRole('radio', { name: 'Blue' }).click();
  await eventually(async () => expect((await otto.texts()).at(-1)).toBe('Noted.'));
  const turn = (await codex.received('turn/start')).at(-1);
  expect(JSON.stringify(turn?.params?.input)).toContain('> Which colour?\\n\\nBlue');
});
