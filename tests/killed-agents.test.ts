import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../src/backend/temporary-folder.ts';
import { AgentUnderTest, askAgents } from './support/agent-under-test.ts';
import { startApplication } from './support/application.ts';
import { eventually } from './support/eventually.ts';
import { installScriptedCodex } from './support/scripted-codex-installation.ts';

const ROUNDS = Number(process.env.ROUNDS ?? 10);
const ENDS = ['completed', 'interrupted'];

test('killed in the middle of answers, the application loses no message and sends none twice', async () => {
  const folder = await temporaryFolder();
  const codex = await installScriptedCodex(folder, {
    turns: [{ when: 'task', steps: [{ say: 'one two three four five six seven eight nine ten', everyMs: 20 }] }],
  });
  const options = { environment: codex.environment, userData: join(folder, 'data') };
  const sent: string[] = [];
  for (let round = 0; round <= ROUNDS; round += 1) {
    await using application = await startApplication(options);
    const [known] = await askAgents(application, 'listAgents');
    const ann = known ? new AgentUnderTest(application, known.id) : await AgentUnderTest.create(application, 'Ann');
    if (round < ROUNDS) {
      const moment = Math.random() * 1500;
      const killed = delay(moment).then(() => application.kill());
      try {
        for (let number = 0; number < 6; number += 1) {
          const text = `task ${round}-${number}.`;
          await ann.send(text);
          sent.push(text);
          await delay(Math.random() * 300);
        }
      } catch {
        // The application is gone.
      }
      await killed;
      continue;
    }
    const messages = await eventually(async () => {
      const all = await ann.messages();
      const own = all.filter(({ author }) => author === 'user');
      expect(own.filter(({ delivery }) => !ENDS.includes(delivery!.status))).toEqual([]);
      return own;
    });
    const texts = messages.map(({ text }) => text);
    expect(new Set(texts).size).toBe(texts.length);
    expect(texts).toEqual(expect.arrayContaining(sent));
    const starts = await codex.received('turn/start');
    const inputs = starts.map(({ params }) => JSON.stringify(params!.input));
    const times = (text: string) => inputs.filter((input) => input.includes(text)).length;
    for (const { text } of messages) expect(times(text)).toBe(1);
  }
}, 180_000);
