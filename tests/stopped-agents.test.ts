/*
 * Tells whether a command still runs by the file it writes to: a loop appends ticks, and a file
 * that no longer grows stands for an ended command. Stop ends the work of the current turn and of
 * a helper but spares a command left running earlier, while deleting the agent ends that too.
 * Last, an agent program that dies leaves a failed message, whose reason and Retry are still there
 * after a restart.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { expect, it } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest, askAgents } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

const loop = (file: string) => `while sleep 0.05; do echo tick >> ${file}; done`;

it('Stop and deletion end what an agent runs, and a message that failed says why after a restart', async () => {
  const folder = await temporaryFolder();
  const codex = await installScriptedCodex(folder, {
    turns: [
      { when: 'serve', steps: [{ leave: loop('server') }, { say: 'It runs.' }] },
      { when: 'delegate', steps: [{ spawn: 'look around' }, { say: 'Somebody looks.' }] },
      { when: 'look', steps: [{ run: loop('helper'), because: 'May I look?' }] },
      { when: 'work', steps: [{ run: loop('command') }] },
      { when: 'crash', steps: [{ say: 'Half of' }, { die: 'SIGKILL' }] },
    ],
  });
  const options = { environment: codex.environment, userData: join(folder, 'data') };
  {
    await using application = await startApplication(options);
    const { page } = application;
    const otto = await AgentUnderTest.create(application, 'Otto');
    const [agent] = await askAgents(application, 'listAgents');
    const written = (file: string) => readFile(join(agent!.workspacePath, file), 'utf8').catch(() => '');
    const begins = (file: string) => eventually(async () => expect(await written(file)).not.toBe(''));
    // A living loop would add up to eight ticks in 400 ms. A file that never began would be silent
    // too, so begins has to come first.
    const isSilent = async (file: string) => {
      const before = await written(file);
      await delay(400);
      return before === (await written(file));
    };
    await page.getByText('Otto', { exact: true }).first().click();
    await otto.send('serve');
    await begins('server');
    await otto.send('work');
    await begins('command');
    await page.getByRole('button', { name: 'Stop', exact: true }).click();
    // Stopping may take a moment, so this is asked repeatedly; the server is then asked once, as
    // it has to be still alive.
    await eventually(async () => expect(await isSilent('command')).toBe(true));
    expect(await isSilent('server')).toBe(false);

    await otto.send('delegate');
    await page.getByRole('button', { name: 'Allow', exact: true }).click();
    await begins('helper');
    // The two are the server left by the first turn and the helper.
    await page.getByRole('button', { name: '2 things go on in the background' }).click();
    await page.getByText(loop('server')).last().waitFor();
    await page.getByRole('button', { name: 'Stop', exact: true }).click();
    await page.getByRole('button', { name: '1 thing goes on in the background' }).waitFor();
    expect([await isSilent('helper'), await isSilent('server')]).toEqual([true, false]);

    const other = await AgentUnderTest.create(application, 'Ada');
    await other.send('crash');
    // The list may still be empty at first, hence the optional steps.
    await eventually(async () => expect((await other.messages())[0]?.delivery?.status).toBe('failed'));
    await askAgents(application, 'deleteAgent', otto.id);
    // Asked once, without retrying: the loop has to be over when the deletion answers.
    expect(await isSilent('server')).toBe(true);
  }
  // The new script has no crash, so the same message succeeds when it is retried.
  await codex.play({ turns: [{ steps: [{ say: 'All of it.' }] }] });
  await using application = await startApplication(options);
  const { page } = application;
  const reason = page.getByText('The agent program ended while it worked on this.', { exact: true });
  await page.getByText('Failed', { exact: true }).waitFor();
  await page.getByText('Ada', { exact: true }).first().click();
  await reason.waitFor();
  await page.getByRole('button', { name: 'Retry' }).click();
  await page.getByText('All of it.').last().waitFor();
  await reason.waitFor({ state: 'detached' });
});
