// Run by a test, which kills it: sends numbered messages and lets its agents work on them. Each line on its output is a promise:
// "sent 7" that message 7 is taken, "shown ID 12" that a person has read 12 characters of that answer.
import { writeSync } from 'node:fs';
import { setTimeout as after } from 'node:timers/promises';
import { startCodexTurns } from './codex-turns.ts';

const [userDataPath = '', executable = '', first = '0', agentIds = ''] = process.argv.slice(2);
const agents = agentIds.split(',');
const promise = (line: string) => writeSync(1, `${line}\n`);

const { mailbox, turns } = await startCodexTurns({
  userDataPath,
  executable,
  agentIds: agents,
  emit: (event) => {
    if (event.type !== 'conversation') return;
    for (const { id, author, text } of event.snapshot.messages) if (author === 'assistant') promise(`shown ${id} ${text.length}`);
  },
});

for (let number = Number(first); ; number += 1) {
  const agentId = agents[number % agents.length] ?? '';
  const sender = { kind: 'user' } as const;
  mailbox.enqueueNow({ sender, recipientAgentIds: [agentId], text: `${number}`, idempotencyKey: `user-send:${number}` });
  promise(`sent ${number}`);
  turns.drain.scheduleDrain(agentId);
  await after(25);
}
