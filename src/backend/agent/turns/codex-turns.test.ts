import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { expect, onTestFinished, test } from 'vitest';
import { eventually } from '../../../../tests/support/eventually.ts';
import { installScriptedCodex, type ScriptedCodexInstallation } from '../../../../tests/support/scripted-codex-installation.ts';
import { temporaryFolder } from '../../core/testing/temporary-folder.ts';
import type { ThreadItem } from '../../providers/clients/contract.ts';
import { startCodexTurns } from './testing/codex-turns.ts';

const AGENTS = ['ann', 'ben', 'cleo'];
const KILLS = 3;
const ANSWER = { say: 'one two three four five', everyMs: 8 };

/** How often the program really read each message, over all of its lives. */
const readings = async ({ folder }: ScriptedCodexInstallation): Promise<Map<string, number>> => {
  const counts = new Map<string, number>();
  // A killed program may leave half a file under another name.
  for (const file of (await readdir(join(folder, 'threads'))).filter((name) => name.endsWith('.json'))) {
    const thread = JSON.parse(await readFile(join(folder, 'threads', file), 'utf8')) as { turns: { items: ThreadItem[] }[] };
    for (const { type, clientId } of thread.turns.flatMap(({ items }) => items)) {
      if (type === 'userMessage') counts.set(String(clientId), (counts.get(String(clientId)) ?? 0) + 1);
    }
  }
  return counts;
};

test('a program that is killed again and again runs nothing twice and loses nothing', async () => {
  const userDataPath = await temporaryFolder();
  // No turn ends by itself: however late the kill comes, it cuts one off.
  const codex = await installScriptedCodex(userDataPath, { turns: [{ steps: [ANSWER, { stall: true }] }] });
  const run = await startCodexTurns({ userDataPath, executable: codex.executable, agentIds: AGENTS });
  onTestFinished(() => run.stop());
  const { mailbox, turns, conversations } = run;
  const sent: string[] = [];
  const send = (agentId = '') => {
    const { deliveries } = mailbox.enqueueNow({ sender: { kind: 'user' }, recipientAgentIds: [agentId], text: 'Go on' });
    sent.push(...deliveries.map(({ id }) => id));
    turns.drain.scheduleDrain(agentId);
  };
  for (let kill = 1; kill <= KILLS; kill += 1) {
    for (const agentId of [...AGENTS, ...AGENTS]) send(agentId);
    await eventually(() => expect(turns.lifecycle.turns.all()).not.toEqual([]));
    const processId = await codex.processId();
    if (kill === KILLS) await codex.play({ turns: [{ steps: [ANSWER] }] });
    process.kill(processId, 'SIGKILL');
    // Until then, the last words of the dead program may still begin a turn.
    await eventually(async () => expect(await codex.received('started')).toHaveLength(kill + 1));
  }
  send(AGENTS[0]);
  const statuses = () => sent.map((id) => mailbox.getDelivery(id)?.delivery.status);
  const isOpen = (status = '') => status !== 'completed' && status !== 'interrupted' && status !== 'failed';
  await eventually(() => expect(statuses().filter(isOpen)).toEqual([]));
  expect(statuses().at(-1)).toBe('completed');
  expect(await codex.received('started')).toHaveLength(KILLS + 1);
  expect([...(await readings(codex)).values()].every((count) => count === 1)).toBe(true);
  for (const agentId of AGENTS) {
    const { activeTurnId, messages } = conversations.runtime.ensureSnapshot(agentId);
    expect(activeTurnId).toBeNull();
    expect(messages.filter(({ status }) => status === 'streaming')).toEqual([]);
  }
});

test('an application that is killed at any moment shows everything that it promised at its next start', async () => {
  const userDataPath = await temporaryFolder();
  const codex = await installScriptedCodex(userDataPath, { turns: [{ steps: [ANSWER] }] });
  const sent = new Set<number>();
  const shown = new Map<string, number>();
  const runAndKill = async (afterLines: number) => {
    const script = join(import.meta.dirname, 'testing/killed-application.ts');
    const given = [script, userDataPath, codex.executable, `${sent.size}`, AGENTS.join()];
    const application = spawn(process.execPath, given, {
      stdio: ['ignore', 'pipe', 'inherit'],
      env: { ...process.env, TEVU_LOG_LEVEL: 'error' },
    });
    const ended = once(application, 'exit');
    let lines = 0;
    for await (const line of createInterface(application.stdout)) {
      const [kind, id = '', length] = line.split(' ');
      if (kind === 'sent') sent.add(Number(id));
      else shown.set(id, Number(length));
      lines += 1;
      if (lines === afterLines) application.kill('SIGKILL');
    }
    await ended;
  };
  for (const lines of [2, 45, 130, 77]) await runAndKill(lines);

  const run = await startCodexTurns({ userDataPath, executable: codex.executable, agentIds: AGENTS });
  onTestFinished(() => run.stop());
  const { mailbox, conversations } = run;
  await eventually(() => expect(AGENTS.filter((agentId) => mailbox.hasUnfinishedDelivery(agentId))).toEqual([]));
  const chats = AGENTS.map((agentId) => conversations.runtime.ensureSnapshot(agentId).messages);
  const said = new Map(chats.flat().map((message) => [message.id, message]));
  const numbers = [...said.values()].filter(({ author }) => author === 'user').map(({ text }) => Number(text));
  // The last kill can come between the taking of a message and its promise.
  expect([[...sent], [...sent, sent.size]]).toContainEqual(numbers.sort((one, other) => one - other));
  for (const [id, length] of shown) expect(said.get(id)?.text.length ?? -1).toBeGreaterThanOrEqual(length);
  expect([...(await readings(codex)).entries()].filter(([, count]) => count > 1)).toEqual([]);
});
