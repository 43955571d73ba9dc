import { type ContextCompaction, noCompaction } from '../../backend/neighbours/context-compaction.ts';
import type { Builders } from '../application.ts';

declare module '../application.ts' {
  interface Services {
    readonly compaction: ContextCompaction;
  }
}

export const builders = {
  // TODO(compaction): compact full contexts. Until then programs keep them within bounds themselves; how full they are can be seen.
  compaction: ({ services }) => ({
    ...noCompaction,
    updateBudget: (session, usage) => services.contextStates.observe(session, usage),
    forgetThread: (session) => services.contextStates.forget(session),
  }),
} satisfies Builders;
