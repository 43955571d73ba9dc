import { type Accessor, createSignal } from 'solid-js';

interface OptimisticChoice<Value> {
  readonly value: Accessor<Value>;
  /** Takes the saved value, as the main process tells it. */
  readonly confirm: (value: Value) => void;
  /** Shows a choice at once and saves it. A refusal turns back to the value that was saved last. */
  readonly change: (value: Value) => Promise<void>;
}

/** A setting that shows a choice before it is saved; only the latest choice decides what stays on screen. */
export const optimisticChoice = <Value>(initial: Value, save: (value: Value) => Promise<Value>): OptimisticChoice<Value> => {
  const [value, setValue] = createSignal<Value>(initial);
  const show = (next: Value): Value => setValue(() => next);
  let confirmed = initial;
  let latest = 0;
  let pending = 0;
  return {
    value,
    confirm: (saved) => {
      confirmed = saved;
      if (pending === 0) show(saved);
    },
    change: async (next) => {
      latest += 1;
      pending += 1;
      const request = latest;
      show(next);
      try {
        confirmed = await save(next);
      } catch {
        // The saved value comes back on screen: the person sees that the choice did not hold.
      }
      if (request === latest) show(confirmed);
      pending -= 1;
    },
  };
};
