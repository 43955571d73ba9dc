import { type Accessor, createComputed, createSignal } from 'solid-js';

/**
 * A derived value whose readers hear of real changes only. A memo has every reader ask whether it changed each time that its
 * own sources do: with the thousands of readers in a long answer, that takes longer than drawing.
 */
export const createSteady = <Value>(derive: () => Value, equals: (a: Value, b: Value) => boolean): Accessor<Value> => {
  const [value, setValue] = createSignal(derive(), { equals });
  createComputed(() => setValue(derive));
  return value;
};
