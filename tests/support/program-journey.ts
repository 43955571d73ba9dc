import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, vi } from 'vitest';
import { AgentUnderTest, askAgents, heardEvents, listen } from './agent-under-test.ts';
import { type ApplicationUnderTest, startApplication } from './application.ts';
import { eventually } from './eventually.ts';
import { type ScriptedProgram, setUpPrograms } from './real-programs.ts';
import { startModelServer } from './scripted-model-server.ts';

/** Without a network some programs wait long for their service before they start. */
const PROGRAM_START_MS = 240_000;

/** A model of each program, once all have told theirs. */
export const modelsOf = (
  application: ApplicationUnderTest,
  providers: readonly ScriptedProgram[],
): Promise<Partial<Record<ScriptedProgram, string>>> =>
  vi.waitFor(
    async () => {
      const offered = await askAgents(application, 'listModels');
      const models = providers.map((provider) => {
        const own = offered.filter((option) => option.provider === provider);
        const listed = own.find(({ id }) => /\bone$/.test(id)) ?? own[0];
        expect(listed, provider).toBeDefined();
        return [provider, listed!.id];
      });
      return Object.fromEntries(models);
    },
    { timeout: PROGRAM_START_MS, interval: 100 },
  );

/** An agent answers, asks before it runs a command, keeps to a refusal, and uses a tool of the application. */
export const tryProgram = async (provider: ScriptedProgram): Promise<void> => {
  await using server = await startModelServer([
    { when: 'Greet me', steps: [{ think: 'Politely.' }, { say: 'Good day to you.' }] },
    { when: 'Write it', steps: [{ run: 'echo hi > written.txt' }, { say: 'Written.' }] },
    { when: 'Do not write it', steps: [{ run: 'echo hi > refused.txt' }, { say: 'As you wish.' }] },
    { when: 'Who is there', steps: [{ call: 'list_agents' }, { say: 'I looked.' }] },
  ]);
  await using programs = await setUpPrograms(server, [provider]);
  await using application = await startApplication({ environment: programs.environment });
  await listen(application);
  const { [provider]: model } = await modelsOf(application, [provider]);
  const ann = await AgentUnderTest.create(application, 'Ann');
  await askAgents(application, 'updateAgent', { agentId: ann.id, provider, model: model! });
  const { workspacePath } = (await askAgents(application, 'listAgents'))[0]!;
  const says = (text: string) => eventually(async () => expect((await ann.texts()).at(-1)).toBe(text));
  const decide = async (count: number, decision: 'accept' | 'decline') => {
    const { approval } = await eventually(async () => {
      const asked = await heardEvents(application, 'approval');
      expect(new Set(asked.map((event) => event.approval.requestId)).size).toBe(count);
      return asked.at(-1)!;
    });
    await askAgents(application, 'respondToApproval', { requestId: approval.requestId, decision });
  };

  await ann.send('Greet me');
  await says('Good day to you.');

  await ann.send('Write it');
  await decide(1, 'accept');
  await says('Written.');
  expect(existsSync(join(workspacePath, 'written.txt'))).toBe(true);

  await ann.send('Do not write it');
  await decide(2, 'decline');
  await ann.send('Who is there?');
  await says('I looked.');
  expect(existsSync(join(workspacePath, 'refused.txt'))).toBe(false);
  expect(JSON.stringify(server.calls.at(-1)!.messages)).toContain(ann.id);
};
