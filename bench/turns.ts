/*
 * Drives the real turn queue with a scripted program in place of a model and measures the longest
 * gap between ticks of a 1 ms timer. Agents are written straight into a temporary database, the
 * mailbox is filled, and a drain is scheduled for each agent. The program then plays every turn,
 * counts how many run at once and how many have ended, and the count of ended turns tells the main
 * function when to stop.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as after } from 'node:timers/promises';
import { Effect } from 'effect';
import { ScriptedProgram } from '../src/backend/agent/turns/testing/scripted-program.ts';
import { providersOf, scriptedTurns } from '../src/backend/agent/turns/testing/scripted-turns.ts';
import type { Turns } from '../src/backend/agent/turns/turns.ts';
import { TevuDatabase } from '../src/backend/database/tevu-database.ts';
import { createMailboxStore } from '../src/backend/mailbox/mailbox-store.ts';
import { silentHooks } from '../src/backend/mailbox/testing/silent-hooks.ts';
import type { Scenario } from './scenario.ts';

const AGENTS = 20;
const MESSAGES = 100;
const SLOTS = 4;
const ANSWER = 'The agent read the file, changed two lines and ran the tests, which passed after the second try. '.repeat(20);

/**
 * The thread ids must match what `ensureThreadIdNow` below derives by replacing "agent" with
 * "chat": `agent-7` has `chat-7`.
 */
const agents = Array.from({ length: AGENTS }, (_, number) => ({
  id: `agent-${number}`,
  threadId: `chat-${number}`,
  provider: 'claude' as const,
  model: 'claude-sonnet-5',
}));

/** Twenty agents work through a hundred messages, four at a time; answers the longest time for which nothing else could run. */
const workThroughQueues = async (): Promise<number> => {
  const userDataPath = await mkdtemp(join(tmpdir(), 'tevu-bench-'));
  const database = new TevuDatabase({ userDataPath });
  await Effect.runPromise(database.initialize());
  const files = { initialize: () => Effect.void, prepareDrafts: () => Effect.succeed([]), removeFile: () => Effect.void };
  const mailbox = createMailboxStore({ database, files, hooks: silentHooks });
  for (const { id, threadId } of agents) {
    database.connection.run(
      `INSERT INTO projection_threads (thread_id, agent_id, title, created_at, updated_at, last_event_sequence)
       VALUES (?, ?, '', '', '', 0)`,
      threadId,
      id,
    );
    database.connection.run(
      `INSERT INTO projection_agents (agent_id, thread_id, model, sort_order, agent_json, last_event_sequence)
       VALUES (?, ?, '', 0, '{}', 0)`,
      id,
      threadId,
    );
  }
  // Program and turns need each other: the program's listener calls `turns`, which is built with
  // that program. The variable closes the circle, and a notification that came before it is set
  // would be dropped.
  let turns: Turns | null = null;
  let [running, ended] = [0, 0];
  const program = new ScriptedProgram('claude', (client) =>
    client.on('notification', (notification) => turns?.lifecycle.handleNotification(notification, client)),
  );
  program.play = async (turn) => {
    running += 1;
    if (running > SLOTS) throw new Error('Too many turns at once.');
    // The pauses let turns overlap. Without them each turn would run to its end at once, and the
    // check of the slots could not see more than one.
    await after(5);
    turn.say(ANSWER);
    await after(5);
    // Both counters change before `turn.end()`, since ending a turn may let the next one start,
    // and that one must find the slot given back.
    running -= 1;
    ended += 1;
    turn.end();
  };
  const built = scriptedTurns({
    database,
    mailbox,
    agents: { list: () => agents, ensureThreadIdNow: (agentId) => agentId.replace('agent', 'chat') },
    providers: providersOf(() => program),
    emit: () => {},
    emitError: (_code, failure) => {
      throw failure;
    },
    more: { memoryHold: { turnLimit: () => SLOTS } },
  });
  turns = built.turns;
  // Each agent receives five messages, and none comes from itself: message 19 goes to `agent-19`
  // from `agent-0`. Filling the queues happens before the timer starts, so it is not measured.
  for (let number = 0; number < MESSAGES; number += 1) {
    const sender = { kind: 'agent', agentId: `agent-${(number + 1) % AGENTS}` } as const;
    mailbox.enqueueNow({ sender, recipientAgentIds: [`agent-${number % AGENTS}`], text: `${number}`, expectsReply: false });
  }
  try {
    let longest = 0;
    let last = performance.now();
    const watch = setInterval(() => {
      const now = performance.now();
      longest = Math.max(longest, now - last);
      last = now;
    }, 1);
    for (const { id } of agents) turns.drain.scheduleDrain(id);
    // A turn lasts about 10 ms at least, so 100 turns in four slots need some 250 ms.
    while (ended < MESSAGES) await after(10);
    clearInterval(watch);
    return longest;
  } finally {
    // What uses the database is disposed first, then the database is closed, and only then is its
    // folder deleted.
    turns.dispose();
    built.conversations.dispose();
    database.close();
    await rm(userDataPath, { recursive: true });
  }
};

/**
 * The name spells out the numbers, so it has to follow when AGENTS, MESSAGES or SLOTS change.
 */
export const scenarios: readonly Scenario[] = [
  {
    name: 'the longest stall while 20 agents work through 100 messages, four at a time',
    limit: 50,
    unit: 'ms',
    run: workThroughQueues,
  },
];
