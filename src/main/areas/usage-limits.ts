import { noUsageLimits, type UsageLimitGate } from '../../backend/neighbours/usage-limits.ts';
import type { Builders } from '../application.ts';

declare module '../application.ts' {
  interface Services {
    readonly usageLimits: UsageLimitGate;
  }
}

export const builders = {
  // TODO(usage-limits): hold back the models whose limit is spent, and move agents to their backup model.
  usageLimits: () => noUsageLimits,
} satisfies Builders;
