import { type ComponentProps, splitProps, type ValidComponent } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { cx } from './cx.ts';
import './item.css';

export interface ItemGroupProps extends ComponentProps<'div'> {
  /** "subtle" puts the rows on a plane of their own. Rows stand on the sheet itself otherwise. */
  surface?: 'none' | 'subtle' | undefined;
}

export const ItemGroup = (props: ItemGroupProps) => {
  const [own, rest] = splitProps(props, ['surface', 'class']);
  return <div data-slot="item-group" data-surface={own.surface ?? 'none'} {...rest} class={cx('tevu-item-group', own.class)} />;
};

export interface ItemProps
  extends Omit<ComponentProps<'button'>, 'ref' | 'type'>,
    Pick<ComponentProps<'a'>, 'href' | 'target' | 'rel'> {
  /** "button" or "a" for a row that is pressed as a whole. */
  as?: ValidComponent | undefined;
  size?: 'default' | 'compact' | undefined;
  ref?: ((element: HTMLElement) => void) | undefined;
}

/** A row: what it is about at its start, what can be done at its end. */
export const Item = (props: ItemProps) => {
  const [own, rest] = splitProps(props, ['as', 'size', 'class']);
  return (
    <Dynamic
      component={own.as ?? 'div'}
      type={own.as === 'button' ? 'button' : undefined}
      data-slot="item"
      data-size={own.size ?? 'default'}
      {...rest}
      class={cx('tevu-item', own.class)}
    />
  );
};

/** An icon or a face. */
export const ItemMedia = (props: ComponentProps<'span'>) => <span {...props} class={cx('tevu-item-media', props.class)} />;

export const ItemContent = (props: ComponentProps<'span'>) => <span {...props} class={cx('tevu-item-content', props.class)} />;

export const ItemTitle = (props: ComponentProps<'span'>) => <span {...props} class={cx('tevu-item-title', props.class)} />;

export const ItemDescription = (props: ComponentProps<'span'>) => (
  <span {...props} class={cx('tevu-item-description', props.class)} />
);

/** What stands at the end: a value, a switch, buttons. */
export const ItemActions = (props: ComponentProps<'span'>) => <span {...props} class={cx('tevu-item-actions', props.class)} />;
