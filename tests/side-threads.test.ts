/*
 * Runs an agent with a scripted program through the life of two threads: one that the agent starts
 * itself, and one started from outside. The first shows that its question and its answer can be
 * reached from the chat; the second is refused deletion while it works, then stopped, written to
 * and closed. A second start on the same data lists both threads and deletes the closed one. The
 * steps build on each other, so their order matters.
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

it('an agent works in threads beside its chat, which asks, shows and stops for them', async () => {
  const folder = await temporaryFolder();
  const codex = await installScriptedCodex(folder, {
    turns: [
      {
        when: 'tidy up',
        steps: [
          { call: 'tool_call', with: { name: 'tevu.start_task', arguments: { title: 'Sweep', brief: 'take the broom' } } },
          { say: 'Somebody sweeps.' },
        ],
      },
      { when: 'ended a turn', steps: [{ say: 'All is tidy.' }] },
      { when: 'broom', steps: [{ run: 'touch swept', because: 'May I sweep?' }, { say: 'The floor is clean.' }] },
      { when: 'watch', steps: [{ run: 'while sleep 0.05; do echo tick >> watch; done' }] },
      { when: 'beside', steps: [{ say: 'I have time.' }] },
      { steps: [{ say: 'Good.' }] },
    ],
  });
  const options = { environment: codex.environment, userData: join(folder, 'data') };
  let agentId = '';
  // The block ends the first application before the second one starts on the same data folder.
  {
    await using application = await startApplication(options);
    const { page } = application;
    const otto = await AgentUnderTest.create(application, 'Otto');
    agentId = otto.id;
    await page.getByText('Otto', { exact: true }).first().click();
    await otto.send('tidy up');
    await page.getByText('In the thread “Sweep”').waitFor();
    await page.getByRole('button', { name: 'Allow', exact: true }).click();
    await page.getByText('All is tidy.').last().waitFor();
    await page.getByRole('button', { name: 'Sweep: Done. Show the answer' }).click();
    await page.getByText('The floor is clean.').last().waitFor();

    // The first line of the text becomes the title, "watch", as the list after the restart shows;
    // the first message of the thread keeps both lines.
    const { id: taskId } = await askAgents(application, 'startTask', { agentId, text: 'watch\nthe door' });
    const [agent] = await askAgents(application, 'listAgents');
    // Until the first tick there is no file, which counts as empty.
    const watched = () => readFile(join(agent!.workspacePath, 'watch'), 'utf8').catch(() => '');
    await eventually(async () => expect(await watched()).not.toBe(''));
    await otto.send('Are you beside me?');
    await page.getByText('I have time.').last().waitFor();
    await expect(askAgents(application, 'deleteTask', { agentId, taskId })).rejects.toThrow('still works in this thread');
    await page.getByRole('button', { name: '1 thing goes on in the background' }).click();
    await page.getByRole('button', { name: 'Stop “watch”' }).click();
    await page.getByRole('button', { name: '1 thing goes on in the background' }).waitFor({ state: 'detached' });
    // The loop writes about every 50 ms, so 400 ms would bring up to eight ticks; equal contents
    // mean that the command has ended.
    const before = await watched();
    await delay(400);
    expect(await watched()).toBe(before);

    await otto.send('and now?', { taskId });
    // Sending answers with a delivery, not with the agent's words, so the thread is read until
    // "Good." is there.
    await eventually(async () => {
      const { messages } = await askAgents(application, 'readTask', { agentId, taskId });
      expect(messages.map(({ text }) => text)).toEqual(['watch\nthe door', 'and now?', 'Good.']);
    });
    await askAgents(application, 'closeTask', { agentId, taskId });
    await expect(otto.send('more', { taskId })).rejects.toThrow('This thread is closed.');
  }
  await using application = await startApplication(options);
  const list = async () => (await askAgents(application, 'listTasks', agentId)).tasks;
  expect((await list()).map(({ title, state, outcome }) => [title, state, outcome])).toEqual([
    ['Sweep', 'idle', 'completed'],
    ['watch', 'closed', 'completed'],
  ]);
  // The order was checked just above, so the second entry is the closed thread.
  const [, closed] = await list();
  await askAgents(application, 'deleteTask', { agentId, taskId: closed!.id });
  expect(await list()).toHaveLength(1);
});
