import type { JSX } from 'solid-js';
import type { FieldControlProps } from './field.tsx';

type TextElement = HTMLInputElement | HTMLTextAreaElement;

export interface TextInputProps<Element extends TextElement> extends FieldControlProps {
  /** The text, when the caller holds it. Whether it does is decided once, by passing the property at all. */
  value?: string | undefined;
  /** The first text, when the element keeps what the person types. */
  defaultValue?: string | undefined;
  /** Gets the new text. `onInput` is not called then. */
  onValueChange?: ((value: string) => void) | undefined;
  onInput?: JSX.InputEventHandlerUnion<Element, InputEvent> | undefined;
  ref?: ((element: Element) => void) | undefined;
}

export const textInputKeys = ['value', 'defaultValue', 'onValueChange', 'onInput', 'ref'] as const;

export const createTextInput = <Element extends TextElement>(props: TextInputProps<Element>) => {
  const isControlled = 'value' in props;
  return {
    get value() {
      return isControlled ? (props.value ?? '') : undefined;
    },
    get onInput() {
      const { onValueChange } = props;
      return onValueChange
        ? (event: InputEvent & { currentTarget: Element }) => onValueChange(event.currentTarget.value)
        : props.onInput;
    },
    ref(element: Element) {
      if (!isControlled && props.defaultValue !== undefined) element.value = props.defaultValue;
      props.ref?.(element);
    },
  };
};
