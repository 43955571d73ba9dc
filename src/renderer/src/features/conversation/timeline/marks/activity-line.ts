import { motionDuration } from '@tevu/ui/motion.ts';
import { type Accessor, createEffect, createSignal, on, onCleanup, untrack } from 'solid-js';

/** An answer that comes at once needs no line before it. */
const SHOW_DELAY = 400;

export interface ActivityLineInput {
  /** The turn that works and says nothing meanwhile. */
  readonly turnId: Accessor<string | undefined>;
  /** Words have taken the place of the line. */
  readonly isAnswering: Accessor<boolean>;
}

/** The turn whose line shows. It neither flashes up for a moment, nor goes between two steps. */
export const createActivityLine = ({ turnId, isAnswering }: ActivityLineInput): Accessor<string | null> => {
  const [shown, setShown] = createSignal<string | null>(null);
  createEffect(
    on([turnId, isAnswering], ([working, answering]) => {
      const before = untrack(shown);
      if (working !== undefined && before !== null) setShown(working);
      else if (working === undefined && answering) setShown(null);
      else if (working !== undefined || before !== null) {
        const delay = working === undefined ? motionDuration('--tevu-agent-activity-exit-delay', 500) : SHOW_DELAY;
        const timer = setTimeout(() => setShown(working ?? null), delay);
        onCleanup(() => clearTimeout(timer));
      }
    }),
  );
  return shown;
};
