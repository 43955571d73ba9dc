import { createMemo, createSignal, createUniqueId, For, type JSX, onCleanup, type ParentProps, Show } from 'solid-js';
import type { Icon } from '../../glyph.tsx';
import { EllipsisIcon, EyeOffIcon, RotateCcwIcon } from '../../icon.tsx';
import { LabelTooltip, LabelTooltipTrigger } from '../../label-tooltip.tsx';
import { ContextMenu, DropdownMenu } from '../../menu.tsx';
import { createRowDrag, movedTo } from '../../row-drag.ts';
import { createScrollFades } from '../../scroll-fades.ts';
import { useText } from '../../text.tsx';
import './page-rail.css';
import { moveRailItem, orderRailItems, playRailFlip, sameRailOrder } from './page-rail-order.ts';
import { RAIL_MOVE_KEYS, RailButton, type RailReorder } from './rail-button.tsx';

/** Something else that can be done with an entry, in its menu. */
export interface RailAction {
  readonly label: string;
  readonly icon: Icon;
  readonly isDestructive?: boolean;
  readonly run: () => void;
}

/** An icon that the person can move, and what it opens. */
export interface RailEntry {
  readonly id: string;
  readonly label: string;
  readonly icon: Icon;
  readonly isCurrent?: boolean | undefined;
  /** What waits behind it. */
  readonly attentionLabel?: string | undefined;
  readonly actions?: readonly RailAction[] | undefined;
  /** Gets the icon, so that what opens can give the focus back to it. */
  readonly open: (button: HTMLElement) => void;
}

interface PageRailProps extends ParentProps {
  readonly label: string;
  /** In line with the headers beside the rail. */
  readonly top?: JSX.Element;
  /** In the order of the application. */
  readonly entries: readonly RailEntry[];
  /** What the last icon lists. Without any it is not there. */
  readonly more: readonly RailEntry[];
  /** Ids of the entries, as the person has arranged them. */
  readonly savedOrder: readonly string[];
  /** Saves an order. An empty one is that of the application. */
  readonly onOrder: (ids: readonly string[]) => void;
  readonly onHide: (id: string) => void;
  /** `children`: what always stands at the end. */
}

const MORE = 'more';

const RailMoreMenu = (props: { readonly items: readonly RailEntry[]; readonly reorder: RailReorder }) => {
  const { t } = useText();
  const [isOpen, setOpen] = createSignal(false);
  return (
    <DropdownMenu placement="right-start" open={isOpen()} onOpenChange={setOpen}>
      <LabelTooltip content={t('app.rail.more')} placement="right">
        <LabelTooltipTrigger
          as={DropdownMenu.Trigger}
          class="window-rail-button"
          aria-label={t('app.rail.more')}
          aria-current={props.items.some(({ isCurrent }) => isCurrent) ? 'page' : undefined}
          aria-keyshortcuts={RAIL_MOVE_KEYS}
          aria-describedby={props.reorder.describedBy}
          aria-roledescription={props.reorder.roleDescription}
          onKeyDown={props.reorder.onKeyDown}
          // A menu opens on the press, but this one may be the beginning of a drag.
          onPointerDown={(event: PointerEvent) => event.preventDefault()}
          onClick={(event: MouseEvent) => {
            event.preventDefault();
            setOpen((wasOpen) => !wasOpen);
          }}
        >
          <EllipsisIcon />
        </LabelTooltipTrigger>
      </LabelTooltip>
      <DropdownMenu.Content aria-label={t('app.rail.more')}>
        <For each={props.items}>
          {(item) => (
            <DropdownMenu.Item
              icon={<item.icon />}
              aria-current={item.isCurrent ? 'page' : undefined}
              onSelectAfterClose={() => item.open(document.activeElement as HTMLElement)}
            >
              {item.label}
            </DropdownMenu.Item>
          )}
        </For>
      </DropdownMenu.Content>
    </DropdownMenu>
  );
};

/** The pages of a window, down its edge. The person arranges them by dragging, or with Alt and the arrow keys. */
export const PageRail = (props: PageRailProps) => {
  const { t } = useText();
  const help = createUniqueId();
  const fades = createScrollFades();
  onCleanup(fades.stop);
  const [news, setNews] = createSignal('');
  let list!: HTMLUListElement;

  const more = (): RailEntry => ({ id: MORE, label: t('app.rail.more'), icon: EllipsisIcon, open: () => {} });
  const slots = createMemo(() =>
    orderRailItems([...props.entries, ...(props.more.length > 0 ? [more()] : [])], props.savedOrder),
  );
  // Slots stay the same elements while what they show changes.
  const ids = createMemo(() => slots().map(({ id }) => id), [], { equals: sameRailOrder });
  const slotOf = (id: string): HTMLElement | null => list.querySelector(`[data-rail-id="${CSS.escape(id)}"]`);

  const commit = (order: readonly string[], id: string): void => {
    props.onOrder(order);
    const label = slots().find((slot) => slot.id === id)?.label ?? '';
    setNews(t('app.rail.moved', { name: label, place: order.indexOf(id) + 1, count: order.length }));
  };
  const drag = createRowDrag({
    list: () => list,
    ids,
    rowOf: slotOf,
    previewClass: 'window-rail-drag-preview',
    onDrop: (id, over) => commit(movedTo(ids(), id, over), id),
  });
  const followKeys = (event: KeyboardEvent, id: string): void => {
    const { altKey, ctrlKey, key, metaKey, shiftKey } = event;
    if (key === 'ContextMenu' || (key === 'F10' && shiftKey)) {
      event.preventDefault();
      const { left: clientX, bottom: clientY } = slotOf(id)!.getBoundingClientRect();
      event.target?.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true, clientX, clientY }));
      return;
    }
    if (!altKey || ctrlKey || metaKey || shiftKey || (key !== 'ArrowUp' && key !== 'ArrowDown')) return;
    event.preventDefault();
    const from = ids().indexOf(id);
    const order = moveRailItem(ids(), from, from + (key === 'ArrowUp' ? -1 : 1));
    if (sameRailOrder(order, ids())) return;
    const slide = playRailFlip(list);
    commit(order, id);
    slide();
    slotOf(id)?.querySelector('button')?.focus();
  };
  const reorderOf = (id: string): RailReorder => ({
    onKeyDown: (event) => followKeys(event, id),
    describedBy: help,
    roleDescription: t('app.rail.movable'),
  });

  const Slot = (slot: { readonly id: string }) => {
    // The last one is drawn on while it leaves.
    const entry = createMemo<RailEntry>((before) => slots().find(({ id }) => id === slot.id) ?? before ?? more());
    return (
      <ContextMenu>
        <ContextMenu.Trigger
          as="li"
          class="window-rail-slot"
          classList={{ 'window-rail-slot-dragging': drag.dragged() === slot.id }}
          data-rail-id={slot.id}
          style={{ '--window-rail-drag-step': drag.stepOf(slot.id) }}
          onPointerDown={(event: PointerEvent) => drag.press(slot.id, event)}
        >
          <Show when={slot.id !== MORE} fallback={<RailMoreMenu items={props.more} reorder={reorderOf(MORE)} />}>
            <RailButton
              label={entry().label}
              current={entry().isCurrent}
              attentionLabel={entry().attentionLabel}
              reorder={reorderOf(slot.id)}
              onClick={(button) => entry().open(button)}
            >
              {(() => {
                const Sign = entry().icon;
                return <Sign />;
              })()}
            </RailButton>
          </Show>
        </ContextMenu.Trigger>
        <ContextMenu.Content aria-label={t('app.rail.menu', { name: entry().label })}>
          <For each={entry().actions}>
            {(action) => (
              <ContextMenu.Item
                icon={<action.icon />}
                destructive={action.isDestructive}
                class={action.isDestructive ? 'window-rail-menu-delete' : undefined}
                onSelectAfterClose={action.run}
              >
                {action.label}
              </ContextMenu.Item>
            )}
          </For>
          <Show when={slot.id !== MORE}>
            <ContextMenu.Item icon={<EyeOffIcon />} onSelect={() => props.onHide(slot.id)}>
              {t('app.rail.hide')}
            </ContextMenu.Item>
          </Show>
          <ContextMenu.Item icon={<RotateCcwIcon />} disabled={props.savedOrder.length === 0} onSelect={() => props.onOrder([])}>
            {t('app.rail.resetOrder')}
          </ContextMenu.Item>
        </ContextMenu.Content>
      </ContextMenu>
    );
  };

  return (
    <nav class="window-rail" aria-label={props.label}>
      {props.top}
      <ul
        ref={(element) => {
          list = element;
          fades.bind(element);
        }}
        class="window-rail-list"
        classList={fades.classes()}
        data-dragging={drag.dragged() === null ? undefined : ''}
        style={{ '--window-rail-stride': `${drag.stride()}px` }}
        onScroll={fades.measure}
      >
        <For each={ids()}>{(id) => <Slot id={id} />}</For>
      </ul>
      <div class="window-rail-end">{props.children}</div>
      <p id={help} hidden>
        {t('app.rail.moveHint')}
      </p>
      <p class="tevu-visually-hidden" role="status">
        {news()}
      </p>
    </nav>
  );
};
