/*
 * Checks on a screen of its own, with a running notification daemon, that an agent's question
 * raises one notification and that dealing with the question takes it away. The path runs twice:
 * Juno is reached through the notification, Otto through the window itself. Before each message
 * the window is minimized, and the count of shown notifications returns to zero between the
 * rounds, so that a count of one belongs to the newest question.
 */
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { Screen } from './support/screen.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';
import { needPrograms, SCREEN_PROGRAMS } from './support/system-programs.ts';

test('the desktop tells who needs an answer, leads to the chat, and forgets what was answered', async (context) => {
  needPrograms(context, ...SCREEN_PROGRAMS, 'dunst');
  await using screen = await Screen.open();
  screen.start('dunst');
  const shown = async () => Number(await screen.run('dunstctl', 'count', 'displayed'));
  // The daemon has only just been started, so this also waits until it answers.
  await eventually(async () => expect(await shown()).toBe(0));
  const codex = await installScriptedCodex(await temporaryFolder(), {
    turns: [{ steps: [{ write: 'plan.md', text: 'One\n', because: 'Keep it' }, { say: 'Well.' }] }],
  });
  await using application = await startApplication({ environment: { ...codex.environment, ...screen.environment } });
  const { page } = application;
  const [otto, juno] = [await AgentUnderTest.create(application, 'Otto'), await AgentUnderTest.create(application, 'Juno')];
  // With Otto's chat open, the message box for Juno that appears later can only come from
  // following the notification.
  await page.getByRole('complementary', { name: 'Chats' }).getByText('Otto', { exact: true }).click();
  const window = await screen.control('search', '--onlyvisible', '--class', 'tevu');
  const lookElsewhere = async () => {
    await screen.control('windowminimize', window);
    // A page that is driven from outside always believes that it has the focus. The browser knows.
    const [helper] = page.context().serviceWorkers();
    // Without a helper the result is undefined, which never equals [false], so a missing worker
    // fails the check.
    const windows = async () => helper?.evaluate<{ focused: boolean }[]>('chrome.windows.getAll()');
    await eventually(async () => expect((await windows())?.map(({ focused }) => focused)).toEqual([false]));
  };

  await lookElsewhere();
  await juno.send('Write it down');
  await eventually(async () => expect(await shown()).toBe(1));
  // Position 0 is the single notification that was just counted.
  await screen.run('dunstctl', 'action', '0');
  await page.getByRole('textbox', { name: 'Message to Juno' }).waitFor();
  await eventually(async () => expect(await shown()).toBe(0));

  await lookElsewhere();
  await otto.send('Write it down');
  await eventually(async () => expect(await shown()).toBe(1));
  await screen.control('windowactivate', window);
  await page.getByRole('complementary', { name: 'Chats' }).getByText('Otto', { exact: true }).click();
  await page.getByRole('button', { name: 'Deny' }).click();
  // Nobody touched the notification this time; the answer in the chat has to clear it.
  await eventually(async () => expect(await shown()).toBe(0));
});
