import { noRoutines, type RoutineScheduler } from '../../backend/neighbours/routines.ts';
import type { Builders } from '../application.ts';

declare module '../application.ts' {
  interface Services {
    readonly routines: RoutineScheduler;
  }
}

export const builders = {
  // TODO(routines): the scheduler of routines.
  routines: () => noRoutines,
} satisfies Builders;
