import { vi } from 'vitest';

/** Far above what anything takes, even on a busy computer: it only ends a test that would hang. */
const PATIENCE_MS = 60_000;

/** Tries until the expectations inside hold. */
export const eventually = <Value>(expectations: () => Value | Promise<Value>): Promise<Value> =>
  vi.waitFor(expectations, { timeout: PATIENCE_MS, interval: 10 });
