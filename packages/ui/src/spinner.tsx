import { type ComponentProps, splitProps } from 'solid-js';
import { cx } from './cx.ts';
import './spinner.css';

export interface SpinnerProps extends ComponentProps<'span'> {
  /** 12, 16 or 20 px. */
  size?: 'sm' | 'md' | 'lg' | undefined;
  /** Without a label it is decoration, and the control around it says that it is busy. */
  label?: string | undefined;
}

export const Spinner = (props: SpinnerProps) => {
  const [own, rest] = splitProps(props, ['size', 'label', 'class']);
  return (
    <span
      class={cx('tevu-spinner', own.class)}
      data-size={own.size ?? 'md'}
      role="status"
      aria-label={own.label}
      aria-hidden={own.label ? undefined : 'true'}
      {...rest}
    />
  );
};
