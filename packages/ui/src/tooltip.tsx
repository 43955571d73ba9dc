import { Tooltip as KobalteTooltip } from '@kobalte/core/tooltip';
import { type ComponentProps, type JSX, splitProps } from 'solid-js';
import { cx } from './cx.ts';
import { createLeaveMotion } from './leave-motion.ts';
import './overlay.css';
import './tooltip.css';

/** The delays that every tooltip shares, so that one reads like the next. */
const Root = (props: ComponentProps<typeof KobalteTooltip>) => (
  <KobalteTooltip placement="top" gutter={8} openDelay={500} closeDelay={75} skipDelayDuration={300} {...props} />
);

interface TooltipContentProps extends Omit<ComponentProps<'div'>, 'ref' | 'style'> {
  children?: JSX.Element;
}

const Panel = (props: TooltipContentProps) => {
  const [own, rest] = splitProps(props, ['class']);
  return <KobalteTooltip.Content ref={createLeaveMotion(() => document.body)} class={cx('tevu-tooltip', own.class)} {...rest} />;
};

const Content = (props: TooltipContentProps) => (
  <KobalteTooltip.Portal>
    <Panel {...props} />
  </KobalteTooltip.Portal>
);

/** Words about a control, on hover and on focus. A control that only needs its name takes a label tooltip. */
export const Tooltip = Object.assign(Root, { Trigger: KobalteTooltip.Trigger, Content });
