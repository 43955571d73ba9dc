/*
 * Runs agents of several programs against a scripted model server and checks their tool calls,
 * their names and the end of their processes. The second test first lets ten agents write to Carl
 * at the same time, then holds their turns open and quits the application. Processes are
 * recognised by the home folder of the programs in their environment.
 */
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { AgentUnderTest, askAgents } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { modelsOf, tryProgram } from './support/program-journey.ts';
import { setUpPrograms } from './support/real-programs.ts';
import { startModelServer } from './support/scripted-model-server.ts';

test.each(['opencode', 'grok', 'cline', 'pi'] as const)('%s works as a person expects of an agent', tryProgram);

/** Processes that were started with this in their environment. */
const processesWith = async (words: string): Promise<string[]> => {
  const ids = (await readdir('/proc')).filter((name) => /^\d+$/.test(name) && name !== String(process.pid));
  // A process can end between the listing and the reading, or refuse to be read; both count as
  // empty text, which is no match.
  const read = (id: string, file: string) => readFile(join('/proc', id, file), 'utf8').catch(() => '');
  const found = await Promise.all(
    ids.map(async (id) => ((await read(id, 'environ')).includes(words) ? read(id, 'cmdline') : '')),
  );
  // Drops the processes that did not match, and those that have no command line.
  return found.filter((command) => command !== '');
};

test('agents of every program call tools at once, each in its own name, and quitting leaves none of their processes', async () => {
  const providers = ['claude', 'opencode', 'grok', 'cline', 'pi'] as const;
  await using server = await startModelServer();
  await using programs = await setUpPrograms(server, providers);
  await using application = await startApplication({ environment: programs.environment });
  const models = await modelsOf(application, providers);
  const carl = await AgentUnderTest.create(application, 'Carl');
  const agents: AgentUnderTest[] = [];
  for (const provider of providers) {
    for (const number of [1, 2]) {
      const agent = await AgentUnderTest.create(application, `${provider} ${number}`);
      await askAgents(application, 'updateAgent', { agentId: agent.id, provider, model: models[provider]! });
      agents.push(agent);
    }
  }
  // The text repeats the sender's own id, so a call made in another agent's name shows up as a
  // pair that does not fit.
  const tell = ({ id }: AgentUnderTest) => ({ recipientAgentIds: [carl.id], text: `I am ${id}`, expectsReply: false });
  // The turns are set only now because their conditions need the ids of the created agents.
  server.turns = agents.map((agent) => ({
    when: `You are ${agent.id}`,
    steps: [{ call: 'send_message', with: tell(agent) }, { say: 'Told.' }],
  }));

  await Promise.all(agents.map((agent) => agent.send(`You are ${agent.id}`)));
  await eventually(async () => {
    const told = (await carl.messages()).filter(({ author }) => author === 'agent');
    const expected = agents.map(({ id }) => [id, `I am ${id}`]);
    // Messages arrive in no fixed order, so both sides are sorted; a missing or doubled one still
    // fails.
    expect(told.map(({ senderAgentId, text }) => [senderAgentId, text]).toSorted()).toEqual(expected.toSorted());
  });
  // The first turns must be over before their script is replaced below.
  await eventually(async () => {
    for (const agent of agents) expect((await agent.texts()).at(-1)).toBe('Told.');
  });

  server.turns = [{ when: 'Wait', steps: [{ stall: true }] }];
  const asked = server.calls.length;
  await Promise.all(agents.map((agent) => agent.send('Wait for me')));
  // Five programs with two agents make ten calls beyond those counted before, and a program may
  // make more.
  await eventually(() => expect(server.calls.length).toBeGreaterThanOrEqual(asked + agents.length));
  // Finding more than five processes proves that the search works, which gives the empty result
  // after the stop its meaning.
  expect((await processesWith(programs.home)).length).toBeGreaterThan(providers.length);
  expect(await application.stop()).toBe(0);
  expect(await processesWith(programs.home)).toEqual([]);
});
