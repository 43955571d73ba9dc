import { Effect } from 'effect';
import { afterEach, expect, test, vi } from 'vitest';
import { OfflineWatch } from './offline-watch.ts';
import type { RunningTurn } from './running-turns.ts';

afterEach(() => void vi.useRealTimers());

test('only a silent turn ends while the computer is offline, and its models count as lost until it is online again', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  let network: 'online' | 'offline' = 'offline';
  const told: unknown[] = [];
  const watch = new OfflineWatch({
    probe: () => Effect.succeed(network),
    outages: {
      modelRecoveryPaused: () => false,
      modelUnreachable: () => told.push('lost'),
      modelReachable: () => told.push('back'),
    },
    stop: (turn, message) => told.push([turn.turnId, message]),
  });
  const turn = (turnId: string, firstOutputAt: number | null) =>
    ({ turnId, firstOutputAt, isEnding: false, client: { provider: 'codex' } }) as RunningTurn;
  watch.watch(turn('silent', null));
  watch.watch(turn('talking', 1));
  const stopped = ['silent', 'The connection to Codex was lost, so the turn was ended.'];
  await vi.advanceTimersByTimeAsync(60_000);
  expect(told).toEqual(['lost', stopped]);
  network = 'online';
  await vi.advanceTimersByTimeAsync(60_000);
  expect(told).toEqual(['lost', stopped, 'back']);
  watch.dispose();
});
