import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest, askAgents, heardEvents, listen } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

test('a person works with an agent, and finds the whole chat after a restart', async () => {
  const folder = await temporaryFolder();
  const codex = await installScriptedCodex(folder, {
    turns: [
      { when: 'good command', steps: [{ run: 'echo hi > good.txt', because: 'May I?' }, { say: 'Written.' }] },
      { when: 'bad command', steps: [{ run: 'echo hi > bad.txt', because: 'And this?' }, { say: 'Not written.' }] },
      { when: 'question', steps: [{ ask: 'Which one?', choices: ['Red', 'Blue'] }] },
      { when: 'long', steps: [{ say: 'It takes' }, { stall: true }] },
      { when: 'busy', steps: [{ say: 'One moment' }, { stall: true }] },
    ],
  });
  const userData = join(folder, 'data');
  const { environment } = codex;
  const whole = await (async () => {
    await using application = await startApplication({ environment, userData });
    await listen(application);
    const ann = await AgentUnderTest.create(application, 'Ann');
    const { workspacePath } = (await askAgents(application, 'listAgents'))[0]!;
    const approval = () =>
      eventually(async () => {
        const approvals = await heardEvents(application, 'approval');
        const resolved = await heardEvents(application, 'agent-input-resolved');
        const open = approvals.find(({ approval: one }) => !resolved.some(({ requestId }) => requestId === one.requestId));
        expect(open).toBeDefined();
        return open!.approval;
      });

    await ann.send('Run the good command');
    const good = await approval();
    expect(good).toMatchObject({ agentId: ann.id, kind: 'command', reason: 'May I?', command: 'echo hi > good.txt' });
    expect(existsSync(join(workspacePath, 'good.txt'))).toBe(false);
    await askAgents(application, 'respondToApproval', { requestId: good.requestId, decision: 'accept' });
    await eventually(async () => expect((await ann.texts()).at(-1)).toBe('Written.'));
    expect(existsSync(join(workspacePath, 'good.txt'))).toBe(true);

    await ann.send('Run the bad command');
    const bad = await approval();
    await askAgents(application, 'respondToApproval', { requestId: bad.requestId, decision: 'decline' });
    await eventually(async () => expect((await ann.texts()).at(-1)).toBe('Not written.'));
    expect(existsSync(join(workspacePath, 'bad.txt'))).toBe(false);
    await eventually(async () => {
      const steps = (await ann.messages()).flatMap(({ trace }) => trace?.steps ?? []);
      expect(steps.filter(({ kind }) => kind === 'tool').map(({ declined }) => declined)).toEqual([undefined, true]);
    });

    await ann.send('Ask me a question');
    const [prompt] = await eventually(async () => {
      const prompts = await heardEvents(application, 'prompt');
      expect(prompts).toHaveLength(1);
      return prompts;
    });
    const [question] = prompt!.questions;
    await askAgents(application, 'respondToPrompt', { requestId: prompt!.requestId, answers: { [question!.id]: ['Blue'] } });
    await eventually(async () => expect((await ann.texts()).at(-1)).toBe('You chose: Blue'));

    const long = await ann.send('A long task');
    const turnId = await eventually(async () => {
      const messages = await ann.messages();
      expect(messages.at(-1)).toMatchObject({ text: 'It takes' });
      return messages.at(-1)!.turnId!;
    });
    await askAgents(application, 'interrupt', { agentId: ann.id, turnId });
    await eventually(async () =>
      expect((await ann.messages()).find(({ id }) => id === long)).toMatchObject({ delivery: { status: 'interrupted' } }),
    );

    await ann.send('Be busy');
    await eventually(async () => expect((await ann.texts()).at(-1)).toBe('One moment'));
    const busyTurnId = (await ann.messages()).at(-1)!.turnId!;
    const queued = [await ann.send('First'), await ann.send('Second'), await ann.send('Third')];
    const added = await ann.send('By the way');
    await askAgents(application, 'steerQueuedMessage', { agentId: ann.id, deliveryId: added, expectedTurnId: busyTurnId });
    expect((await ann.messages()).find(({ id }) => id === added)).toMatchObject({ turnId: busyTurnId });
    await askAgents(application, 'reorderQueue', { agentId: ann.id, deliveryIds: queued.toReversed() });
    await askAgents(application, 'interrupt', { agentId: ann.id, turnId: busyTurnId });
    await eventually(async () => {
      const last = (await ann.messages()).at(-1)!;
      expect(last).toMatchObject({ status: 'completed', trace: {} });
      expect(last.text).toMatch(/^You said: .*Third.*Second.*First$/s);
    });
    return await ann.messages();
  })();
  await using application = await startApplication({ environment, userData });
  const ann = new AgentUnderTest(application, (await askAgents(application, 'listAgents'))[0]!.id);
  expect(await ann.messages()).toEqual(whole);
  await listen(application);
  await askAgents(application, 'requestRuntimeSnapshot');
  await eventually(async () => {
    const known = (await heardEvents(application, 'runtime-snapshot')).at(-1)?.snapshot.contextStates;
    expect(known).toMatchObject([{ agentId: ann.id, usage: { windowTokens: 258_400 } }]);
  });
});

test('Stop ends a turn, and with it all the work that the turn handed on', async () => {
  const codex = await installScriptedCodex(await temporaryFolder(), {
    turns: [
      { when: 'Help me', steps: [{ say: 'Gladly' }, { stall: true }] },
      {
        when: 'together',
        steps: [{ call: 'send_message', with: { recipientAgentIds: ['Ben', 'Cem'], text: 'Help me' } }, { stall: true }],
      },
    ],
  });
  await using application = await startApplication({ environment: codex.environment });
  await listen(application);
  const agents: AgentUnderTest[] = [];
  for (const name of ['Ann', 'Ben', 'Cem']) agents.push(await AgentUnderTest.create(application, name));
  const [ann] = agents;
  const statuses = async () => {
    const chats = await Promise.all(agents.map((agent) => agent.messages()));
    return chats.map(([message]) => message?.delivery?.status);
  };
  await ann!.send('Do it together');
  await eventually(async () => expect(await statuses()).toEqual(['running', 'running', 'running']));
  await eventually(async () => {
    const steps = (await heardEvents(application, 'turn-progress')).map(({ step }) => step);
    expect(steps).toContainEqual(expect.objectContaining({ recipientAgentIds: agents.slice(1).map(({ id }) => id) }));
  });
  const { turnId } = (await ann!.messages())[0]!;
  await askAgents(application, 'interrupt', { agentId: ann!.id, turnId: turnId! });
  await eventually(async () => expect(await statuses()).toEqual(['interrupted', 'interrupted', 'interrupted']));
});

test('what a person changes about an agent reaches its next turn, which still knows the chat', async () => {
  const folder = await temporaryFolder();
  const codex = await installScriptedCodex(folder);
  await using application = await startApplication({ environment: codex.environment, userData: join(folder, 'data') });
  const ann = await AgentUnderTest.create(application, 'Ann');
  const ask = async (text: string) => {
    await ann.send(text);
    await eventually(async () => expect((await ann.texts()).at(-1)).toContain(`You said: `));
    await eventually(async () => expect((await ann.texts()).at(-1)).toContain(text));
  };
  await ask('Remember the harbour');
  await ask('And the second question');
  expect(await codex.received('thread/start')).toHaveLength(1);

  await askAgents(application, 'updateAgent', { agentId: ann.id, description: 'Answers in verse.' });
  await ask('Once more');
  const [, session] = await codex.received('thread/start');
  expect(session?.params?.developerInstructions).toContain('Answers in verse.');
  const turn = (await codex.received('turn/start')).at(-1);
  expect(JSON.stringify(turn?.params?.input)).toContain('Remember the harbour');
});
