/*
 * Measures how long script holds up a frame while a very long answer is streamed, and while it is
 * opened in one go. Each scenario starts its own browser on the gallery page, records a trace
 * around the clicks and gives the events to longestAfterClick. The streaming scenario also checks
 * that the streamed answer ends up with the same HTML as one opened whole.
 */
import { type CDPSession, chromium, type Page } from 'playwright';
import { longestScript, openGallery, type TraceEvent, trace } from './gallery-traces.ts';
import type { Scenario } from './scenario.ts';

const inGallery = async <Result>(work: (page: Page, client: CDPSession) => Promise<Result>): Promise<Result> => {
  const browser = await chromium.launch({ executablePath: process.env.TEVU_BROWSER });
  try {
    const page = await browser.newPage({ viewport: { width: 900, height: 760 } });
    await openGallery(page, 'long-answers');
    return await work(page, await page.context().newCDPSession(page));
  } finally {
    await browser.close();
  }
};

/**
 * The click serves to find the process and thread of the page. longestScript then looks at all
 * events of that thread in the trace, not just those after the click.
 */
const longestAfterClick = (events: readonly TraceEvent[]): number => {
  const click = events.find(({ name, args }) => name === 'EventDispatch' && args?.data?.type === 'click');
  if (!click) throw new Error('Nothing was drawn.');
  return longestScript(events, click);
};

const done = '[data-answer=done] .tevu-message-text:not([data-streaming])';

const texts = "Array.from(document.querySelectorAll('[data-answer] .tevu-message-text'))";

/** Writes an answer of 100,000 characters while a person scrolls. */
const writeLongAnswer = (): Promise<number> =>
  inGallery(async (page, client) => {
    const events = await trace(client, async () => {
      await page.getByRole('button', { name: 'Write it' }).click();
      const scroll = { x: 300, y: 400, speed: 4000, gestureSourceType: 'mouse' } as const;
      // Each round scrolls 4000 pixels one way and 3000 back, so the view moves on by 1000 while
      // text arrives.
      for (let turn = 0; turn < 5; turn += 1) {
        await client.send('Input.synthesizeScrollGesture', { ...scroll, yDistance: -4000 });
        await client.send('Input.synthesizeScrollGesture', { ...scroll, yDistance: 3000 });
      }
      // Seldom, because the question itself takes the page's time.
      await page.waitForFunction(`document.querySelector('${done}')`, null, { polling: 500, timeout: 60_000 });
    });
    // Comes after the trace has ended, so drawing the second answer does not count towards the
    // streaming figure.
    await page.getByRole('button', { name: 'Open it' }).click();
    // Much is drawn, set and coloured later, but in the end both are the same.
    await page
      .waitForFunction(`new Set(${texts}.map((text) => text.innerHTML)).size === 1`, null, { polling: 1000, timeout: 30_000 })
      .catch(() => {
        // A difference shows up as a timeout: if the HTML is not the same within 30 seconds, the
        // wait fails and this message replaces its error.
        throw new Error('The streamed answer differs from one drawn at once.');
      });
    return longestAfterClick(events);
  });

const openLongAnswer = (): Promise<number> =>
  inGallery(async (page, client) => {
    const events = await trace(client, async () => {
      await page.getByRole('button', { name: 'Open it' }).click();
      // Keeps the trace open for three seconds, so that drawing put off until after the click is
      // measured too.
      await page.waitForTimeout(3000);
    });
    return longestAfterClick(events);
  });

export const scenarios: Scenario[] = [
  { name: 'an answer of 100,000 characters streams, longest script of a frame', limit: 50, unit: 'ms', run: writeLongAnswer },
  { name: 'an answer of 100,000 characters opens, longest script of a frame', limit: 100, unit: 'ms', run: openLongAnswer },
];
