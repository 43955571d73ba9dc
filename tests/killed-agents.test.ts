/*
 * Kills the application at random moments in several rounds on one data folder while messages go
 * to an agent, then starts it once more and compares three records: what was sent, what the chat
 * showed, and what the scripted Codex received. Each round sends numbered tasks until a call fails
 * because the application is gone. The rounds share the folder, so the last start has to account
 * for all of them together.
 */
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { seededRandom } from '../src/backend/core/testing/seeded-random.ts';
import { temporaryFolder } from '../src/backend/core/testing/temporary-folder.ts';
import { AgentUnderTest, askAgents } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

const ROUNDS = 4;
const ENDS = ['completed', 'interrupted'];

test('killed in the middle of answers, the application loses no word and sends no message twice', async () => {
  const folder = await temporaryFolder();
  const codex = await installScriptedCodex(folder, {
    turns: [{ when: 'task', steps: [{ say: 'one two three four five six seven eight nine ten', everyMs: 20 }] }],
  });
  const options = { environment: codex.environment, userData: join(folder, 'data') };
  const random = seededRandom();
  const sent: string[] = [];
  /** What the chat showed last, by message. */
  const shown = new Map<string, string>();
  for (let round = 0; round < ROUNDS; round += 1) {
    await using application = await startApplication(options);
    const [known] = await askAgents(application, 'listAgents');
    // The first round finds no agent and creates Ann. Later rounds take her from the list, so all
    // messages land in one conversation.
    const ann = known ? new AgentUnderTest(application, known.id) : await AgentUnderTest.create(application, 'Ann');
    // Not awaited here, so the kill falls into whatever the loop below is doing: a random value of
    // 0.4 means after 600 ms.
    const killed = delay(random() * 1500).then(() => application.kill());
    try {
      for (let number = 0; ; number += 1) {
        // The full stop closes the number. Without it the search at the end would find `task 1-1`
        // inside `task 1-10` too.
        const text = `task ${round}-${number}.`;
        await ann.send(text);
        // Noted only once sending has succeeded. A message whose sending broke off may be stored
        // or not, so its presence is not demanded.
        sent.push(text);
        await delay(random() * 300);
        for (const message of await ann.messages()) shown.set(message.id, message.text);
      }
    } catch {
      // The application is gone.
    }
    await killed;
  }

  await using application = await startApplication(options);
  const ann = new AgentUnderTest(application, (await askAgents(application, 'listAgents'))[0]!.id);
  const messages = await eventually(async () => {
    const all = await ann.messages();
    expect(all.filter(({ delivery }) => delivery && !ENDS.includes(delivery.status))).toEqual([]);
    return all;
  });
  const byId = new Map(messages.map(({ id, text }) => [id, text]));
  // The answer may have grown since the last look, but what was seen must still be its beginning:
  // after `one two`, `one two three` passes and `one` fails.
  for (const [id, text] of shown) expect(byId.get(id)?.startsWith(text)).toBe(true);
  const texts = messages.filter(({ author }) => author === 'user').map(({ text }) => text);
  expect(new Set(texts).size).toBe(texts.length);
  expect(texts).toEqual(expect.arrayContaining(sent));
  const starts = await codex.received('turn/start');
  const inputs = starts.map(({ params }) => JSON.stringify(params!.input));
  // Goes through the stored messages, not through `sent`, so one that was stored while its sending
  // broke off must have started exactly one turn as well.
  for (const text of texts) expect(inputs.filter((input) => input.includes(text))).toHaveLength(1);
});
