import { chromium } from 'playwright';
import { longestScript, openGallery, trace } from './gallery-traces.ts';
import type { Scenario } from './scenario.ts';

const scrollList = async (): Promise<number> => {
  const browser = await chromium.launch({ executablePath: process.env.TEVU_BROWSER });
  try {
    const page = await browser.newPage({ viewport: { width: 900, height: 760 } });
    await openGallery(page, 'long-lists');
    const client = await page.context().newCDPSession(page);
    const longest: number[] = [];
    for (let pass = 0; pass < 3; pass++) {
      const events = await trace(client, async () => {
        // First row by row, then so fast that every frame shows other rows.
        for (const [yDistance, speed] of [
          [-30_000, 15_000],
          [-400_000, 600_000],
          [430_000, 600_000],
        ] as const) {
          await client.send('Input.synthesizeScrollGesture', { x: 200, y: 400, yDistance, speed, gestureSourceType: 'mouse' });
        }
      });
      const scroll = events.find(({ name, args }) => name === 'EventDispatch' && args?.data?.type === 'scroll');
      if (!scroll) throw new Error('The list did not scroll');
      longest.push(longestScript(events, scroll));
    }
    // The middle one: a pass may meet a pause that another program on the computer caused.
    return longest.sort((a, b) => a - b)[1] ?? 0;
  } finally {
    await browser.close();
  }
};

export const scenarios: Scenario[] = [
  { name: 'a list of 10,000 rows scrolls, longest script of a frame', limit: 16, unit: 'ms', run: scrollList },
];
