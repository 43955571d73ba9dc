import { type Accessor, createEffect, createSignal, on, onCleanup } from 'solid-js';
import { prefersReducedMotion } from './motion.ts';

export interface ExitPresence<Value> {
  /** The source's value, and its last one while the view leaves. */
  readonly value: Accessor<Value | undefined>;
  readonly leaving: Accessor<boolean>;
}

/** Keeps a view for its exit motion after what it shows has gone. A value that comes back meanwhile stays. */
export const createExitPresence = <Value>(
  source: Accessor<Value | null | undefined>,
  exitMilliseconds: number,
): ExitPresence<Value> => {
  const [value, setValue] = createSignal<Value | undefined>(source() ?? undefined);
  const [leaving, setLeaving] = createSignal(false);
  const drop = () => {
    setValue(undefined);
    setLeaving(false);
  };
  createEffect(
    on(source, (next) => {
      if (next !== null && next !== undefined) {
        setLeaving(false);
        setValue(() => next);
      } else if (value() !== undefined) {
        if (prefersReducedMotion()) return drop();
        setLeaving(true);
        const timer = setTimeout(drop, exitMilliseconds);
        onCleanup(() => clearTimeout(timer));
      }
    }),
  );
  return { value, leaving };
};
