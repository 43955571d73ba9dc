import { Effect } from 'effect';
import { noTasks } from '../../../neighbours/agent-tasks.ts';
import { noChannels } from '../../../neighbours/channels.ts';
import { noCompaction } from '../../../neighbours/context-compaction.ts';
import { noImages } from '../../../neighbours/image-generation.ts';
import { noRoutines } from '../../../neighbours/routines.ts';
import { noTaskQueues } from '../../../neighbours/task-queues.ts';
import { noUsageLimits } from '../../../neighbours/usage-limits.ts';
import type { TurnNeighbours, TurnsOptions } from '../turns.ts';

/** Nothing around the turns holds or follows them. */
export const noNeighbours: TurnNeighbours & Pick<TurnsOptions, 'networkProbe' | 'drainHooks'> = {
  channels: noChannels,
  compaction: noCompaction,
  images: noImages,
  memoryHold: { turnLimit: () => null },
  routines: noRoutines,
  tasks: noTasks,
  taskQueues: noTaskQueues,
  usageLimits: noUsageLimits,
  // The network counts as online, so no turn has to wait for it.
  networkProbe: () => Effect.succeed('online'),
  drainHooks: {
    // With false here, neither an archived space nor a usage limit keeps a message back.
    isSpaceArchived: () => false,
    followUsageLimit: () => false,
    startRequestedNewChat: () => {},
    dropRequestedNewChat: () => {},
  },
};
