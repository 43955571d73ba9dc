import { type ComponentProps, splitProps } from 'solid-js';
import './checkbox.css';
import { cx } from './cx.ts';
import { CheckIcon } from './icon.tsx';

/** A native checkbox under a drawn one. Everything but the class goes to the input. */
export const Checkbox = (props: Omit<ComponentProps<'input'>, 'type'>) => {
  const [own, rest] = splitProps(props, ['class']);
  return (
    <span class={cx('tevu-checkbox', own.class)}>
      <input data-sound-toggle="" {...rest} class="tevu-checkbox-input" type="checkbox" />
      <span class="tevu-checkbox-visual" aria-hidden="true">
        <CheckIcon />
      </span>
    </span>
  );
};
