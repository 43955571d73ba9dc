import { type ComponentProps, splitProps } from 'solid-js';
import { cx } from './cx.ts';
import { fieldControlKeys, useFieldControl } from './field.tsx';
import { createTextInput, type TextInputProps, textInputKeys } from './text-input.ts';
import './textarea.css';

export interface TextareaProps
  extends Omit<ComponentProps<'textarea'>, keyof TextInputProps<HTMLTextAreaElement>>,
    TextInputProps<HTMLTextAreaElement> {}

export const Textarea = (props: TextareaProps) => {
  const [control, text, own, rest] = splitProps(props, fieldControlKeys, textInputKeys, ['class']);
  const field = useFieldControl(control);
  const input = createTextInput(text);
  return <textarea data-sound-typing="" {...rest} {...field} {...input} class={cx('tevu-control', 'tevu-textarea', own.class)} />;
};
