/*
 * Runs Codex itself against a scripted model server and checks the dealings between it and the
 * application. The first test follows an approval from the request to the written file, then a
 * tool call whose result must reach the model. The second creates a session, archives it with the
 * Codex program while the application is stopped, and starts again over the same data. What Codex
 * remembers is read from the requests that the model server received, because the scripted answers
 * are the same either way.
 */
import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { glob } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, test } from 'vitest';
import { AgentUnderTest, askAgents, heardEvents, listen } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { setUpCodex } from './support/real-programs.ts';
import { startModelServer } from './support/scripted-model-server.ts';

test('Codex answers, asks before it runs a command, and uses tools of the application', async () => {
  await using model = await startModelServer([
    { when: 'Write it', steps: [{ run: 'echo hi > written.txt', because: 'May I?' }, { say: 'Written.' }] },
    { when: 'Who is there', steps: [{ call: 'list_agents' }, { say: 'I looked.' }] },
  ]);
  await using codex = await setUpCodex(model);
  await using application = await startApplication({ environment: codex.environment });
  // Listening begins before the first message, so that the approval cannot be asked unheard.
  await listen(application);
  const ann = await AgentUnderTest.create(application, 'Ann');
  const { workspacePath } = (await askAgents(application, 'listAgents'))[0]!;

  await ann.send('Write it');
  const approval = await eventually(async () => {
    const [asked] = await heardEvents(application, 'approval');
    expect(asked).toBeDefined();
    return asked!.approval;
  });
  expect(approval).toMatchObject({ agentId: ann.id, kind: 'command', reason: 'May I?' });
  // While the question is open the command must not have run. Checking the file only at the end
  // would miss a command that ran before its approval.
  expect(existsSync(join(workspacePath, 'written.txt'))).toBe(false);
  await askAgents(application, 'respondToApproval', { requestId: approval.requestId, decision: 'accept' });
  await eventually(async () => expect((await ann.texts()).at(-1)).toBe('Written.'));
  expect(existsSync(join(workspacePath, 'written.txt'))).toBe(true);

  await ann.send('Who is there?');
  await eventually(async () => expect((await ann.texts()).at(-1)).toBe('I looked.'));
  expect(JSON.stringify(model.requests.at(-1)!.input)).toContain(ann.id);
});

test('a session that was put away in Codex comes back with its past, and Codex lets go of a cleared one', async () => {
  await using model = await startModelServer([{ steps: [{ say: 'Yes.' }] }]);
  await using codex = await setUpCodex(model);
  const options = { userData: join(codex.home, 'data'), environment: codex.environment };
  // Leaving this function stops the application, so the session can be archived from outside. Two
  // texts mean the message and its answer.
  const id = await (async () => {
    await using application = await startApplication(options);
    const ann = await AgentUnderTest.create(application, 'Ann');
    await ann.send('The word is lantern');
    await eventually(async () => expect(await ann.texts()).toHaveLength(2));
    return ann.id;
  })();
  const [session] = await Array.fromAsync(glob(join(codex.home, 'sessions/**/rollout-*.jsonl')));
  // The session id is taken from the file name: hexadecimal groups of 8, 4, 4, 4 and 12 digits.
  const [sessionId] = /[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}/.exec(session!)!;
  await promisify(execFile)(codex.environment.TEVU_CODEX_PATH, ['archive', sessionId], {
    env: { ...process.env, ...codex.environment },
  });
  // Archiving has moved the file from its place. That the same path exists again after the next
  // message shows that the session was brought back.
  expect(existsSync(session!)).toBe(false);

  await using application = await startApplication(options);
  const ann = new AgentUnderTest(application, id);
  await ann.send('Which word?');
  await eventually(async () => expect(await ann.texts()).toHaveLength(4));
  expect(existsSync(session!)).toBe(true);
  // The search goes by the text of the message and from the end, so it finds the latest request
  // that carried it, whatever else was asked of the model.
  const { input } = model.requests.findLast((request) => JSON.stringify(request.input).includes('Which word?'))!;
  expect(JSON.stringify(input)).toContain('The word is lantern');

  // The call itself is repeated until it goes through.
  await eventually(() => askAgents(application, 'clearAgentContext', id));
  await ann.send('And now?');
  await eventually(async () => expect((await ann.texts()).at(-1)).toBe('Yes.'));
  const cleared = model.requests.findLast((request) => JSON.stringify(request.input).includes('And now?'))!;
  // The same word was in the request before the clearing, so its absence here shows that the past
  // was dropped.
  expect(JSON.stringify(cleared.input)).not.toContain('lantern');
  expect(application.output).not.toContain('A session stays loaded');
});
