import { type ComponentProps, splitProps, type ValidComponent } from 'solid-js';
import { cx } from './cx.ts';
import { drawElement } from './draw-element.ts';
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
  const [own, rest] = splitProps(props, ['as', 'size', 'class', 'children']);
  const look = {
    type: own.as === 'button' ? 'button' : undefined,
    'data-slot': 'item',
    get 'data-size'() {
      return own.size ?? 'default';
    },
    get class() {
      return cx('tevu-item', own.class);
    },
  };
  return drawElement(own.as ?? 'div', look, rest, () => own.children);
};

const part = (name: string) => (props: ComponentProps<'span'>) => {
  const [own, rest] = splitProps(props, ['class', 'children']);
  const look = {
    get class() {
      return cx(name, own.class);
    },
  };
  return drawElement('span', look, rest, () => own.children);
};

/** An icon or a face. */
export const ItemMedia = part('tevu-item-media');

export const ItemContent = part('tevu-item-content');

export const ItemTitle = part('tevu-item-title');

export const ItemDescription = part('tevu-item-description');

/** What stands at the end: a value, a switch, buttons. */
export const ItemActions = part('tevu-item-actions');
