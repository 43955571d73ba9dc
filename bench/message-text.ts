import { chromium } from 'playwright';
import { longestScript, openGallery, trace } from './gallery-traces.ts';
import type { Scenario } from './scenario.ts';

/** Writes an answer of 100,000 characters while a person scrolls. */
const writeLongAnswer = async (): Promise<number> => {
  const browser = await chromium.launch({ executablePath: process.env.TEVU_BROWSER });
  try {
    const page = await browser.newPage({ viewport: { width: 900, height: 760 } });
    await openGallery(page, 'long-answers');
    const client = await page.context().newCDPSession(page);
    const events = await trace(client, async () => {
      await page.getByRole('button', { name: 'Write it' }).click();
      const scroll = { x: 300, y: 400, speed: 4000, gestureSourceType: 'mouse' } as const;
      for (let turn = 0; turn < 5; turn += 1) {
        await client.send('Input.synthesizeScrollGesture', { ...scroll, yDistance: -4000 });
        await client.send('Input.synthesizeScrollGesture', { ...scroll, yDistance: 3000 });
      }
      await page.locator('[data-answer="done"] .tevu-message-text:not([data-streaming])').waitFor({ timeout: 60_000 });
    });
    await page.getByRole('button', { name: 'Open it' }).click();
    // Whatever loads or colours later must have come to both.
    await page.waitForTimeout(3000);
    const [streamed, fresh] = await page
      .locator('[data-answer] .tevu-message-text')
      .evaluateAll((texts) => texts.map((text) => text.innerHTML));
    if (streamed === undefined || streamed !== fresh) throw new Error('The streamed answer differs from one drawn at once.');
    const click = events.find(({ name, args }) => name === 'EventDispatch' && args?.data?.type === 'click');
    if (!click) throw new Error('Nothing was written.');
    return longestScript(events, click);
  } finally {
    await browser.close();
  }
};

export const scenarios: Scenario[] = [
  { name: 'an answer of 100,000 characters streams, longest script of a frame', limit: 50, unit: 'ms', run: writeLongAnswer },
];
