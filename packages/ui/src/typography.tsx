import { type ComponentProps, splitProps, type ValidComponent } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { cx } from './cx.ts';
import './typography.css';

export type TextTone = 'primary' | 'secondary' | 'muted' | 'danger' | 'success' | 'warning';

interface WordsProps extends Omit<ComponentProps<'span'>, 'ref'>, Pick<ComponentProps<'label'>, 'for'> {
  /** The element that is drawn. */
  as?: ValidComponent | undefined;
  tone?: TextTone | undefined;
  /** Keeps to one line and ends in an ellipsis. */
  truncate?: boolean | undefined;
  ref?: ((element: HTMLElement) => void) | undefined;
}

export interface TextProps extends WordsProps {
  /** 12 and 12 medium, 13 medium, 13, 14 px. */
  variant?: 'caption' | 'label-sm' | 'label' | 'body-sm' | 'body' | undefined;
}

export const Text = (props: TextProps) => {
  const [own, rest] = splitProps(props, ['as', 'variant', 'tone', 'truncate', 'class']);
  return (
    <Dynamic
      component={own.as ?? 'span'}
      class={cx('tevu-text', own.truncate && 'tevu-text-truncate', own.class)}
      data-variant={own.variant ?? 'body-sm'}
      data-tone={own.tone ?? 'primary'}
      {...rest}
    />
  );
};

export interface HeadingProps extends WordsProps {
  /** 14, 16 or 18 px. */
  size?: 'sm' | 'md' | 'lg' | undefined;
}

export const Heading = (props: HeadingProps) => {
  const [own, rest] = splitProps(props, ['as', 'size', 'tone', 'truncate', 'class']);
  return (
    <Dynamic
      component={own.as ?? 'h2'}
      class={cx('tevu-heading', own.truncate && 'tevu-text-truncate', own.class)}
      data-size={own.size ?? 'md'}
      data-tone={own.tone ?? 'primary'}
      {...rest}
    />
  );
};
