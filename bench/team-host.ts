/*
 * Puts a server under a steady load of streamed answers and turns what happens into one figure per
 * scenario: the delay of the pieces, the longest gap in the main loop, or heap growth. `inBench`
 * builds an application in a temporary folder, opens a server, joins one member and starts a
 * worker that holds the sockets, then hands application and worker to a measuring callback. The
 * callback runs `stream`, which makes the agents and writes their text round by round. The
 * listeners have a thread of their own, so their work counts neither in the main loop's gaps nor
 * in the main thread's heap.
 */
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as after } from 'node:timers/promises';
import { setFlagsFromString } from 'node:v8';
import { runInNewContext } from 'node:vm';
import { Worker } from 'node:worker_threads';
import { parseDirectServerCode } from '@tevu/contracts/direct-server-code';
import { face } from '../src/backend/agent/roster/testing/temporary-agents.ts';
import { runCauseEffect } from '../src/backend/core/effect-boundary.ts';
import { createSafeStorageCipher } from '../src/backend/core/sealed-secrets.ts';
import type { Application } from '../src/main/application.ts';
import { applicationFolders } from '../src/main/folders.ts';
import { headlessApplication } from '../src/main/server-mode/headless-application.ts';
import { registerAreas } from '../src/main/services.ts';
import type { Scenario } from './scenario.ts';
import type { ListeningMembers } from './support/listening-members.ts';

const AGENTS = 20;
const SOCKETS = 50;
const SECONDS = 10;
const PIECES_PER_SECOND = 20;
const TEXT = 'The agent changed two lines and ran the tests. ';

// V8 puts `gc` only into contexts made after the flag is set, so this line must come first and the
// function is fetched from a new context.
setFlagsFromString('--expose-gc');
const collect: () => void = runInNewContext('gc');

const inBench = async (measure: (application: Application, members: Worker) => Promise<number>): Promise<number> => {
  const folder = await mkdtemp(join(tmpdir(), 'tevu-bench-'));
  const application = headlessApplication({
    build: { version: '1.0.0', commit: '', variant: 'dev', isPackaged: false },
    folders: applicationFolders(['--user-data-dir', folder]),
    secrets: createSafeStorageCipher({ userDataPath: folder, keyring: { isReady: () => true, key: () => null } }),
    serverMode: null,
    localServer: null,
    whenStarted: () => {},
  });
  const { agentAccess, database, preferences, teamHost, teamStore } = application.services;
  try {
    await runCauseEffect(preferences.load);
    await runCauseEffect(database.initialize());
    registerAreas(application);
    await runCauseEffect(agentAccess.load());
    await teamHost.openServer({ serverName: 'A busy server' });
    const { inviteUrl } = await teamHost.createInvite({ role: 'member' });
    const request = { inviteToken: parseDirectServerCode(inviteUrl)!.invite, username: 'ben', password: 'a long password' };
    const { sessionToken: token } = await runCauseEffect(teamStore.invitations.accept(request));
    // All sockets share the token of the one member who joined above.
    const workerData: ListeningMembers = { apiUrl: teamHost.status.apiUrl!, token, sockets: SOCKETS };
    const members = new Worker(new URL('./support/listening-members.ts', import.meta.url), { workerData });
    // No time passes between making the worker and listening, so its first message cannot be
    // missed. `once` also rejects when the worker emits an error, which ends the run instead of
    // leaving it waiting.
    await once(members, 'message');
    const figure = await measure(application, members);
    await members.terminate();
    return figure;
  } finally {
    // Runs when a measurement throws too. The application is torn down before its folder is
    // deleted, as its database and settings live there.
    await application.teardown.runAll();
    await rm(folder, { recursive: true });
  }
};

/** Answers of all agents at once, a little faster than models write. `each` is called after every round. */
const stream = async ({ services }: Application, each: (second: number) => void = () => {}): Promise<void> => {
  const { agents, conversations } = services;
  const chats = [];
  for (let number = 0; number < AGENTS; number += 1) {
    const { id: agentId } = await runCauseEffect(agents.workspaces.create({ name: `Agent ${number}`, ...face }));
    const threadId = agents.store.ensureThreadIdNow(agentId);
    const snapshot = conversations.runtime.ensureSnapshot(agentId, threadId);
    const turnId = `turn-${number}`;
    const createdAt = new Date().toISOString();
    const answer = { id: `answer-${number}`, turnId, author: 'assistant', text: '', createdAt, status: 'streaming' } as const;
    // Spread and cast widen `text` from the literal '' to a string, so that it can grow.
    const message = { ...answer, text: '' as string };
    snapshot.activeTurnId = turnId;
    // The snapshot and `chats` hold the same object, so text added in the rounds below shows in
    // this snapshot's messages as well.
    snapshot.messages.push(message);
    conversations.runtime.emitConversation(snapshot);
    chats.push({ agentId, threadId, message });
  }
  for (let round = 0; round < SECONDS * PIECES_PER_SECOND; round += 1) {
    for (const { agentId, message, threadId } of chats) {
      // The sending time travels inside the text, between two @ signs, so a listener can work out
      // the delay from the piece alone.
      const text = `@${Date.now()}@ ${TEXT}`;
      message.text += text;
      const { createdAt, id: messageId, turnId } = message;
      const piece = { externalThreadId: `program-${threadId}`, turnId, messageId, text, createdAt };
      conversations.deltas.buffer({ ...piece, agentId, publicThreadId: threadId });
    }
    // 1000 / 20 gives pauses of 50 ms. They come on top of the round's own work, so 200 rounds
    // take about ten seconds or somewhat longer.
    await after(1000 / PIECES_PER_SECOND);
    // Round 0 gives 0, round 100 gives 5 and round 199 gives 9.95, so a callback that compares
    // with a whole second acts in one round only.
    each(round / PIECES_PER_SECOND);
  }
};

const load = `${SOCKETS} members listen to ${AGENTS} agents that write`;
export const scenarios: readonly Scenario[] = [
  {
    name: `${load}: text arrives`,
    limit: 250,
    unit: 'ms',
    run: () =>
      inBench(async (application, members) => {
        await stream(application);
        members.postMessage('delays');
        const [delays] = (await once(members, 'message')) as [number[]];
        // 50 sockets × 20 agents × 10 seconds asks for at least 10,000 delays, one per socket,
        // agent and second on average. A run that lost most of its text thus fails instead of
        // showing a good figure.
        if (delays.length < SOCKETS * AGENTS * SECONDS) throw new Error(`Only ${delays.length} pieces arrived.`);
        // The 95th percentile: of 10,000 sorted delays it takes the one at index 9,500. The
        // comparison is needed because a plain `sort` orders numbers as text.
        return delays.sort((one, other) => one - other)[Math.floor(delays.length * 0.95)]!;
      }),
  },
  {
    name: `${load}: the main loop is free again`,
    limit: 50,
    unit: 'ms',
    run: () =>
      inBench(async (application) => {
        let [last, longest] = [performance.now(), 0];
        const watch = setInterval(() => {
          const now = performance.now();
          longest = Math.max(longest, now - last);
          last = now;
        }, 1);
        // The agents are made first, which is no part of it.
        await stream(application, (second) => {
          // By now the first round's pause is over and the timer has ticked again, so a long gap
          // from making the agents is already in `longest` and is dropped here.
          if (second === 0) longest = 0;
        });
        clearInterval(watch);
        return longest;
      }),
  },
  {
    name: `${load}: memory that stays taken after the first seconds`,
    limit: 20,
    unit: 'MB',
    run: () =>
      inBench(async (application) => {
        let before = 0;
        const heap = () => {
          // Without a collection first, garbage that merely waits to be freed would count as
          // growth.
          collect();
          return process.memoryUsage().heapUsed / 2 ** 20;
        };
        await stream(application, (second) => {
          // The first reading comes after round 100, at second 5, so what is set up once and then
          // kept does not count. A heap that shrinks afterwards is reported as 0.
          if (second === SECONDS / 2) before = heap();
        });
        return Math.max(0, heap() - before);
      }),
  },
];
