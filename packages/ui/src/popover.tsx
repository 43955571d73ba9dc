import { Popover as KobaltePopover } from '@kobalte/core/popover';
import { type ComponentProps, splitProps } from 'solid-js';
import { cx } from './cx.ts';
import { createFocusRestore } from './focus-restore.ts';
import { createLeaveMotion } from './leave-motion.ts';
import { useOverlayHost } from './overlay-host.ts';
import './overlay.css';
import './popover.css';

const Root = (props: ComponentProps<typeof KobaltePopover>) => <KobaltePopover placement="bottom-start" gutter={4} {...props} />;

export interface PopoverContentProps extends Omit<ComponentProps<'div'>, 'ref' | 'style'> {
  /** The element to draw the popover in: the dialog around it, else the body, when absent. */
  mount?: Element | undefined;
  /** Called as the focus enters. Preventing the event leaves it to the caller. */
  onOpenAutoFocus?: (event: Event) => void;
  /** Called as the focus goes back to where it was. Preventing the event leaves the focus alone. */
  onCloseAutoFocus?: (event: Event) => void;
  /** Called on every press and every move of the focus outside. Preventing the event keeps the popover open. */
  onInteractOutside?: (event: Event) => void;
}

const Panel = (props: PopoverContentProps) => {
  const [own, rest] = splitProps(props, ['mount', 'class', 'onCloseAutoFocus']);
  const host = useOverlayHost();
  const focus = createFocusRestore();
  const leave = createLeaveMotion(() => own.mount ?? host());
  return (
    <KobaltePopover.Content
      ref={(panel: HTMLElement) => {
        focus.bind(panel);
        leave(panel);
      }}
      class={cx('tevu-popover', own.class)}
      onCloseAutoFocus={(event: Event) => {
        own.onCloseAutoFocus?.(event);
        if (event.defaultPrevented) return;
        event.preventDefault();
        focus.restore();
      }}
      {...rest}
    />
  );
};

const Content = (props: PopoverContentProps) => {
  const host = useOverlayHost();
  return (
    <KobaltePopover.Portal mount={props.mount ?? host()}>
      <Panel {...props} />
    </KobaltePopover.Portal>
  );
};

const Title = (props: ComponentProps<'h2'>) => <KobaltePopover.Title {...props} class={cx('tevu-popover-title', props.class)} />;

/**
 * A panel at its trigger, at an `Anchor`, or at the rectangle of `getAnchorRect`. Every one has a `Title`; the class
 * `tevu-visually-hidden` keeps that for screen readers.
 */
export const Popover = Object.assign(Root, {
  Trigger: KobaltePopover.Trigger,
  Anchor: KobaltePopover.Anchor,
  Content,
  Title,
  Description: KobaltePopover.Description,
});
