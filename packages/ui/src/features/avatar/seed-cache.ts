const CACHED_SEEDS = 2000;

/** Keeps what was worked out for a seed. Seeds come from outside, so it forgets all of them when they grow too many. */
export const createSeedCache = <Value>(make: (seed: string) => Value): ((seed: string) => Value) => {
  const known = new Map<string, Value>();
  return (seed) => {
    let value = known.get(seed);
    if (value === undefined) {
      value = make(seed);
      if (known.size > CACHED_SEEDS) known.clear();
      known.set(seed, value);
    }
    return value;
  };
};
