import { Tooltip as KobalteTooltip } from '@kobalte/core/tooltip';
import { type ComponentProps, createEffect, createSignal, type JSX, Show } from 'solid-js';
import { cx } from './cx.ts';
import { createMenuMotion } from './menu-motion.ts';
import './motion-tooltip.css';
import './overlay.css';
import { Tooltip } from './tooltip.tsx';

export interface MotionTooltipProps {
  content: JSX.Element;
  /** The control that it is about. */
  children: JSX.Element;
  placement?: ComponentProps<typeof KobalteTooltip>['placement'];
  openDelay?: number;
  closeDelay?: number;
  /** Keeps it closed, for instance while the control's menu is open. */
  suppressed?: boolean;
  /** Makes it a card: the content is drawn as it is, in this class. Without one it is a short label. */
  class?: string;
}

const Panel = (props: { trigger: HTMLElement | undefined; class?: string | undefined; children: JSX.Element }) => {
  const motion = createMenuMotion({
    host: () => document.body,
    origin: () => ({ trigger: props.trigger, group: props.trigger?.parentElement }),
    triggers: '.tevu-motion-tooltip-trigger',
  });
  return (
    <KobalteTooltip.Content ref={motion} class={cx('tevu-motion-tooltip', props.class ?? 'tevu-motion-tooltip-label')}>
      <Show when={props.class === undefined} fallback={props.children}>
        <span>{props.children}</span>
      </Show>
    </KobalteTooltip.Content>
  );
};

/** A tooltip that travels: among triggers with the same parent element one panel moves on and changes its words. */
export const MotionTooltip = (props: MotionTooltipProps) => {
  const [open, setOpen] = createSignal(false);
  const [trigger, setTrigger] = createSignal<HTMLElement>();
  createEffect(() => props.suppressed && setOpen(false));
  return (
    <Tooltip
      open={open() && !props.suppressed}
      onOpenChange={setOpen}
      placement={props.placement ?? 'right'}
      gutter={10}
      openDelay={props.openDelay ?? 500}
      closeDelay={props.closeDelay ?? 75}
    >
      <KobalteTooltip.Trigger
        as="div"
        type={undefined}
        ref={setTrigger}
        class="tevu-motion-tooltip-trigger"
        onFocusIn={(event: FocusEvent) => (event.target as Element).matches(':focus-visible') && setOpen(true)}
        onFocusOut={() => setOpen(false)}
      >
        {props.children}
      </KobalteTooltip.Trigger>
      <KobalteTooltip.Portal>
        <Panel trigger={trigger()} class={props.class}>
          {props.content}
        </Panel>
      </KobalteTooltip.Portal>
    </Tooltip>
  );
};
