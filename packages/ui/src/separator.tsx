import { type ComponentProps, splitProps } from 'solid-js';
import { cx } from './cx.ts';
import './surface.css';

export interface SeparatorProps extends ComponentProps<'hr'> {
  orientation?: 'horizontal' | 'vertical' | undefined;
}

export const Separator = (props: SeparatorProps) => {
  const [own, rest] = splitProps(props, ['orientation', 'class']);
  const orientation = own.orientation ?? 'horizontal';
  return <hr class={cx('tevu-separator', own.class)} data-orientation={orientation} aria-orientation={orientation} {...rest} />;
};
