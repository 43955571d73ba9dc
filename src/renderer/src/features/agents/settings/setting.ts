import { type Accessor, createSignal } from 'solid-js';

/** A setting that is saved as soon as it changes. */
export interface Setting<Value> {
  /** The newest choice. Once nothing is on its way any more, what the host has. */
  readonly value: Accessor<Value>;
  readonly change: (value: Value) => void;
}

interface SettingOptions<Value> {
  /** What the host has confirmed last, by its newest answer or news. */
  readonly stored: Accessor<Value>;
  readonly save: (value: Value) => Promise<unknown>;
  readonly onFailure: (failure: unknown) => void;
}

/**
 * Shows a choice at once. One write runs at a time, and of the choices made meanwhile only the last one follows: so screen and host
 * agree at the end, however slow and whatever fails.
 */
export const createSetting = <Value>({ stored, save, onFailure }: SettingOptions<Value>): Setting<Value> => {
  const [chosen, setChosen] = createSignal<{ readonly value: Value } | null>(null);
  let isSaving = false;
  const drain = async (): Promise<void> => {
    if (isSaving) return;
    isSaving = true;
    for (let next = chosen(); next !== null; ) {
      const choice = next;
      await save(choice.value).catch(onFailure);
      const latest = chosen();
      next = latest === choice ? null : latest;
    }
    isSaving = false;
    setChosen(null);
  };
  return {
    value: () => {
      const choice = chosen();
      return choice === null ? stored() : choice.value;
    },
    change: (value) => {
      setChosen({ value });
      void drain();
    },
  };
};

/** A text that a person writes, saved when they pause or leave. */
export interface TextSetting {
  readonly text: Accessor<string>;
  /** It differs from what the host has. */
  readonly isDirty: Accessor<boolean>;
  readonly type: (text: string) => void;
  readonly save: () => void;
}

interface TextSettingOptions extends SettingOptions<string> {
  /** What to store of the words as they stand; null while they cannot be stored. */
  readonly prepare: (text: string) => string | null;
}

/** What was typed stays until the host has it: a failed save, a late answer and news of other changes leave it alone. */
export const createTextSetting = ({ stored, save, prepare, onFailure }: TextSettingOptions): TextSetting => {
  const [typed, setTyped] = createSignal<string | null>(null);
  let wanted: string | null = null;
  let isSaving = false;
  const drain = async (): Promise<void> => {
    if (isSaving) return;
    isSaving = true;
    while (wanted !== null) {
      const words: string = wanted;
      wanted = null;
      const value = prepare(words);
      if (value === null) continue;
      let isSaved = value === stored();
      if (!isSaved) {
        try {
          await save(value);
          isSaved = true;
        } catch (failure) {
          onFailure(failure);
        }
      }
      if (isSaved && typed() === words) setTyped(null);
    }
    isSaving = false;
  };
  return {
    text: () => typed() ?? stored(),
    isDirty: () => typed() !== null,
    type: (text) => void setTyped(text),
    save: () => {
      wanted = typed();
      void drain();
    },
  };
};
