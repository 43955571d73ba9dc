import { type ComponentProps, type JSX, mergeProps, splitProps, type ValidComponent } from 'solid-js';
import { cx } from './cx.ts';
import { drawElement } from './draw-element.ts';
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

export interface HeadingProps extends WordsProps {
  /** 14, 16 or 18 px. */
  size?: 'sm' | 'md' | 'lg' | undefined;
}

const words = (name: string, as: ValidComponent, props: TextProps & HeadingProps): JSX.Element => {
  const [own, rest] = splitProps(props, ['as', 'variant', 'size', 'tone', 'truncate', 'class', 'children']);
  const look = {
    get class() {
      return cx(name, own.truncate && 'tevu-text-truncate', own.class);
    },
    get 'data-variant'() {
      return own.variant;
    },
    get 'data-size'() {
      return own.size;
    },
    get 'data-tone'() {
      return own.tone ?? 'primary';
    },
  };
  return drawElement(own.as ?? as, look, rest, () => own.children);
};

export const Text = (props: TextProps) => words('tevu-text', 'span', mergeProps({ variant: 'body-sm' } as const, props));

export const Heading = (props: HeadingProps) => words('tevu-heading', 'h2', mergeProps({ size: 'md' } as const, props));
