/*
 * Times the mailbox of a database that already holds 100,000 deliveries, all completed or failed,
 * so none of them is still waiting. Each scenario goes through withHistory, which creates its own
 * database, writes the history with direct SQL, and starts a mailbox store on it. The scenario
 * then gets the store and the time that the start took, and either returns that time or measures
 * many calls one after another.
 */
import { randomUUID } from 'node:crypto';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Effect } from 'effect';
import { TevuDatabase } from '../src/backend/database/tevu-database.ts';
import { createMailboxStore, type MailboxStore } from '../src/backend/mailbox/mailbox-store.ts';
import { silentHooks } from '../src/backend/mailbox/testing/silent-hooks.ts';
import type { Scenario } from './scenario.ts';

const AGENTS = 20;
const OLD_DELIVERIES = 100_000;
const TEXT = 'Please read the report, compare it with the numbers of last month and tell me what changed. '.repeat(5);

/**
 * Wraps around, so any count can be spread evenly over the agents: 0, 20 and 40 all give agent-0.
 */
const agent = (number: number): string => `agent-${number % AGENTS}`;

/** What two years of daily work leave behind: every fifth message goes from one agent to another. */
const addHistory = (database: TevuDatabase): void => {
  // One transaction holds all 200,000 inserts; otherwise each would be a commit of its own and the
  // setup would take far longer.
  database.transaction((connection) => {
    for (let number = 0; number < OLD_DELIVERIES; number += 1) {
      // Ten minutes lie between two messages, so 100,000 of them span about 694 days.
      const createdAt = new Date(Date.UTC(2024, 0, 1, 0, number * 10)).toISOString();
      // The sender is the agent after the recipient: message 5 goes from agent-6 to agent-5. With
      // 20 agents the two are never the same.
      const sender = number % 5 === 0 ? { kind: 'agent', agentId: agent(number + 1) } : { kind: 'user' };
      const message = { id: randomUUID(), sender, text: TEXT, attachments: [], replyToMessageId: null, createdAt };
      const delivery = {
        id: randomUUID(),
        messageId: message.id,
        recipientAgentId: agent(number),
        status: number % 50 === 0 ? 'failed' : 'completed',
        turnId: randomUUID(),
        error: null,
        createdAt,
        queueOrder: number,
      };
      connection.run(
        `INSERT INTO projection_mailbox_messages
           (message_id, sender_kind, sender_agent_id, text, created_at, message_json, last_event_sequence)
         VALUES (?, ?, ?, ?, ?, ?, 0)`,
        message.id,
        sender.kind,
        sender.agentId ?? null,
        TEXT,
        createdAt,
        JSON.stringify(message),
      );
      connection.run(
        `INSERT INTO projection_deliveries (delivery_id, message_id, recipient_agent_id, status, turn_id, created_at,
           delivery_json, last_event_sequence, sender_agent_id, in_chat)
         VALUES (?, ?, ?, ?, ?, ?, ?, 0, ?, 1)`,
        delivery.id,
        message.id,
        delivery.recipientAgentId,
        delivery.status,
        delivery.turnId,
        createdAt,
        JSON.stringify(delivery),
        sender.agentId ?? null,
      );
    }
  });
};

const withHistory = async (
  measure: (mailbox: MailboxStore, startMilliseconds: number) => number | Promise<number>,
): Promise<number> => {
  const userDataPath = await mkdtemp(join(tmpdir(), 'tevu-bench-'));
  const database = new TevuDatabase({ userDataPath });
  try {
    addHistory(database);
    // The clock starts after the history is written, so the start time covers creating and
    // initializing the store, not filling the database. The file functions do nothing, which keeps
    // attachments on disk out of the figures.
    const start = performance.now();
    const files = { initialize: () => Effect.void, prepareDrafts: () => Effect.succeed([]), removeFile: () => Effect.void };
    const mailbox = createMailboxStore({ database, files, hooks: silentHooks });
    await Effect.runPromise(mailbox.initialize());
    // The await matters: without it, the database would be closed and its folder deleted while an
    // asynchronous measurement was still running.
    return await measure(mailbox, performance.now() - start);
  } finally {
    database.close();
    await rm(userDataPath, { recursive: true });
  }
};

/** The time that 99 of 100 runs stay under. */
const slowMilliseconds = async (runs: number, run: (number: number) => unknown): Promise<number> => {
  const times: number[] = [];
  for (let number = 0; number < runs; number += 1) {
    const start = performance.now();
    await run(number);
    times.push(performance.now() - start);
  }
  // For 1000 runs this is index 990, so nine may be slower; for 200 runs it is index 198, so one
  // may.
  return times.sort((one, other) => one - other)[Math.floor(runs * 0.99)] ?? Number.POSITIVE_INFINITY;
};

/**
 * A new key for each call makes it a separate message and not a repeat of an earlier one. A failed
 * send rejects and ends the scenario.
 */
const send = (mailbox: MailboxStore, number: number): Promise<unknown> =>
  Effect.runPromise(
    mailbox.enqueue({
      sender: { kind: 'user' },
      recipientAgentIds: [agent(number)],
      text: TEXT,
      typedInWindow: true,
      idempotencyKey: `user-send:${randomUUID()}`,
    }),
  );

export const scenarios: readonly Scenario[] = [
  {
    name: 'with 100,000 old deliveries stored, 99 of 100 sends are taken',
    limit: 20,
    unit: 'ms',
    run: () => withHistory((mailbox) => slowMilliseconds(1000, (number) => send(mailbox, number))),
  },
  {
    name: 'with 100,000 old deliveries stored, the mailbox is ready after a start',
    limit: 50,
    unit: 'ms',
    run: () => withHistory((_mailbox, startMilliseconds) => startMilliseconds),
  },
  {
    name: 'with 100,000 old deliveries stored, an agent’s queue and chat rows are read 99 of 100 times',
    limit: 20,
    unit: 'ms',
    // The three reads count as one run, and 200 runs reach each of the 20 agents ten times.
    run: () =>
      withHistory((mailbox) =>
        slowMilliseconds(200, (number) => {
          mailbox.listQueue(agent(number));
          mailbox.conversationMessages(agent(number));
          mailbox.senderAgentIdsForRecipient(agent(number));
        }),
      ),
  },
];
