/** The chat of an agent in the running application. */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { CDPSession, Page } from 'playwright';
import { AgentUnderTest, askAgents } from '../tests/support/agent-under-test.ts';
import { type ApplicationUnderTest, startApplication } from '../tests/support/application.ts';
import { type CodexScenario, installScriptedCodex } from '../tests/support/scripted-codex-installation.ts';
import { storeMessages } from '../tests/support/stored-chat.ts';
import { longestScript, type TraceEvent, trace } from './gallery-traces.ts';
import type { Scenario } from './scenario.ts';

const CHAT_MESSAGES = 10_000;
/**
 * Counted from the end: at(-20) of 10,000 messages is number 9,980, and the chat is marked as read
 * through that one.
 */
const UNREAD = 20;

const SENTENCE = 'The agent read the file, changed two lines and ran the tests, which passed after the second try. ';
/**
 * Bold words, a table, code, a list and a formula, so that the chat has all of these to draw. The
 * long streamed answer is made of the same piece.
 */
const ANSWER = `It asks the database for line items **once per invoice**. Last night that was 18,240 queries:

| Run | Queries | Time |
|---|---:|---:|
| Last night | 18,241 | 41 min |
| This branch | 38 | 2 min |

\`\`\`ts
for (const batch of chunk(invoices, 500)) await writer.append(batch, await lineItems.forInvoices(batch))
\`\`\`

- All files match the old output byte for byte.
- Memory rises a little: $m = n \\cdot b$.

`;

/** Every seventh message is a long one. */
const message = (number: number): ConversationMessage => ({
  id: `message-${number}`,
  turnId: `turn-${Math.floor(number / 4)}`,
  author: number % 4 === 0 ? 'user' : 'assistant',
  ...(number % 4 === 1 && { itemType: 'commentary' }),
  text: number % 7 === 0 ? ANSWER : SENTENCE.repeat(1 + (number % 4)),
  createdAt: new Date(Date.UTC(2025, 0, 1, 0, number)).toISOString(),
  status: 'completed',
});

/**
 * What a measurement gets from inChats. All of it belongs to the second start of the application
 * and is of no use after the measurement has ended.
 */
interface Bench {
  readonly application: ApplicationUnderTest;
  readonly page: Page;
  readonly client: CDPSession;
  readonly long: AgentUnderTest;
}

/** Two agents; the chat of the first is open, that of the second is long. */
const inChats = async (scenario: CodexScenario, measure: (bench: Bench) => Promise<number>): Promise<number> => {
  const folder = await mkdtemp(join(tmpdir(), 'tevu-bench-'));
  try {
    const codex = await installScriptedCodex(folder, scenario);
    const options = { userData: join(folder, 'data'), environment: codex.environment };
    // A function of its own, so that the first application is closed before messages are written
    // into its data and a second one starts there. Only the id of the agent is carried over.
    const id = await (async () => {
      await using application = await startApplication(options);
      // Here is no audio device, and to open it all the same takes the browser 50 ms.
      await application.page.evaluate(`localStorage.setItem('tevu:sounds', '{"enabled":false}')`);
      await application.page.evaluate(`localStorage.setItem('tevu:action-sounds', 'false')`);
      await AgentUnderTest.create(application, 'Short');
      const agent = await AgentUnderTest.create(application, 'Long');
      await agent.send('Hello');
      // More than one text means that something has followed the question, so the chat exists
      // before the stored messages are added.
      await application.waitFor(async () => (await agent.texts()).length > 1);
      return agent.id;
    })();
    const messages = Array.from({ length: CHAT_MESSAGES }, (_, number) => message(number));
    // Written into the user data between the two starts, which spares sending 10,000 messages
    // through the application.
    await storeMessages(options.userData, id, messages);
    await using application = await startApplication(options);
    const { page } = application;
    const through = messages.at(-UNREAD)?.id ?? null;
    await askAgents(application, 'markConversationRead', { agentId: id, throughMessageId: through });
    await page
      .getByRole('link', { name: 'Short' })
      .or(page.getByRole('button', { name: 'Short' }))
      .first()
      .click();
    await page.getByRole('textbox', { name: 'Message to Short' }).waitFor();
    // Lets the work of the start run out, so that it does not fall into the measurement.
    await delay(1000);
    const client = await page.context().newCDPSession(page);
    // Without the await, the application would be closed while the measurement still uses it. The
    // agent gets a new handle, as the earlier one belonged to the closed application.
    return await measure({ application, page, client, long: new AgentUnderTest(application, id) });
  } finally {
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
  }
};

/** From the press to the first frame in which the line above the unread messages stands in the chat. */
const openAtUnread = ({ page }: Bench): Promise<number> =>
  page.evaluate<number>(`(async () => {
    const row = [...document.querySelectorAll('#agent-sidebar [data-agent-id], #agent-sidebar button, #agent-sidebar a')]
      .find((element) => element.textContent.includes('Long'));
    const start = performance.now();
    row.click();
    for (;;) {
      await new Promise(requestAnimationFrame);
      const line = document.querySelector('.unread-divider')?.getBoundingClientRect();
      if (line && line.top > 0 && line.bottom < innerHeight) return performance.now() - start;
      if (performance.now() - start > 10_000) throw new Error('It did not open there.');
    }
  })()`);

/**
 * Brings the long chat to its unread line for the measurements that begin there. It happens before
 * their traces start, so opening does not count.
 */
const openLong = async ({ page }: Bench): Promise<void> => {
  await page.locator('#agent-sidebar').getByText('Long', { exact: true }).first().click();
  await page.locator('.unread-divider').waitFor();
  await delay(500);
};

const wheel = { x: 800, y: 400, gestureSourceType: 'mouse' } as const;
/**
 * The first scroll event that was dispatched goes to longestScript as its reference. A trace
 * without one means that the gesture reached nothing, and throws instead of giving a good figure.
 */
const scriptOfPage = (events: readonly TraceEvent[]): number => {
  const event = events.find(({ name, args }) => name === 'EventDispatch' && args?.data?.type === 'scroll');
  if (!event) throw new Error('Nothing was scrolled.');
  return longestScript(events, event);
};

const scrollBack = async (bench: Bench): Promise<number> => {
  await openLong(bench);
  const { client, page } = bench;
  // The list counts below zero as the reader goes back, so the minus turns its position into a
  // distance that grows.
  const place = (): Promise<number> => page.evaluate(`-document.querySelector('.tevu-message-list').scrollTop`);
  const start = await place();
  const events = await trace(client, async () => {
    // Back by 20,000 and 40,000, then forth by 30,000, which leaves the reader 30,000 px further
    // back than at the start.
    for (const [yDistance, speed] of [
      [20_000, 4000],
      [40_000, 12_000],
      [-30_000, 8000],
    ] as const) {
      await client.send('Input.synthesizeScrollGesture', { ...wheel, yDistance, speed });
    }
  });
  await delay(500);
  // Rows that were loaded and drawn meanwhile must not have moved the reader.
  const way = (await place()) - start;
  // A way of 29,600 px passes, one of 29,400 px does not.
  if (Math.abs(way - 30_000) > 500) throw new Error(`The reader came ${way} px far instead of 30,000.`);
  return scriptOfPage(events);
};

/**
 * The headings run from Part 0 to Part 239. drawnAnswer finds the answer by the first and
 * streamWhileBusy waits for the last, so a change of the count has to be made there too.
 */
const LONG_ANSWER = Array.from({ length: 240 }, (_, number) => `## Part ${number}\n\n${ANSWER}`).join('');

/** What the person sees of the long answer. Code gets its colours as it comes near the view. */
const drawnAnswer = (page: Page): Promise<string> =>
  page.evaluate(`(() => {
    const texts = [...document.querySelectorAll('.tevu-message-text')];
    const answer = texts.find((text) => text.textContent.startsWith('Part 0'))?.cloneNode(true);
    for (const code of answer?.querySelectorAll('pre code') ?? []) code.textContent = code.textContent;
    return answer?.innerHTML ?? '';
  })()`);

/** Without roles: to find them, Playwright reads the whole page, which would count as script of ours. */
const PILL = '.chat-pill button';
const SEARCH = '.conversation-header [aria-pressed]';
const FIELD = '.composer-dock [contenteditable]';

/** A person scrolls back, looks for a word and writes, while the agent goes on and on. */
const streamWhileBusy = async ({ application, page, client, long }: Bench): Promise<number> => {
  await openLong({ application, page, client, long });
  // One trace covers everything from the question to the end of the answer, so the longest script
  // may come from any of these steps.
  const events = await trace(client, async () => {
    // The scenario names a word of this message in its turn.
    await long.send('Tell me everything');
    await page
      .getByRole('button', { name: 'To the newest message' })
      .or(page.getByRole('button', { name: /new message/ }))
      .first()
      .click();
    // The answer streams at the newest end for a while before the person scrolls away from it.
    await delay(3000);
    await client.send('Input.synthesizeScrollGesture', { ...wheel, yDistance: 3000, speed: 4000 });
    await page.locator(SEARCH).click();
    // Apart from the capital letter, these words stand in every part of the answer, so the text to
    // search grows during the search.
    await page.keyboard.type('memory rises', { delay: 50 });
    await delay(1500);
    await page.keyboard.press('Enter');
    await delay(1000);
    await page.keyboard.press('Escape');
    await page.locator(FIELD).click();
    await page.keyboard.type('And what about the other export?', { delay: 50 });
    // Keeps the trace open until the last message is completed, however long the person has been
    // done.
    await application.waitFor(async () => (await long.messages()).at(-1)?.status === 'completed');
  });
  const figure = scriptOfPage(events);
  // Used for the streamed answer and for the reloaded one, so both are read in the same state: the
  // last part is there and no element with the class for later is left.
  const draw = async (): Promise<string> => {
    await page.getByText('Part 239').waitFor();
    await page.locator('.tevu-message-later').first().waitFor({ state: 'detached', timeout: 60_000 });
    // Formulas and letters load once.
    await delay(1000);
    return drawnAnswer(page);
  };
  const newest = page.locator(PILL);
  // The button is there only in some positions of the reader, so it is clicked only if it can be
  // seen.
  if (await newest.isVisible()) await newest.click();
  const streamed = await draw();
  // After the reload, the answer is drawn from what was stored and not piece by piece. Both ways
  // have to end in the same markup.
  await page.reload();
  const fresh = await draw();
  // An empty text means that the answer was not found. Two empty ones would be equal, so that case
  // is tested by itself.
  if (streamed === '' || fresh !== streamed) {
    const place = [...streamed].findIndex((letter, index) => letter !== fresh[index]);
    // Cuts the surroundings of the first difference out of both: for place 200, the letters from
    // 120 to 279. If the streamed text is just the beginning of the fresh one, place is -1 and the
    // cut starts at 0.
    const around = [streamed, fresh].map((text) => text.slice(Math.max(0, place - 80), place + 80));
    throw new Error(`The streamed answer differs from a fresh one:\n${around.join('\n')}`);
  }
  return figure;
};

export const scenarios: readonly Scenario[] = [
  {
    name: 'a chat of 10,000 messages opens at its first unread one',
    limit: 500,
    unit: 'ms',
    run: () => inChats({}, openAtUnread),
  },
  {
    name: 'a chat of 10,000 messages scrolls back and forth, longest script of a frame',
    limit: 50,
    unit: 'ms',
    run: () => inChats({}, scrollBack),
  },
  {
    name: 'an answer of 100,000 characters streams into it while the person scrolls, searches and writes, longest script',
    limit: 50,
    unit: 'ms',
    // Here the agent has a scripted turn; the two scenarios above pass an empty script, as they
    // only move through stored messages.
    run: () => inChats({ turns: [{ when: 'everything', steps: [{ say: LONG_ANSWER, everyMs: 1 }] }] }, streamWhileBusy),
  },
];
