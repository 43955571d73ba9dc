/*
 * Draws the messages that wait for an agent and passes on what a person does with them: steer,
 * edit, delete or reorder. Dragging and the keys both end in reorder, which shows the wished order
 * at once and reports it. That order lasts until the ids in the props come in a different
 * sequence, and then the props decide again. Rows are made by id, so their elements survive news
 * of the queue, and createRowSlides can animate them from their old places.
 */
import type { QueueDelivery, SteerFallback } from '@tevu/contracts/queue';
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { Button } from '@tevu/ui/button.tsx';
import { ConfirmDialog } from '@tevu/ui/confirm-dialog.tsx';
import { AttachmentReferenceVisual } from '@tevu/ui/features/message-text/files/attachment-reference-visual.tsx';
import { fileReferenceTone } from '@tevu/ui/features/message-text/files/file-references.ts';
import { ClockIcon, CornerDownRightIcon, ListEndIcon, PencilIcon, TrashIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { motionDuration, motionEasing, prefersReducedMotion } from '@tevu/ui/motion.ts';
import { createRowDrag, movedTo } from '@tevu/ui/row-drag.ts';
import { useText } from '@tevu/ui/text.tsx';
import { createEffect, createMemo, createSignal, For, type JSX, on, onCleanup, Show } from 'solid-js';
import './queue-list.css';
import { messagePreview } from './shown-deliveries.ts';

export interface QueueListProps {
  readonly deliveries: readonly QueueDelivery[];
  /** Why nothing moves. */
  readonly hold?: JSX.Element;
  /** The name that an agent or a skill has now. */
  readonly nameOf: (kind: string, id: string) => string | undefined;
  /** The message that stands in the composer. */
  readonly editedId?: string | null;
  /** A turn runs that a message can join. */
  readonly canSteer: boolean;
  /** Still on its way to the host: nothing can be done with it. */
  readonly isComing?: (id: string) => boolean;
  /** On its way, and the server cannot be reached. */
  readonly isHeld?: (id: string) => boolean;
  /**
   * Without it, no row offers to steer.
   */
  readonly onSteer?: ((id: string) => void) | undefined;
  readonly onEdit: (delivery: QueueDelivery) => void;
  readonly onCancel: (id: string) => void;
  /** All rows that can move, in their new order. */
  readonly onReorder: (ids: readonly string[]) => void;
  /** The focus was in the last row that had controls. */
  readonly onFocusLeft?: () => void;
}

/**
 * The type asks for an entry for every reason, so a new one without a text does not compile.
 */
const FALLBACKS: Readonly<Record<SteerFallback, MessageKey>> = {
  'provider-unsupported': 'queue.item.steerFallback.providerUnsupported',
  'steer-failed': 'queue.item.steerFallback.steerFailed',
};

/** Rows slide from where they stood to their new place. */
const createRowSlides = (list: () => HTMLElement, order: () => string) => {
  // The places at the last change of order. Empty at first, so nothing slides when the list
  // appears.
  let tops = new Map<Element, number>();
  createEffect(
    on(order, () => {
      const before = tops;
      // offsetTop ignores transforms, so a slide that is still running does not distort the
      // measure. It is taken under reduced motion as well, which keeps the places current for the
      // next change.
      tops = new Map([...list().children].map((row) => [row, (row as HTMLElement).offsetTop]));
      if (prefersReducedMotion()) return;
      for (const [row, top] of tops) {
        const from = before.get(row);
        // A new row has no place to come from, and a shift of less than a pixel is not worth a
        // slide.
        if (from === undefined || Math.abs(from - top) < 1) continue;
        // The row already stands in its new place and is shifted back to start. Moved from 80 to
        // 40, it begins 40 pixels lower and ends without a shift.
        row.animate(
          { translate: [`0 ${from - top}px`, '0 0'] },
          { duration: motionDuration('--tevu-duration-overlay', 240), easing: motionEasing('--tevu-ease-in-out') },
        );
      }
    }),
  );
};

/** Messages that wait for an agent. A person changes their order with the pointer, or with Alt and the arrow keys. */
export const QueueList = (props: QueueListProps) => {
  const { t } = useText();
  const [deleted, setDeleted] = createSignal<string | null>(null);
  const [moved, setMoved] = createSignal('');
  let list!: HTMLOListElement;

  const isComing = (id: string): boolean => props.isComing?.(id) === true;
  // The test for what can be moved or acted on: queued at the host, and no longer on its way
  // there.
  const isWaiting = ({ id, status }: QueueDelivery): boolean => status === 'queued' && !isComing(id);
  /** Shown until the host says the same. */
  const [wished, setWished] = createSignal<readonly string[] | null>(null);
  // Other news of the messages changes nothing about their order.
  const toldOrder = createMemo(() => props.deliveries.map(({ id }) => id).join(' '));
  // A string compares by its value, so the effect runs when ids come, go or change places, not
  // when a status changes. Deferred, because there is no wish to clear at the start.
  createEffect(on(toldOrder, () => setWished(null), { defer: true }));
  const deliveries = createMemo((): readonly QueueDelivery[] => {
    const order = wished();
    // Rows that cannot move go behind those that can. Two of them give Infinity minus Infinity,
    // which is NaN; the zero put in its place lets the stable sort keep their order. With b, a
    // wished and s, a, b given, where s is starting, the result is b, a, s.
    const place = ({ id }: QueueDelivery): number => (order && isWaitingId(id) ? order.indexOf(id) : Number.POSITIVE_INFINITY);
    return order ? props.deliveries.toSorted((one, other) => place(one) - place(other) || 0) : props.deliveries;
  });
  // Declared below the memo that uses it. This works because the memo's first run has no wish yet
  // and so does not call it.
  const isWaitingId = (id: string): boolean => props.deliveries.some((delivery) => delivery.id === id && isWaiting(delivery));
  // By their ids, rows keep their elements, and the focus in them, while the host tells news of its queue.
  const ids = createMemo(() => deliveries().map(({ id }) => id), undefined, {
    equals: (one, other) => one.join(' ') === other.join(' '),
  });
  // In the order shown, so that a further move builds on a wish that the host has not confirmed.
  const movable = (): string[] =>
    deliveries()
      .filter(isWaiting)
      .map(({ id }) => id);
  createRowSlides(
    () => list,
    () => ids().join(' '),
  );

  const reorder = (next: readonly string[], id: string): void => {
    // Noted before the rows change places, since an element that is moved in the document loses
    // the focus. It gets it back as soon as the wish is set, so Alt and an arrow can be pressed
    // again.
    const focused = document.activeElement;
    setWished(next);
    if (focused instanceof HTMLElement && list.contains(focused)) focused.focus({ preventScroll: true });
    // Read out by the status element below the list. The position is that in the new order, while
    // the total also counts rows that cannot move: first of two movable rows beside a starting one
    // is 1 of 3.
    setMoved(t('queue.moved', { position: next.indexOf(id) + 1, total: ids().length }));
    props.onReorder(next);
  };
  const moveBy = (id: string, step: number): void => {
    // What is held keeps its place until the server is back.
    if (ids().some((held) => props.isHeld?.(held))) return;
    const order = movable();
    // Past either end there is no neighbour and nothing happens: up from the first row reads
    // order[-1]. The id must be in the order, which keyDown makes sure of through isActionable.
    const over = order[order.indexOf(id) + step];
    if (over !== undefined) reorder(movedTo(order, id, over), id);
  };
  /** Controls that leave with the focus in them hand it on. */
  const handFocusOn = (actions: HTMLElement): void => {
    // Runs while the controls are still in the document, so the focus can be checked and the
    // neighbour found.
    onCleanup(() => {
      if (!actions.contains(document.activeElement)) return;
      const row = actions.closest('li');
      const neighbour = row?.nextElementSibling ?? row?.previousElementSibling;
      // Waits until the list has been updated, as the neighbour may have left with it. The last
      // button of a row is the one that deletes. If there is no such button, onFocusLeft is told
      // instead.
      queueMicrotask(() => {
        const control = neighbour?.isConnected && neighbour.querySelector<HTMLElement>('button:last-of-type');
        if (control) control.focus();
        else props.onFocusLeft?.();
      });
    });
  };
  const drag = createRowDrag({
    list: () => list,
    ids: movable,
    // An id may hold characters that mean something in a selector, hence the escape.
    rowOf: (id) => list.querySelector(`[data-queue-delivery-id="${CSS.escape(id)}"]`),
    onDrop: (id, over) => reorder(movedTo(movable(), id, over), id),
  });
  const press = (id: string, event: PointerEvent): void => {
    // A press on a button belongs to that button and starts no drag.
    if (!(event.target as Element).closest('button')) drag.press(id, event);
  };

  const Row = (row: { id: string }) => {
    // Falls back to the last known delivery, because a row may be read once more after its message
    // has left the props. The cast relies on the message being there when the row is made.
    const delivery = createMemo(
      (last: QueueDelivery | undefined) => props.deliveries.find(({ id }) => id === row.id) ?? last,
    ) as () => QueueDelivery;
    const isEdited = (): boolean => props.editedId === row.id;
    // The message in the composer still waits, so its row keeps the delete button, but it cannot
    // be moved, steered or edited again.
    const isActionable = (): boolean => isWaiting(delivery()) && !isEdited();
    const position = (): number | string => delivery().position ?? '';
    const keyDown = (event: KeyboardEvent): void => {
      const step = { ArrowUp: -1, ArrowDown: 1 }[event.key];
      if (!event.altKey || step === undefined || !isActionable()) return;
      // Comes after the checks, so other keys, and arrows without Alt, keep their usual effect.
      event.preventDefault();
      moveBy(row.id, step);
    };
    return (
      <li
        class="agent-queue-item"
        classList={{ 'agent-queue-item-dragging': drag.dragged() === row.id, 'agent-queue-item-editing': isEdited() }}
        style={{ '--queue-drag-step': drag.stepOf(row.id) }}
        data-queue-delivery-id={row.id}
        onPointerDown={(event) => isActionable() && press(row.id, event)}
        onKeyDown={keyDown}
      >
        <Show
          when={delivery().attachments[0]}
          fallback={
            props.isHeld?.(row.id) ? <ClockIcon size="sm" label={t('error.kind.link.queueBadge')} /> : <ListEndIcon size="sm" />
          }
        >
          {(file) => (
            <Show
              when={file().kind === 'image' && file().previewUrl}
              fallback={
                <span class="agent-queue-file" data-file-tone={fileReferenceTone(file().name)}>
                  <AttachmentReferenceVisual name={file().name} />
                </span>
              }
            >
              {(address) => <img class="agent-queue-picture" src={address()} alt="" draggable={false} />}
            </Show>
          )}
        </Show>
        <span class="agent-queue-text">{messagePreview(delivery(), props.nameOf, t('queue.attachment'))}</span>
        <Show when={isEdited()}>
          <span class="agent-queue-note">{t('queue.item.editing')}</span>
        </Show>
        <Show when={delivery().steerFallback}>{(reason) => <span class="agent-queue-note">{t(FALLBACKS[reason()])}</span>}</Show>
        <Show when={isComing(row.id) && !props.isHeld?.(row.id)}>
          <span class="agent-queue-note agent-queue-sending">{t('common.sending')}</span>
        </Show>
        <Show when={delivery().status === 'starting'}>
          <span class="agent-queue-note">{t('queue.item.steering')}</span>
        </Show>
        <Show when={isWaiting(delivery())}>
          <span class="agent-queue-actions" ref={handFocusOn}>
            <Show when={props.onSteer && props.canSteer && isActionable()}>
              <Button
                variant="ghost"
                size="xs"
                aria-label={t('queue.item.steerLabel', { position: position() })}
                onClick={() => props.onSteer?.(row.id)}
              >
                <CornerDownRightIcon />
                {t('queue.item.steer')}
              </Button>
            </Show>
            <Show when={isActionable() && !props.editedId}>
              <IconButton
                size="icon-xs"
                label={t('queue.item.editLabel', { position: position() })}
                aria-keyshortcuts="Alt+ArrowUp Alt+ArrowDown"
                onClick={() => props.onEdit(delivery())}
              >
                <PencilIcon />
              </IconButton>
            </Show>
            <IconButton
              size="icon-xs"
              label={t('queue.item.deleteLabel', { position: position() })}
              data-sound-tap="close"
              onClick={() => (isEdited() ? setDeleted(row.id) : props.onCancel(row.id))}
            >
              <TrashIcon />
            </IconButton>
          </span>
        </Show>
      </li>
    );
  };

  return (
    <section class="agent-queue-panel" aria-label={t('queue.label')}>
      {props.hold}
      <ol ref={list} class="agent-queue-list" classList={{ 'agent-queue-list-dragging': drag.dragged() !== null }}>
        <For each={ids()}>{(id) => <Row id={id} />}</For>
      </ol>
      <div class="tevu-visually-hidden" role="status">
        {moved()}
      </div>
      <ConfirmDialog
        open={deleted() !== null}
        tone="destructive"
        title={t('queue.delete.title')}
        description={t('queue.delete.description')}
        confirmLabel={t('queue.delete.confirm')}
        onCancel={() => setDeleted(null)}
        onConfirm={() => {
          // Only a row in edit gets this far; for the others the delete button calls onCancel
          // directly. The id is read before the next line clears it.
          props.onCancel(deleted() ?? '');
          setDeleted(null);
        }}
      />
    </section>
  );
};
