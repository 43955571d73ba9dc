import type { LucideIcon } from 'lucide-solid';
import { type Component, createRoot, type JSX, splitProps } from 'solid-js';
import { spread } from 'solid-js/web';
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

const drawOnce = (Drawing: LucideIcon): Element =>
  createRoot((dispose) => {
    const shapes = [...((<Drawing />) as Element).childNodes];
    dispose();
    return (
      <svg viewBox="0 0 24 24" class="tevu-icon" aria-hidden="true">
        {shapes}
      </svg>
    ) as Element;
  });

/** Lists show hundreds of icons, so each is a copy of one drawing, and only what differs is worked out. */
export const glyph = (Drawing: LucideIcon): Icon => {
  let drawing: Element | undefined;
  return (props) => {
    drawing ??= drawOnce(Drawing);
    const copy = drawing.cloneNode(true) as Element;
    if (Object.keys(props).length > 0) {
      const [own, rest] = splitProps(props, ['size', 'label', 'class']);
      const attributes = {
        get class() {
          return cx('tevu-icon', own.class);
        },
        get 'data-size'() {
          return own.size;
        },
        get role() {
          return own.label ? 'img' : undefined;
        },
        get 'aria-label'() {
          return own.label;
        },
        get 'aria-hidden'() {
          return own.label ? undefined : 'true';
        },
      };
      spread(copy, attributes, true, true);
      spread(copy, rest, true, true);
    }
    return copy;
  };
};
