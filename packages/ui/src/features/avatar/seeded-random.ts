/**
 * The random numbers of the faces. Faces are not stored, only their seeds: a change in this file gives every agent of every
 * installation another face.
 */

/** The 32-bit FNV-1a hash of the text's UTF-8 bytes. */
export const fnv1a = (text: string): number => {
  let hash = 0x811c9dc5;
  for (const byte of new TextEncoder().encode(text)) hash = Math.imul(hash ^ byte, 0x01000193);
  return hash >>> 0;
};

/** Numbers from 0 up to, but never, 1: the generator mulberry32. */
export const seededRandom = (seed: string): (() => number) => {
  let state = fnv1a(seed);
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
};
