import { splitProps } from 'solid-js';
import { Button, type ButtonProps } from './button.tsx';
import { cx } from './cx.ts';
import { addLabelTooltip, type LabelTooltipProps } from './label-tooltip.tsx';

export interface IconButtonProps extends ButtonProps {
  /** The accessible name. */
  label: string;
  /** What the tooltip says; the label, when absent. */
  tooltip?: string | undefined;
  placement?: LabelTooltipProps['placement'];
}

/** A button that shows an icon only and names itself in a tooltip. */
export const IconButton = (props: IconButtonProps) => {
  const [own, rest] = splitProps(props, ['label', 'tooltip', 'placement', 'size', 'variant', 'class', 'ref']);
  const attach = (element: HTMLElement): void => {
    addLabelTooltip(element, {
      get content() {
        return own.tooltip ?? own.label;
      },
      get placement() {
        return own.placement;
      },
    });
    own.ref?.(element);
  };
  return (
    <Button
      variant={own.variant ?? 'ghost'}
      size={own.size ?? 'icon'}
      class={cx('tevu-icon-button', own.class)}
      aria-label={own.label}
      {...rest}
      ref={attach}
    />
  );
};
