/*
 * Runs the conversation code on a real database in a temporary folder, without the application
 * around it, and times streaming, opening, paging and adding. Each scenario gets a bench of its
 * own, in which the surroundings are stubs and events go to a list of listeners. Scenarios with a
 * long chat have to fill it before they ask for its snapshot or pages. Streaming and paging also
 * check their results and throw if these are wrong, so a fast but faulty run gives no figure.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as after, setImmediate as nextTick } from 'node:timers/promises';
import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { ConversationSnapshot } from '@tevu/contracts/conversation-snapshot';
import { Effect } from 'effect';
import { type Conversations, createConversations } from '../src/backend/conversations/conversations.ts';
import { TevuDatabase } from '../src/backend/database/tevu-database.ts';
import { createMailboxStore } from '../src/backend/mailbox/mailbox-store.ts';
import { silentHooks } from '../src/backend/mailbox/testing/silent-hooks.ts';
import { noRoutines } from '../src/backend/neighbours/routines.ts';
import type { Scenario } from './scenario.ts';

const AGENTS = 10;
const ANSWER_BYTES = 1024 * 1024;
const CHAT_MESSAGES = 50_000;
/** A hundred times as fast as people read. */
const BYTES_PER_MS = 100;
/**
 * The listener in stream applies both values: an event for a message may come about 100 ms after
 * the one before, or sooner if it carries at least 8,192 bytes.
 */
const FLUSH_MS = 100;
const FLUSH_BYTES = 8192;

const agents = Array.from({ length: AGENTS }, (_, number) => ({
  id: `agent-${number}`,
  threadId: `chat-${number}`,
  provider: 'claude' as const,
  model: 'claude-sonnet-5',
}));
/**
 * The first agent owns the long chat, so there must be at least one.
 */
const LONG_CHAT = agents[0] ?? { id: '', threadId: '' };

interface Bench extends Conversations {
  readonly database: TevuDatabase;
  /**
   * The same array that the emit hook walks through, so a listener pushed during a measurement
   * gets the events from then on.
   */
  readonly listeners: ((event: AgentEvent) => void)[];
}

const inBench = async (measure: (bench: Bench) => number | Promise<number>): Promise<number> => {
  const userDataPath = await mkdtemp(join(tmpdir(), 'tevu-bench-'));
  const database = new TevuDatabase({ userDataPath });
  await Effect.runPromise(database.initialize());
  const files = { initialize: () => Effect.void, prepareDrafts: () => Effect.succeed([]), removeFile: () => Effect.void };
  const listeners: Bench['listeners'] = [];
  const conversations = createConversations({
    database,
    agents: { list: () => agents, ensureThreadIdNow: (agentId) => agentId },
    mailbox: createMailboxStore({ database, files, hooks: silentHooks }),
    hooks: {
      emit: (event) => {
        for (const listener of listeners) listener(event);
      },
      // Thrown, so that a reported failure is not passed over in silence.
      emitError: (_code, failure) => {
        throw failure;
      },
      queueHold: () => null,
      linkRecoveries: () => [],
      routines: () => noRoutines,
      teammatePrompts: () => null,
    },
  });
  // The agents are plain objects that no store has saved, so the rows of their threads are put in
  // by hand before any message refers to them.
  for (const { id, threadId } of agents) {
    database.connection.run(
      `INSERT INTO projection_threads (thread_id, agent_id, title, created_at, updated_at, last_event_sequence)
       VALUES (?, ?, '', '', '', 0)`,
      threadId,
      id,
    );
  }
  try {
    return await measure({ ...conversations, database, listeners });
  } finally {
    // The conversations end while their database is still open; only then is it closed and its
    // folder removed.
    conversations.dispose();
    database.close();
    await rm(userDataPath, { recursive: true });
  }
};

const TEXT = 'The agent read the file, changed two lines and ran the tests, which passed after the second try. ';

/**
 * Number 14 belongs to turn 2, comes from the assistant and repeats the text 1 + 14 % 12 = 3
 * times. The times lie 10 seconds apart, so order by time and order by number agree.
 */
const chatMessage = (number: number): ConversationMessage => ({
  id: `message-${number}`,
  turnId: `turn-${Math.floor(number / 5)}`,
  author: number % 5 === 0 ? 'user' : 'assistant',
  ...(number % 5 === 1 && { itemType: 'commentary' }),
  text: TEXT.repeat(1 + (number % 12)),
  createdAt: new Date(Date.UTC(2025, 0, 1, 0, 0, number * 10)).toISOString(),
  status: 'completed',
});

const addLongChat = ({ database, writer }: Bench): void => {
  const numbers = Array.from({ length: CHAT_MESSAGES }, (_, number) => number);
  // One transaction around 100 calls with 500 messages each, so there is one commit instead of a
  // hundred.
  database.transaction(() => {
    for (let first = 0; first < CHAT_MESSAGES; first += 500) {
      const changedMessages = numbers.slice(first, first + 500).map(chatMessage);
      const { id: agentId, threadId } = LONG_CHAT;
      writer.persistConversationChanges({ agentId, threadId, activeTurnId: null, changedMessages });
    }
  });
};

/**
 * For synchronous work only: a promise returned by run would not be awaited.
 */
const time = (run: () => void): number => {
  const start = performance.now();
  run();
  return performance.now() - start;
};
/**
 * Sorts the given array in place. Of 500 times it answers the one at index 475, of 250 the one at
 * 237, and NaN if there are none.
 */
const slow = (times: number[]): number => times.sort((one, other) => one - other)[Math.floor(times.length * 0.95)] ?? Number.NaN;

/** Ten answers at once, in pieces as programs send them; answers the longest time for which nothing else could run. */
const stream = async ({ runtime, deltas, queries, listeners }: Bench): Promise<number> => {
  // Puts each answer together again from its events, to be compared with the written text at the
  // end.
  const shown = new Map<string, { text: string; at: number }>();
  listeners.push((event) => {
    if (event.type !== 'conversation-delta') return;
    const { text, at } = shown.get(event.messageId) ?? { text: '', at: Number.NEGATIVE_INFINITY };
    const now = performance.now();
    // 4,000 bytes that come 40 ms after the event before them throw, while 9,000 bytes may come at
    // any time. One millisecond is allowed for inexact timers. The first event of a message has
    // minus infinity before it and passes.
    if (Buffer.byteLength(event.delta) < FLUSH_BYTES && now - at < FLUSH_MS - 1) throw new Error('Too many events.');
    shown.set(event.messageId, { text: text + event.delta, at: now });
  });
  const chats = agents.map(({ id, threadId }) => {
    const snapshot: ConversationSnapshot = runtime.ensureSnapshot(id, threadId);
    const answer: ConversationMessage = {
      ...chatMessage(1),
      id: `answer-${id}`,
      turnId: `turn-${id}`,
      text: '',
      status: 'streaming',
    };
    // The empty answer is entered in the snapshot and emitted first, so that the pieces which
    // follow belong to a known message.
    snapshot.activeTurnId = `turn-${id}`;
    snapshot.messages.push(answer);
    runtime.emitConversation(snapshot);
    return { snapshot, answer, id, threadId };
  });
  let longest = 0;
  let last = performance.now();
  // Measures from the end of one pause to the end of the next, which covers the work in between
  // and the pause itself. The longest such span is the result of stream.
  const watch = async (pause: Promise<unknown>): Promise<void> => {
    await pause;
    const now = performance.now();
    longest = Math.max(longest, now - last);
    last = now;
  };
  const start = last;
  for (let length = 0; length < ANSWER_BYTES; length += TEXT.length) {
    // Keeps to the pace: one second after the start, each answer may be about 100,000 bytes long.
    // The text is plain ASCII, so its length is also its number of bytes.
    while (length > (last - start) * BYTES_PER_MS) await watch(after(1));
    for (const { answer, id, threadId } of chats) {
      // This object is also the one in the snapshot, so the snapshot grows together with what is
      // buffered.
      answer.text += TEXT;
      const { turnId = '', createdAt } = answer;
      const piece = { externalThreadId: `program-${threadId}`, turnId, messageId: answer.id, text: TEXT, createdAt };
      deltas.buffer({ ...piece, agentId: id, publicThreadId: threadId });
    }
    // Gives the event loop a turn in each round, even when the writing is behind its pace and the
    // loop above does not wait.
    await watch(nextTick());
  }
  // Time for the last buffered pieces to be written and sent. It is not watched, so it does not
  // count.
  await after(FLUSH_MS * 2);
  for (const { answer, id, threadId } of chats) {
    // The text in the database and the one put together from events must both equal what was
    // written.
    const [stored] = queries.readConversationMessages(id, threadId, [answer.id]);
    if (stored?.text !== answer.text || shown.get(answer.id)?.text !== answer.text) throw new Error('The texts differ.');
  }
  return longest;
};

const pageBack = ({ queries }: Bench): number => {
  const { id, threadId } = LONG_CHAT;
  const met: string[] = [];
  const times: number[] = [];
  // Null stands for the newest page at the start and for the end of the chat later, which is why
  // the loop tests it only after a page was read.
  let cursor: string | null = null;
  do {
    const anchor = cursor === null ? ({ type: 'latest' } as const) : ({ type: 'before', cursor } as const);
    let next: string | null = null;
    times.push(
      time(() => {
        const { messages, pageInfo } = queries.readConversationPage(id, threadId, anchor, 200);
        met.push(...messages.map((message) => message.id));
        next = pageInfo.olderCursor;
      }),
    );
    cursor = next;
  } while (cursor !== null);
  // Both tests are needed: if one message is missed and another comes twice, the length is still
  // 50,000, but the set has only 49,999.
  if (met.length !== CHAT_MESSAGES || new Set(met).size !== CHAT_MESSAGES) throw new Error('Messages were missed or repeated.');
  return slow(times);
};

export const scenarios: readonly Scenario[] = [
  {
    name: 'ten agents stream 1 MB each, stored and shown alike: the main loop is free again',
    limit: 50,
    unit: 'ms',
    run: () => inBench(stream),
  },
  {
    name: 'a chat of 50,000 messages opens its newest page',
    limit: 50,
    unit: 'ms',
    run: () =>
      inBench((bench) => {
        // Filling the chat stays outside the timed call.
        addLongChat(bench);
        const { id, threadId } = LONG_CHAT;
        return time(() => bench.sync.readConversationPage(id, threadId));
      }),
  },
  {
    name: 'in a chat of 50,000 messages, paging back meets each message once; a page is read',
    limit: 50,
    unit: 'ms',
    run: () =>
      inBench((bench) => {
        addLongChat(bench);
        return pageBack(bench);
      }),
  },
  {
    name: 'in a chat of 50,000 messages, a new message is stored and shown',
    limit: 20,
    unit: 'ms',
    run: () =>
      inBench((bench) => {
        addLongChat(bench);
        const snapshot = bench.runtime.ensureSnapshot(LONG_CHAT.id);
        return slow(
          Array.from({ length: 500 }, (_, number) =>
            time(() => {
              // Numbers from 50,000 on give ids that the chat does not have yet, so each one is a
              // new message and not a change.
              snapshot.messages.push(chatMessage(CHAT_MESSAGES + number));
              bench.runtime.emitConversation(snapshot);
            }),
          ),
        );
      }),
  },
  {
    name: 'a chat of 50,000 messages that goes on stays in memory',
    limit: 100,
    unit: 'messages',
    run: () =>
      inBench((bench) => {
        addLongChat(bench);
        const snapshot = bench.runtime.ensureSnapshot(LONG_CHAT.id);
        for (let number = 0; number < 500; number += 1) {
          snapshot.messages.push(chatMessage(CHAT_MESSAGES + number));
          bench.runtime.emitConversation(snapshot);
        }
        // A count and not a time. With nothing dropped from memory, it would be at least the 500
        // messages that were just added.
        return snapshot.messages.length;
      }),
  },
];
