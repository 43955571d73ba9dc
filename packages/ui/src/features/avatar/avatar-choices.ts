import { pixelSpriteKey } from './sprite-figure.ts';

const PICKER_CHOICES = 12;
const CANDIDATES = 500;

/** Seeds of faces to choose from: the current one, then others that all look different. Each batch has others. */
export const sigilCandidateSeeds = (agentId: string, currentSeed: string, batch: number): string[] => {
  const seeds = [currentSeed];
  const figures = new Set([pixelSpriteKey(currentSeed)]);
  for (let index = 1; index < CANDIDATES && seeds.length < PICKER_CHOICES; index += 1) {
    const seed = `${agentId}:avatar:${batch}:${index}`;
    const figure = pixelSpriteKey(seed);
    if (figures.has(figure)) continue;
    figures.add(figure);
    seeds.push(seed);
  }
  return seeds;
};
