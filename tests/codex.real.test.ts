import { existsSync } from 'node:fs';
import { join } from 'node:path';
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
  expect(existsSync(join(workspacePath, 'written.txt'))).toBe(false);
  await askAgents(application, 'respondToApproval', { requestId: approval.requestId, decision: 'accept' });
  await eventually(async () => expect((await ann.texts()).at(-1)).toBe('Written.'));
  expect(existsSync(join(workspacePath, 'written.txt'))).toBe(true);

  await ann.send('Who is there?');
  await eventually(async () => expect((await ann.texts()).at(-1)).toBe('I looked.'));
  expect(JSON.stringify(model.requests.at(-1)!.input)).toContain(ann.id);
});
