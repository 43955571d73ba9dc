import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest, askAgents, heardEvents, listen } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

/** Of three words, so that it comes in several pieces. */
const KEY = 'open sesame 4711';

test('a key that a person gave an agent shows in nothing that the agent says or does, in no file and no log', async () => {
  const folder = await temporaryFolder();
  const question = { id: 'key', header: 'Key', question: 'Your key?', isSecret: true };
  const codex = await installScriptedCodex(join(folder, 'codex'), {
    turns: [
      { when: 'Ask', steps: [{ call: 'ask_user', with: { questions: [question] } }] },
      {
        when: 'Repeat',
        steps: [
          { say: `The key is ${KEY}, you know. Again: ${KEY}`, everyMs: 20 },
          { think: `They said ${KEY}` },
          { run: `echo ${KEY}` },
          { plan: [{ step: `Use ${KEY}`, status: 'pending' }] },
          { fail: `The key ${KEY} is wrong.` },
        ],
      },
    ],
  });
  const userData = join(folder, 'data');
  const environment = { ...codex.environment, TEVU_LOG_LEVEL: 'trace' };
  await using application = await startApplication({ environment, userData });
  await listen(application);
  const ann = await AgentUnderTest.create(application, 'Ann');
  await ann.send('Ask for the key');
  const prompt = await eventually(async () => {
    const [first] = await heardEvents(application, 'prompt');
    expect(first).toBeDefined();
    return first!;
  });
  await askAgents(application, 'respondToPrompt', { requestId: prompt.requestId, answers: { [prompt.questions[0]!.id]: [KEY] } });
  await eventually(async () => expect(await heardEvents(application, 'turn-completed')).toHaveLength(1));

  await ann.send('Repeat it');
  await eventually(async () => expect(await heardEvents(application, 'turn-completed')).toHaveLength(2));
  expect(await ann.texts()).toContain('The key is [redacted], you know. Again: [redacted]');
  const steps = await heardEvents(application, 'turn-progress');
  const { agentId, threadId, turnId, step } = steps.find((event) => event.step?.action === 'command')!;
  const detail = await askAgents(application, 'readTurnStepDetail', { agentId, threadId, turnId, itemId: step!.itemId });
  expect(detail).toMatchObject({ output: { text: '[redacted]\n' } });
  expect(await application.page.evaluate('JSON.stringify(heard)')).not.toContain('sesame');

  expect(await application.stop()).toBe(0);
  const files = await readdir(userData, { recursive: true, withFileTypes: true });
  const leaks = [];
  for (const file of files.filter((entry) => entry.isFile())) {
    const path = join(file.parentPath, file.name);
    if ((await readFile(path)).includes('sesame')) leaks.push(path);
  }
  expect(leaks).toEqual([]);
  expect(application.output).not.toContain('sesame');
});
