/** How far the screen lags behind a program that writes quickly. */
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { AgentUnderTest } from '../tests/support/agent-under-test.ts';
import { startApplication } from '../tests/support/application.ts';
import { installScriptedCodex } from '../tests/support/scripted-codex-installation.ts';
import type { Scenario } from './scenario.ts';

const WORDS = 400;
const TURNS = 5;

interface Lag {
  readonly first: number;
  readonly last: number;
}
/**
 * For five figures, 5 >> 1 is 2, the third smallest. An even count would give the upper of the two
 * middle ones.
 */
const median = (figures: readonly number[]): number => figures.toSorted((one, other) => one - other)[figures.length >> 1]!;

const measure = async (): Promise<Lag> => {
  const folder = await mkdtemp(join(tmpdir(), 'tevu-bench-'));
  try {
    // Adds the wall clock in milliseconds as a new line, so line n of the file belongs to turn n.
    // Date.now in the page uses the same unit and epoch, so the two can be subtracted.
    const note = (name: string) => ({ run: `date +%s%3N >> '${join(folder, name)}'` });
    // Each turn has its own words, because earlier answers come and go with the scrolling.
    const wordOf = (turn: number, number: number) => `word-${turn}-${number}`;
    const answers = Array.from({ length: TURNS }, (_, turn) => ({
      when: `write ${turn}`,
      steps: [
        note('first'),
        { say: Array.from({ length: WORDS }, (_each, number) => wordOf(turn, number)).join(' '), everyMs: 1 },
        note('last'),
      ],
    }));
    const codex = await installScriptedCodex(folder, { turns: answers });
    // Disposed of when the try block is left, before the finally block deletes the folder that
    // holds its data.
    await using application = await startApplication({ userData: join(folder, 'data'), environment: codex.environment });
    const agent = await AgentUnderTest.create(application, 'Quick');
    const { page } = application;
    await page.getByText('Quick', { exact: true }).first().click();
    await page.getByRole('textbox', { name: 'Message to Quick' }).waitFor();
    const shown: Lag[] = [];
    for (let turn = 0; turn < TURNS; turn += 1) {
      // Not awaited yet: the page must already be watching when the message is sent, or the first
      // word could appear unseen. It looks once per frame, so a figure can be late by about a
      // frame. A first of 0 means not seen yet. The last word is matched without a space, because
      // no word follows it.
      const seen = page.evaluate<Lag>(`new Promise((resolve) => {
        const shows = (word) => document.querySelector('.tevu-message-list')?.textContent.includes(word);
        let first = 0;
        const look = () => {
          if (first === 0 && shows('${wordOf(turn, 0)} ')) first = Date.now();
          if (shows('${wordOf(turn, WORDS - 1)}')) resolve({ first, last: Date.now() });
          else requestAnimationFrame(look);
        };
        look();
      })`);
      await agent.send(`Please write ${turn}`);
      // Waits for the last word before the next turn begins, so turns do not overlap and shown
      // keeps their order.
      shown.push(await seen);
    }
    const written = async (name: string) => (await readFile(join(folder, name), 'utf8')).trim().split('\n').map(Number);
    const [first, last] = [await written('first'), await written('last')];
    // Subtracts turn by turn: a word written at 1000 and seen at 1120 gives a lag of 120.
    return {
      first: median(shown.map((one, turn) => one.first - first[turn]!)),
      last: median(shown.map((one, turn) => one.last - last[turn]!)),
    };
  } finally {
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
  }
};
/**
 * Holds the promise and not its result, so both scenarios share one measurement even if the second
 * asks while it is running. A failure is kept too, and both then fail with it.
 */
let measured: Promise<Lag> | null = null;
const lag = (): Promise<Lag> => {
  measured ??= measure();
  return measured;
};

export const scenarios: readonly Scenario[] = [
  {
    name: 'the first word of an answer shows after the program wrote it',
    limit: 170,
    unit: 'ms',
    run: async () => (await lag()).first,
  },
  { name: 'the last of 400 words shows after the program wrote it', limit: 400, unit: 'ms', run: async () => (await lag()).last },
];
