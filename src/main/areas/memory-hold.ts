import { totalmem } from 'node:os';
import { Effect } from 'effect';
import { freeMemory } from '../../backend/agent/memory-hold/free-memory.ts';
import { MemoryHold } from '../../backend/agent/memory-hold/memory-hold.ts';
import type { Application, Builders } from '../application.ts';

declare module '../application.ts' {
  interface Services {
    readonly memoryHold: MemoryHold;
  }
}

export const builders = {
  memoryHold: ({ services }) =>
    new MemoryHold({
      totalBytes: totalmem(),
      freeBytes: freeMemory,
      runningTurns: () => services.turns.lifecycle.turns.all().length,
      onSample: () => services.turns.drain.retrySlotWaiters(),
    }),
} satisfies Builders;

export const register = ({ services, teardown }: Application): void => {
  services.agentSteps.open.push(Effect.promise(() => services.memoryHold.start()));
  teardown.push('agents', 'the watch over free memory', () => services.memoryHold.dispose());
};
