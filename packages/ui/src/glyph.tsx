import type { LucideIcon } from 'lucide-solid';
import { type Component, createRoot, type JSX, splitProps } from 'solid-js';
import { cx } from './cx.ts';
import './icon.css';

export interface IconProps extends Omit<JSX.SvgSVGAttributes<SVGSVGElement>, 'children'> {
  /** 12, 14, 16 or 20 px; without it the control around the icon decides, and 16 px holds elsewhere. */
  size?: 'xs' | 'sm' | 'md' | 'lg' | undefined;
  /** What the icon says where no word beside it does. Without a label screen readers pass it over. */
  label?: string | undefined;
  /** The side of a badge's text on which the icon stands. */
  'data-icon'?: 'inline-start' | 'inline-end' | undefined;
}

export type Icon = Component<IconProps>;

/** Lists show hundreds of icons, so each glyph is drawn once and copied from then on. */
export const glyph = (Drawing: LucideIcon): Icon => {
  let drawn: Element | undefined;
  return (props) => {
    const [own, rest] = splitProps(props, ['size', 'label', 'class']);
    drawn ??= createRoot((dispose) => {
      const element = (<Drawing />) as Element;
      dispose();
      return element;
    });
    return (
      <svg
        viewBox="0 0 24 24"
        class={cx('tevu-icon', own.class)}
        data-size={own.size}
        role={own.label ? 'img' : undefined}
        aria-label={own.label}
        aria-hidden={own.label ? undefined : 'true'}
        {...rest}
      >
        {[...drawn.cloneNode(true).childNodes]}
      </svg>
    );
  };
};
