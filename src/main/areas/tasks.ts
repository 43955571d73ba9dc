import { type AgentTaskTurns, noTasks } from '../../backend/neighbours/agent-tasks.ts';
import type { Builders } from '../application.ts';

declare module '../application.ts' {
  interface Services {
    readonly tasks: AgentTaskTurns;
  }
}

export const builders = {
  // TODO(tasks): side threads, in which an agent works beside its chat.
  tasks: () => noTasks,
} satisfies Builders;
