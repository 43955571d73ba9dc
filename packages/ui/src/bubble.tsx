import { type ComponentProps, Show, splitProps, type ValidComponent } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import './bubble.css';
import { cx } from './cx.ts';

export type BubbleVariant = 'default' | 'secondary' | 'own' | 'muted' | 'tinted' | 'outline' | 'ghost' | 'destructive';

export interface BubbleProps extends ComponentProps<'div'> {
  variant?: BubbleVariant | undefined;
  align?: 'start' | 'end' | undefined;
}

/** What someone said: as wide as its words, at the start or the end of its column. */
export const Bubble = (props: BubbleProps) => {
  const [own, rest] = splitProps(props, ['variant', 'align', 'class']);
  return (
    <div
      class={cx('tevu-bubble', `tevu-bubble-variant-${own.variant ?? 'default'}`, own.class)}
      data-slot="bubble"
      data-variant={own.variant ?? 'default'}
      data-align={own.align ?? 'start'}
      {...rest}
    />
  );
};

export interface BubbleContentProps extends Omit<ComponentProps<'div'>, 'ref'> {
  /** The element or component that is drawn, such as "button". */
  as?: ValidComponent | undefined;
  ref?: ((element: HTMLElement) => void) | undefined;
}

export const BubbleContent = (props: BubbleContentProps) => {
  const [own, rest] = splitProps(props, ['as', 'class']);
  return (
    <Dynamic component={own.as ?? 'div'} class={cx('tevu-bubble-content', own.class)} data-slot="bubble-content" {...rest} />
  );
};

export interface BubbleReactionsProps extends ComponentProps<'div'> {
  side?: 'top' | 'bottom' | undefined;
  align?: 'start' | 'end' | undefined;
  /** How many reactions have no room. */
  overflowCount?: number | undefined;
}

export const BubbleReactions = (props: BubbleReactionsProps) => {
  const [own, rest] = splitProps(props, ['side', 'align', 'overflowCount', 'class', 'children']);
  const side = () => own.side ?? 'bottom';
  const align = () => own.align ?? 'end';
  return (
    <div
      class={cx('tevu-bubble-reactions', own.class)}
      data-slot="bubble-reactions"
      data-side={side()}
      data-align={align()}
      {...rest}
    >
      {own.children}
      <Show when={(own.overflowCount ?? 0) > 0}>
        <span class="tevu-bubble-reaction-overflow" data-slot="bubble-reaction-overflow" aria-hidden="true">
          +{own.overflowCount}
        </span>
      </Show>
    </div>
  );
};
