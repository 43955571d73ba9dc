import { randomInt } from 'node:crypto';
import { onTestFailed } from 'vitest';

/** Numbers from 0 to 1 for one test, which prints their seed when it fails. Set `TEVU_SEED` to it, and they come again. */
export const seededRandom = (): (() => number) => {
  const seed = Number(process.env.TEVU_SEED ?? randomInt(2 ** 31));
  onTestFailed(() => console.error(`Its random numbers came from TEVU_SEED=${seed}`));
  let state = seed;
  // Mulberry32
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
};
