import { type ComponentProps, type JSX, type ParentProps, Show, splitProps } from 'solid-js';
import { cx } from '../../cx.ts';
import { LabelTooltip, LabelTooltipTrigger } from '../../label-tooltip.tsx';
import { MotionTooltip } from '../../motion-tooltip.tsx';
import './rail-button.css';

/** What an entry has that the person can move to another place. */
export interface RailReorder {
  readonly onKeyDown: (event: KeyboardEvent) => void;
  /** The id of the element that explains the keys. */
  readonly describedBy: string;
  readonly roleDescription: string;
}

export interface RailButtonProps extends ParentProps {
  readonly label: string;
  readonly class?: string | undefined;
  /** What it leads to is on the screen. */
  readonly current?: boolean | undefined;
  /** What waits behind it. It is drawn as a dot, and takes the place of the label for screen readers. */
  readonly attentionLabel?: string | undefined;
  readonly reorder?: RailReorder | undefined;
  /** Shows in place of the label. */
  readonly card?: JSX.Element;
  /** Gets the button, so that what opens can give the focus back to it. */
  readonly onClick?: ((button: HTMLElement) => void) | undefined;
}

export const RAIL_MOVE_KEYS = 'Alt+ArrowUp Alt+ArrowDown';

const Square = (props: ComponentProps<'button'>) => (
  <button type="button" {...props} class={cx('window-rail-button', props.class)} />
);

/** An entry of a rail: an icon that names itself on the side where there is room. */
export const RailButton = (props: RailButtonProps & Omit<ComponentProps<'button'>, 'onClick' | 'ref'>) => {
  const [own, rest] = splitProps(props, [
    'label',
    'current',
    'attentionLabel',
    'reorder',
    'card',
    'onClick',
    'children',
    'onKeyDown',
  ]);
  const attributes = {
    get 'aria-label'() {
      return own.attentionLabel ?? own.label;
    },
    get 'aria-current'() {
      return own.current ? ('page' as const) : undefined;
    },
    get 'data-attention'() {
      return own.attentionLabel ? '' : undefined;
    },
    get 'aria-keyshortcuts'() {
      return own.reorder && RAIL_MOVE_KEYS;
    },
    get 'aria-describedby'() {
      return own.reorder?.describedBy;
    },
    get 'aria-roledescription'() {
      return own.reorder?.roleDescription;
    },
    onKeyDown: (event: KeyboardEvent) => {
      own.reorder?.onKeyDown(event);
      if (!event.defaultPrevented && typeof own.onKeyDown === 'function')
        (own.onKeyDown as (event: KeyboardEvent) => void)(event);
    },
    onClick: (event: MouseEvent) => own.onClick?.(event.currentTarget as HTMLElement),
  };
  return (
    <Show
      when={own.card}
      fallback={
        <LabelTooltip content={own.label} placement="right">
          <LabelTooltipTrigger as={Square} {...rest} {...attributes}>
            {own.children}
          </LabelTooltipTrigger>
        </LabelTooltip>
      }
    >
      <MotionTooltip content={own.card} class="window-rail-card" placement="right-end" openDelay={250} closeDelay={75}>
        <Square {...rest} {...attributes}>
          {own.children}
        </Square>
      </MotionTooltip>
    </Show>
  );
};
