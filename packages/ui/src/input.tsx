import { type ComponentProps, onMount, splitProps } from 'solid-js';
import { cx } from './cx.ts';
import { fieldControlKeys, useFieldControl } from './field.tsx';
import './input.css';
import { createTextInput, type TextInputProps, textInputKeys } from './text-input.ts';

export interface InputProps
  extends Omit<ComponentProps<'input'>, keyof TextInputProps<HTMLInputElement>>,
    TextInputProps<HTMLInputElement> {
  /** Marks the whole text as the field appears, so that typing replaces it. */
  selectOnMount?: boolean | undefined;
}

/** A field for one line of text, or for files: `type="file"`. */
export const Input = (props: InputProps) => {
  const [control, text, own, rest] = splitProps(props, fieldControlKeys, textInputKeys, ['class', 'selectOnMount']);
  const field = useFieldControl(control);
  const input = createTextInput(text);
  let element!: HTMLInputElement;
  onMount(() => {
    if (own.selectOnMount) element.select();
  });
  return (
    <input
      {...rest}
      {...field}
      {...input}
      ref={(drawn) => {
        element = drawn;
        input.ref(drawn);
      }}
      class={cx('tevu-control', 'tevu-input', own.class)}
    />
  );
};
