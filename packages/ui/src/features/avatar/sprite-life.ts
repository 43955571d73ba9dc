import { createSeedCache } from './seed-cache.ts';
import { seededRandom } from './seeded-random.ts';
import { BODY, pixelSpriteFigure } from './sprite-figure.ts';
import type { SpriteCell } from './sprite-shapes.ts';

/** The habits of a face. They follow from its seed, in the same fixed order of random numbers as its figure. */
export interface SpriteLife {
  readonly blinkSeconds: number;
  readonly breatheSeconds: number;
  /** Where in its breath the face begins: not above 0. */
  readonly delaySeconds: number;
  readonly glanceSeconds: number;
  /** The side to which it looks more often: left or right. */
  readonly glanceSide: -1 | 1;
  /** One of its topmost cells left of the middle; its mirror belongs to it. */
  readonly tip: SpriteCell | null;
}

export const pixelSpriteLife: (seed: string) => SpriteLife = createSeedCache((seed) => {
  const random = seededRandom(`${seed}:life`);
  const between = (low: number, high: number): number => Math.round(10 * (low + random() * (high - low))) / 10;
  const blinkSeconds = between(3, 7);
  const breatheSeconds = between(3.6, 4.8);
  const delaySeconds = -between(0, breatheSeconds);
  const glanceSeconds = between(8, 14);
  const glanceSide = random() < 0.5 ? -1 : 1;
  const { cells } = pixelSpriteFigure(seed);
  const row = cells.findIndex((line) => line.includes(BODY));
  const columns = [0, 1, 2].filter((column) => cells[row]?.[column] === BODY);
  const column = columns[Math.floor(random() * columns.length)];
  return {
    blinkSeconds,
    breatheSeconds,
    delaySeconds,
    glanceSeconds,
    glanceSide,
    tip: column === undefined ? null : { row, column },
  };
});
