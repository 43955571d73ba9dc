import { noTaskQueues, type TaskQueues } from '../../backend/neighbours/task-queues.ts';
import type { Builders } from '../application.ts';

declare module '../application.ts' {
  interface Services {
    readonly taskQueues: TaskQueues;
  }
}

export const builders = {
  // TODO(task-queues): queues that hand work to agents.
  taskQueues: () => noTaskQueues,
} satisfies Builders;
