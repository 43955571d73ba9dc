import type { ComponentProps } from 'solid-js';
import { cx } from './cx.ts';
import './surface.css';

export const Card = (props: ComponentProps<'div'>) => <div {...props} class={cx('tevu-card', props.class)} />;

/** Holds the place of words that are on their way. */
export const Skeleton = (props: ComponentProps<'div'>) => (
  <div aria-hidden="true" {...props} class={cx('tevu-skeleton', props.class)} />
);

/** A key of the keyboard. */
export const Kbd = (props: ComponentProps<'kbd'>) => <kbd {...props} class={cx('tevu-kbd', props.class)} />;
