import { afterEach, expect, test, vi } from 'vitest';
import { MemoryHold } from './memory-hold.ts';

const GIGABYTE = 1024 ** 3;
afterEach(() => void vi.useRealTimers());

test('new turns wait while memory is scarce, running ones go on, and one may always run', async () => {
  vi.useFakeTimers();
  let free: number | null = 12 * GIGABYTE;
  let runningTurns = 0;
  const onSample = vi.fn();
  const hold = new MemoryHold({
    totalBytes: 16 * GIGABYTE,
    freeBytes: async () => free ?? expect.fail('unreadable'),
    runningTurns: () => runningTurns,
    onSample,
  });
  await hold.start();
  expect(hold.turnLimit()).toBeNull();

  const limitWith = async (freeNow: number | null, running: number) => {
    [free, runningTurns] = [freeNow, running];
    onSample.mockClear();
    await vi.advanceTimersByTimeAsync(5000);
    expect(onSample).toHaveBeenCalledOnce();
    return hold.turnLimit();
  };
  expect(await limitWith(3 * GIGABYTE, 2)).toBe(6);
  expect(await limitWith(0.5 * GIGABYTE, 3)).toBe(3);
  expect(await limitWith(0.5 * GIGABYTE, 0)).toBe(1);
  expect(await limitWith(null, 0)).toBeNull();
  expect(await limitWith(0.5 * GIGABYTE, 0)).toBe(1);
  expect(await limitWith(12 * GIGABYTE, 0)).toBeNull();
  await hold.dispose();
});
