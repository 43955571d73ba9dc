/** Many agents that write at the same time, in the running application, and a page that can hardly keep up. */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { BridgeObject } from '@tevu/contracts/bridge-object';
import { AgentUnderTest } from '../tests/support/agent-under-test.ts';
import { type ApplicationUnderTest, startApplication } from '../tests/support/application.ts';
import { type CodexScenario, installScriptedCodex } from '../tests/support/scripted-codex-installation.ts';
import type { Scenario } from './scenario.ts';

/**
 * For the types only: the callbacks given to page.evaluate run in the page, which has this global.
 * Code on the side of Node must not touch it.
 */
declare const tevu: BridgeObject;

const median = (figures: readonly number[]): number => figures.toSorted((one, other) => one - other)[figures.length >> 1]!;

/**
 * Agents are created one after another, so the position in the list matches the number in the
 * name. The application is closed when the try block ends, before the folder is removed.
 */
const withAgents = async <Figures>(
  count: number,
  scenario: CodexScenario,
  measure: (application: ApplicationUnderTest, agents: readonly AgentUnderTest[]) => Promise<Figures>,
): Promise<Figures> => {
  const folder = await mkdtemp(join(tmpdir(), 'tevu-bench-'));
  try {
    const codex = await installScriptedCodex(folder, scenario);
    await using application = await startApplication({ userData: join(folder, 'data'), environment: codex.environment });
    const agents: AgentUnderTest[] = [];
    for (let number = 0; number < count; number += 1) agents.push(await AgentUnderTest.create(application, `Agent ${number}`));
    return await measure(application, agents);
  } finally {
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
  }
};

/** Answers of several steps, as agents write them: some words, a look at something, more words. */
const answerOf = (seconds: number, everyMs: number) =>
  Array.from({ length: Math.ceil(seconds / 5) }, (_, part) => [
    { say: Array.from({ length: 5000 / everyMs }, (_, word) => `word-${part}-${word}`).join(' '), everyMs },
    { run: 'true' },
  ]).flat();

/** How often the page got each letter that was written. */
const sentText = (): Promise<number> =>
  withAgents(20, { turns: [{ when: 'write', steps: answerOf(20, 20) }] }, async (application, agents) => {
    // The listener has to be in place before the agents are asked to write, or the first letters
    // would go uncounted.
    await application.page.evaluate(() => {
      const sent = { letters: 0, ended: 0 };
      // Put on the global object, because later calls of evaluate read the counters by name and
      // cannot reach the variables of this callback.
      Object.assign(globalThis, { sent });
      tevu.agent.onEvent((event: AgentEvent) => {
        if (event.type === 'turn-completed') sent.ended += 1;
        // A snapshot carries whole texts, so letters that the page already had are counted again.
        // That is the repetition this figure is about.
        if (event.type === 'conversation') for (const { text } of event.snapshot.messages) sent.letters += text.length;
        if (event.type !== 'conversation-changed') return;
        for (const { text } of [...event.messages, ...event.growth]) sent.letters += text.length;
      });
    });
    await Promise.all(agents.map((agent) => agent.send('Please write')));
    const sent = () => application.page.evaluate<{ letters: number; ended: number }>('sent');
    // One completed turn for each agent is awaited before the texts are compared with the count.
    while ((await sent()).ended < agents.length) await delay(500);
    const texts = await Promise.all(agents.map((agent) => agent.texts()));
    // 300,000 letters received for 100,000 in the chats give 3, which is just the limit.
    return (await sent()).letters / texts.flat().join('').length;
  });

const MESSAGES = 1200;
/**
 * The size of both windows that longTurn compares, and also of the run-up before the first, which
 * is left out.
 */
const NOTED = 100;

/** What the last messages of a long turn cost the main process and the page, measured by the first ones. */
const longTurn = (): Promise<number> => {
  const steps = Array.from({ length: MESSAGES }, (_, number) => ({ say: `Message ${number}.`, everyMs: 5 }));
  return withAgents(1, { turns: [{ when: 'write', steps }] }, async (application, [agent]) => {
    const { page } = application;
    await page.getByText('Agent 0', { exact: true }).first().click();
    const client = await page.context().newCDPSession(page);
    await client.send('Performance.enable');
    // Seconds of work in the page plus processor seconds of the main process. Both only grow from
    // some earlier point, so a single value says nothing and callers subtract two of them.
    const spent = async (): Promise<number> => {
      const { metrics } = await client.send('Performance.getMetrics');
      const script = metrics.find(({ name }) => name === 'TaskDuration')?.value ?? 0;
      return script + (await processorSeconds(application.processId));
    };
    // A set of ids, since a finished message may arrive in more than one event and must count
    // once. The question of the user is left out by its author.
    await page.evaluate(() => {
      const ended = new Set<string>();
      Object.assign(globalThis, { ended });
      tevu.agent.onEvent((event: AgentEvent) => {
        if (event.type !== 'conversation-changed') return;
        for (const { id, status, author } of event.messages) if (author === 'assistant' && status === 'completed') ended.add(id);
      });
    });
    // Resolves with the cost so far, once at least that many answers are finished. It asks every
    // 20 ms, so a few more may have come by then.
    const reach = async (number: number): Promise<number> => {
      while ((await page.evaluate<number>('ended.size')) < number) await delay(20);
      return spent();
    };
    await agent!.send('Please write');
    // The marks lie at 100, 200, 1,100 and 1,200 messages and must be passed in this order. If the
    // second hundred costs 0.8 s and the last one 1 s, the result is 1.25.
    const start = await reach(NOTED);
    const first = (await reach(2 * NOTED)) - start;
    const before = await reach(MESSAGES - NOTED);
    return ((await reach(MESSAGES)) - before) / first;
  });
};

const TICKS_PER_SECOND = 100;
const processorSeconds = async (id: number): Promise<number> => {
  // Counted from the state behind the bracketed program name, index 11 is the user time and 12 the
  // system time, both in ticks.
  const fields = (await readFile(`/proc/${id}/stat`, 'utf8')).split(') ')[1]!.split(' ');
  return (Number(fields[11]) + Number(fields[12])) / TICKS_PER_SECOND;
};
/**
 * Linux gives the resident memory in kB, so 204,800 becomes 200.
 */
const megabytes = async (id: number): Promise<number> => {
  const status = await readFile(`/proc/${id}/status`, 'utf8');
  return Number(/VmRSS:\s+(\d+)/.exec(status)?.[1]) / 1024;
};

/**
 * One run of holdPage fills all three figures, and three scenarios read one each.
 */
interface SlowPage {
  /** The longest time for which a trivial request of the page had to wait. */
  readonly answerSeconds: number;
  /** By how much the memory of the main process grew from the first half of the time to the second. */
  readonly grownMegabytes: number;
  /** From the moment at which the page is free until it has the newest words of every agent. */
  readonly catchUpSeconds: number;
}
/**
 * holdPage asks answerOf for 60 seconds more than this. With 120 that makes 180 / 5 = 36 parts,
 * each of 5000 / 20 = 250 words.
 */
const HELD_SECONDS = Number(process.env.TEVU_BENCH_SECONDS ?? 120);

/** Holds the page to a twentieth of a core while 17 agents write. */
const holdPage = (): Promise<SlowPage> =>
  withAgents(17, { turns: [{ when: 'write', steps: answerOf(HELD_SECONDS + 60, 20) }] }, async (application, agents) => {
    const { page, processId } = application;
    await page.getByText('Agent 0', { exact: true }).first().click();
    await page.evaluate(() => {
      const newest: Record<string, string> = {};
      Object.assign(globalThis, { newest });
      tevu.agent.onEvent((event: AgentEvent) => {
        if (event.type !== 'conversation-changed') return;
        // Only the last entry is kept, from the growth if there is any. It may be a piece or a
        // whole text, as numberOf looks for the highest word number in it.
        const last = event.growth.at(-1) ?? event.messages.at(-1);
        if (last) newest[event.agentId] = last.text;
      });
    });
    await Promise.all(agents.map((agent) => agent.send('Please write')));
    await delay(5000);
    const client = await page.context().newCDPSession(page);
    // A rate of 20 makes the page twenty times slower; the rate of 1 further down takes that back.
    await client.send('Emulation.setCPUThrottlingRate', { rate: 20 });
    const waits: number[] = [];
    const memory: number[] = [];
    const end = performance.now() + HELD_SECONDS * 1000;
    while (performance.now() < end) {
      // Timed by the clock of the page around the request itself. The next request follows only
      // after the answer and a pause, so slow answers also mean fewer samples.
      waits.push(
        await page.evaluate(async () => {
          const start = performance.now();
          await tevu.getAppInfo();
          return (performance.now() - start) / 1000;
        }),
      );
      memory.push(await megabytes(processId));
      await delay(500);
    }
    await client.send('Emulation.setCPUThrottlingRate', { rate: 1 });
    // The clock starts before the texts are fetched, so fetching them is part of the time to catch
    // up.
    const free = performance.now();
    const written = new Map<string, string>();
    // The last word may be cut off in the middle of its number, so the one before it is the goal.
    // A text with a single word gives an empty goal, which counts as 0 and is met at once.
    for (const agent of agents) written.set(agent.id, (await agent.texts()).at(-1)?.split(' ').at(-2) ?? '');
    // Words are numbered, so a later one is longer or comes after it.
    const numberOf = (words: string): number =>
      Math.max(0, ...[...words.matchAll(/word-(\d+)-(\d+)/g)].map(([, part, word]) => Number(part) * 1000 + Number(word)));
    // word-3-124 counts as 3124. With 250 words in a part, the thousands keep the parts in order.
    // The agents may have written on since the goal was set, so a higher number is enough too.
    for (;;) {
      const newest = await page.evaluate<Record<string, string>>('newest');
      if (agents.every(({ id }) => numberOf(newest[id] ?? '') >= numberOf(written.get(id) ?? ''))) break;
      await delay(50);
    }
    // 200 samples are split into 0 to 99 and 100 to 199. Comparing medians keeps a single peak
    // from deciding the figure.
    const middle = memory.length >> 1;
    return {
      answerSeconds: Math.max(...waits),
      grownMegabytes: median(memory.slice(middle)) - median(memory.slice(0, middle)),
      catchUpSeconds: (performance.now() - free) / 1000,
    };
  });
/**
 * The first scenario that asks starts the run, and the others wait for the same promise. If the
 * run fails, all three fail.
 */
let held: Promise<SlowPage> | null = null;
const slowPage = (): Promise<SlowPage> => {
  held ??= holdPage();
  return held;
};

export const scenarios: readonly Scenario[] = [
  { name: '20 agents write: a page gets each letter', limit: 3, unit: 'times at most', run: sentText },
  {
    name: 'a message at the end of a turn with 1,200 costs as much as one at its beginning',
    limit: 1.5,
    unit: 'times',
    run: longTurn,
  },
  {
    name: 'a page that has 5 % of a core while 17 agents write gets an answer',
    limit: 5,
    unit: 's at most',
    run: async () => (await slowPage()).answerSeconds,
  },
  {
    name: 'meanwhile the main process grows',
    limit: 20,
    unit: 'MB',
    // Negative if the second half needed less memory, which also stays under the limit.
    run: async () => (await slowPage()).grownMegabytes,
  },
  {
    name: 'once it is free, the page shows the newest words of every agent',
    limit: 5,
    unit: 's',
    run: async () => (await slowPage()).catchUpSeconds,
  },
];
