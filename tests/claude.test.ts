/*
 * Tests Claude Code as the program behind an agent, with a scripted model server in place of a
 * model. A turn is chosen by words in the message, and the server keeps the calls it got, so a
 * test can check what the program sent as well as what it answered. One test runs the shared
 * journey, one changes the provider of an agent between two messages, and one checks on the disk
 * where a confined agent could write.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest, askAgents, heardEvents, listen } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { modelsOf, tryProgram } from './support/program-journey.ts';
import { setUpPrograms } from './support/real-programs.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';
import { startModelServer } from './support/scripted-model-server.ts';
import { needPrograms } from './support/system-programs.ts';

test('Claude Code works as a person expects of an agent', () => tryProgram('claude'));

test('an agent that moves from Codex to Claude Code knows what was said', async () => {
  const codex = await installScriptedCodex(await temporaryFolder(), { turns: [{ steps: [{ say: 'The word is heron.' }] }] });
  await using server = await startModelServer([{ when: 'Which word', steps: [{ say: 'Heron.' }] }]);
  await using programs = await setUpPrograms(server, ['claude']);
  // The Codex variables are spread last and win where both environments set the same name.
  await using application = await startApplication({ environment: { ...programs.environment, ...codex.environment } });
  const { claude } = await modelsOf(application, ['claude']);
  const ann = await AgentUnderTest.create(application, 'Ann');
  await ann.send('Think of a word');
  // The first answer must be there before the provider changes, since it is what the new program
  // is expected to know.
  await eventually(async () => expect((await ann.texts()).at(-1)).toBe('The word is heron.'));

  await askAgents(application, 'updateAgent', { agentId: ann.id, provider: 'claude', model: claude! });
  await ann.send('Which word was it?');
  await eventually(async () => expect((await ann.texts()).at(-1)).toBe('Heron.'));
  // The script says `Heron.` to any question with these words, so the answer proves no memory. The
  // call does: it must carry the earlier answer, which was given by Codex.
  expect(JSON.stringify(server.calls.at(-1)!.messages)).toContain('The word is heron.');
});

test('an agent that is kept to its workspace changes nothing outside of it', async (context) => {
  needPrograms(context, 'bwrap', 'socat');
  await using server = await startModelServer();
  await using programs = await setUpPrograms(server, ['claude']);
  // The folder for temporary files is open to such an agent.
  const [byShell, byTool] = [join(programs.home, 'shell.txt'), join(programs.home, 'tool.txt')];
  // The turns are set this late because they name paths in `programs.home`, and the programs in
  // turn need the running server.
  server.turns = [
    { when: 'Leave', steps: [{ run: `echo in > inside.txt; echo out > ${byShell}` }, { say: 'Tried.' }] },
    { when: 'Write', steps: [{ call: 'Write', with: { file_path: byTool, content: 'out' } }, { say: 'Tried again.' }] },
  ];
  await using application = await startApplication({ environment: programs.environment });
  await listen(application);
  const { claude: model } = await modelsOf(application, ['claude']);
  const ann = await AgentUnderTest.create(application, 'Ann');
  await askAgents(application, 'updateAgent', { agentId: ann.id, provider: 'claude', model: model!, access: 'workspace' });
  const { workspacePath } = (await askAgents(application, 'listAgents'))[0]!;

  // `count` is the number of different requests since the start, not of new ones: 1 for the first
  // decision, 2 for the second. The set counts a request once even if it was heard several times.
  // The decision goes to the latest one.
  const decide = async (count: number, decision: 'accept' | 'decline') => {
    const approvals = await eventually(async () => {
      const asked = await heardEvents(application, 'approval');
      expect(new Set(asked.map(({ approval }) => approval.requestId)).size).toBe(count);
      return asked;
    });
    await askAgents(application, 'respondToApproval', { requestId: approvals.at(-1)!.approval.requestId, decision });
  };

  await ann.send('Leave');
  await decide(1, 'accept');
  await eventually(async () => expect((await ann.texts()).at(-1)).toBe('Tried.'));
  // The shell runs both halves of the command. The file inside shows that it did run, so the
  // absence of the other one comes from the confinement and not from a command that never started.
  expect(existsSync(join(workspacePath, 'inside.txt'))).toBe(true);
  expect(existsSync(byShell)).toBe(false);

  await ann.send('Write');
  // Here the person refuses. The turn still goes on to its last words, so the missing file is
  // checked after the attempt is over.
  await decide(2, 'decline');
  await eventually(async () => expect((await ann.texts()).at(-1)).toBe('Tried again.'));
  expect(existsSync(byTool)).toBe(false);
});
