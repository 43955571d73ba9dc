import { createHash } from 'node:crypto';
import { AVATAR_HUES } from '@tevu/contracts/agents';
import { expect, test } from 'vitest';
import { sigilCandidateSeeds } from './avatar-choices.ts';
import { seedHue, spriteColors } from './sprite-colors.ts';
import { centreOffset, EYE, pixelSpriteFigure, pixelSpriteKey, smallSprite } from './sprite-figure.ts';
import { pixelSpriteLife } from './sprite-life.ts';

const drawn = (seed: string): string[] => pixelSpriteFigure(seed).cells.map((row) => row.map((cell) => '.#o'[cell]).join(''));
const seeds = Array.from({ length: 10_000 }, (_, index) => `agent-${index}`);

/** Only the seeds are stored. If this fails, agents have got other faces: mend the code, never the test. */
test('a seed keeps its face for ever', () => {
  expect(drawn('agent')).toEqual(['##.#.##', '.#####.', '.#o#o#.', '.#####.', '.#...#.', '##...##', '.#####.']);
  expect(drawn('agent-1f0c2f4e-6d1b-4f0e-9a52-3f8a7b1c2d3e')).toEqual([
    '..#.#..',
    '#.#.#.#',
    '#######',
    '#o###o#',
    '#######',
    '.......',
    '.......',
  ]);
  expect(spriteColors('agent', null)).toEqual({
    dark: { body: '#c29bf7', circle: '#292135' },
    light: { body: '#986ecd', circle: '#f3ebfd' },
  });
  const hash = createHash('sha256');
  for (const seed of seeds) hash.update(JSON.stringify([pixelSpriteKey(seed), seedHue(seed), pixelSpriteLife(seed)]));
  expect(hash.digest('hex')).toBe('4f55a04c8a39410754075c937b697c837f4e12c8d34a8f19ea7eaa2bf8f74d18');
});

test('every figure is a mirrored head with two eyes', () => {
  for (const seed of seeds) {
    const { cells, eyeRow, small, smallOffset } = pixelSpriteFigure(seed);
    expect(cells.every((row) => row.join() === row.toReversed().join())).toBe(true);
    expect(cells.flatMap((row, index) => row.filter((cell) => cell === EYE).map(() => index))).toEqual([eyeRow, eyeRow]);
    expect(small.flat().filter((cell) => cell === EYE)).toHaveLength(2);
    expect(smallOffset.x).toBe(0);
  }
});

test('a small face takes the fullest rows, and an empty one stays where it is', () => {
  const cells = [0, 0, 1, 2, 1, 1, 1].map((cell) => Array<0 | 1 | 2>(7).fill(cell as 0 | 1 | 2));
  expect(smallSprite(cells, 3).map((row) => row[0])).toEqual([1, 2, 1, 1, 1]);
  expect(centreOffset(cells)).toEqual({ x: 0, y: -1 });
  expect(
    centreOffset([
      [0, 0],
      [0, 0],
    ]),
  ).toEqual({ x: 0, y: 0 });
});

test('a choice of faces begins with the current one and repeats none', () => {
  const first = sigilCandidateSeeds('agent-7', 'old-face', 0);
  expect(first[0]).toBe('old-face');
  expect(new Set(first.map(pixelSpriteKey)).size).toBe(12);
  expect(sigilCandidateSeeds('agent-7', 'old-face', 1)[1]).not.toBe(first[1]);
});

const luminance = (color: string): number =>
  [0.2126, 0.7152, 0.0722].reduce((sum, share, index) => {
    const channel = Number.parseInt(color.slice(1 + 2 * index, 3 + 2 * index), 16) / 255;
    return sum + share * (channel <= 0.03928 ? channel / 12.92 : ((channel + 0.055) / 1.055) ** 2.4);
  }, 0);

test('every colour stands out on its disc', () => {
  for (const colors of AVATAR_HUES.flatMap((hue) => Object.values(spriteColors('', hue)))) {
    const [dark = 0, bright = 0] = [luminance(colors.body), luminance(colors.circle)].toSorted((one, other) => one - other);
    expect((bright + 0.05) / (dark + 0.05)).toBeGreaterThan(3.2);
  }
});
