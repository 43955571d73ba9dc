/*
 * Follows one turn of an agent while its window is closed, brought back by a notification, closed
 * again, brought back by a second launch, and finally quit. A first run opens the chat and leaves
 * a draft, because the second run can only be operated by keys. The file `gate` sets the pace: the
 * agent's command waits for it, so its question comes only when the test wants it.
 */
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest } from './support/agent-under-test.ts';
import { ApplicationUnderTest, startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { Screen } from './support/screen.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';
import { needPrograms, SCREEN_PROGRAMS } from './support/system-programs.ts';

test('agents work on without a window, a notification or a second launch brings it back, and quitting asks first', async (context) => {
  needPrograms(context, ...SCREEN_PROGRAMS, 'dunst');
  const folder = await temporaryFolder();
  const userData = join(folder, 'data');
  const gate = join(folder, 'gate');
  // Keeps the first step of the turn running until the file exists; the step after it is the one
  // that asks for permission.
  const wait = `while [ ! -e '${gate}' ]; do sleep 0.1; done`;
  const codex = await installScriptedCodex(folder, { turns: [{ steps: [{ run: wait }, { run: 'true', because: 'To test' }] }] });
  {
    await using application = await startApplication({ userData, environment: codex.environment });
    await AgentUnderTest.create(application, 'Ann');
    await application.page.getByRole('complementary', { name: 'Chats' }).getByText('Ann', { exact: true }).click();
    await application.page.getByRole('textbox', { name: 'Message to Ann' }).fill('Go on');
    // What stands in the field is there again at the next start.
    await eventually(async () => expect(await application.page.getByRole('textbox').first().textContent()).toContain('Go on'));
  }
  await using screen = await Screen.open();
  screen.start('dunst');
  const environment = { ...codex.environment, ...screen.environment, TEVU_DEV_DEBUG_PORT: '' };
  // Used twice with the same folder, so the second launch meets an application that already runs.
  const launch = () => new ApplicationUnderTest(userData, { userData, environment });
  /** Answers the window with this title, once it is there. */
  const shown = (title: string) => eventually(() => screen.control('search', '--onlyvisible', '--name', title));

  await using application = launch();
  await shown('^Tevu$');
  // The first keys can come before the page listens.
  await eventually(async () => {
    // Return sends the restored draft, and a received turn proves that the key arrived.
    await screen.control('key', 'Return');
    expect(await codex.received('turn/start')).not.toHaveLength(0);
  });
  await screen.control('key', 'alt+F4');
  // A search without a match fails, which is turned into a value that can be polled.
  await expect.poll(() => screen.control('search', '--onlyvisible', '--class', 'tevu').catch(() => 'none')).toBe('none');

  // What the agent asks meanwhile is a notification, and a click on it opens the window.
  const notifications = () => screen.run('dunstctl', 'count', 'displayed');
  // Only now, with the window gone, may the agent go on to its question.
  await writeFile(gate, '');
  await eventually(async () => expect(await notifications()).toBe('1'));
  await screen.run('dunstctl', 'action', '0');
  // Keys go to the window with the focus, so the reopened one needs it before the next shortcut.
  await screen.control('windowfocus', '--sync', await shown('^Tevu$'));
  await eventually(async () => {
    await screen.control('key', 'alt+F4');
    await expect(screen.control('search', '--onlyvisible', '--class', 'tevu')).rejects.toThrow();
  });

  const second = launch();
  // The second launch ends by itself with 0; the window that appears belongs to the first.
  expect(await second.ended).toBe(0);
  await screen.control('windowfocus', '--sync', await shown('^Tevu$'));
  // Closing the window twice must not have interrupted the turn.
  expect(await codex.received('turn/interrupt')).toEqual([]);
  await eventually(async () => {
    await screen.control('key', 'ctrl+q');
    // The agent's question is still unanswered, so its turn counts as work, and quitting has to
    // ask.
    await screen.control('search', '--onlyvisible', '--name', '1 agent is working');
  });
  // Tab leaves the button that has the focus at first, and Return presses the next one, which
  // quits.
  await screen.control('key', 'Tab', 'Return');
  expect(await application.ended).toBe(0);
}, 480_000);
