/*
 * Lets a person drag list rows vertically with the primary button. A press first waits for enough
 * movement, then becomes a drag that measures the rows once, follows the pointer and scrolls the
 * list near its edges. One signal holds the dragged row and the row it is over; `stepOf` derives
 * from it how the others shift. Releasing over another row reports both ids to `onDrop`, and
 * `movedTo` turns such a pair into the new order.
 */
import { createVerticalDragPreview } from '@tevu/ui/drag-preview.ts';
import { createSignal, onCleanup } from 'solid-js';

/** A press that moves less is a click. */
const THRESHOLD = 4;
const EDGE = 36;
const SPEED = { slowest: 2, fastest: 8 } as const;

/** How fast a list scrolls while something is dragged near its edges, in pixels a frame. */
export const edgeSpeed = (y: number, { top, bottom }: Pick<DOMRect, 'top' | 'bottom'>): number => {
  // In a low list the bands shrink to a third of its height, so a middle part without scrolling
  // remains.
  const band = Math.min(EDGE, (bottom - top) / 3);
  const speedAt = (distance: number): number =>
    distance > band
      ? 0
      : Math.max(SPEED.slowest, Math.min(SPEED.fastest, Math.ceil((1 - Math.max(0, distance) / band) * SPEED.fastest)));
  // Positive scrolls down, negative up. In a list 300 high, a pointer 9 above the bottom gives (1
  // - 9 / 36) * 8 = 6; beyond the edge it stays at 8.
  return speedAt(bottom - y) - speedAt(y - top);
};

interface Drag {
  readonly id: string;
  readonly over: string;
}
interface RowDragOptions {
  readonly list: () => HTMLElement;
  /** Rows that take part, in their order. */
  readonly ids: () => readonly string[];
  readonly onDrop: (id: string, over: string) => void;
}

/** Rows of a list that are dragged up and down to a new place. Their elements carry `data-queue-delivery-id`. */
export const createRowDrag = ({ list, ids, onDrop }: RowDragOptions) => {
  const [drag, setDrag] = createSignal<Drag | null>(null);
  const preview = createVerticalDragPreview();
  // Ends whatever is under way, be it a waiting press or a drag. The cleanup calls it through an
  // arrow function to reach the latest one.
  let stop = (): void => {};
  onCleanup(() => stop());

  // Escaping keeps the selector valid whatever characters the id contains.
  const rowOf = (id: string): HTMLElement | null => list().querySelector(`[data-queue-delivery-id="${CSS.escape(id)}"]`);

  const begin = (id: string, press: PointerEvent): void => {
    const source = rowOf(id);
    if (!source) return;
    // Where the rows stood before they made room.
    const scrolledFrom = list().scrollTop;
    // Measured before `setDrag`, because from then on `stepOf` moves rows. Ids without an element
    // are skipped.
    const slots = ids().flatMap((slot) => {
      const box = rowOf(slot)?.getBoundingClientRect();
      return box ? [{ id: slot, centre: box.top + box.height / 2 }] : [];
    });
    let y = press.clientY;
    let frame = 0;
    preview.start({ bounds: list(), event: press, source });
    setDrag({ id, over: id });

    // The centres date from the start, so scrolling since then is subtracted: after 40 down, a
    // centre at 200 counts as 160.
    const aim = (): void => {
      const scrolled = list().scrollTop - scrolledFrom;
      const distance = ({ centre }: { centre: number }): number => Math.abs(centre - scrolled - y);
      const [nearest] = slots.toSorted((one, other) => distance(one) - distance(other));
      setDrag({ id, over: nearest?.id ?? id });
    };
    // Runs every frame, even at speed 0, so the target stays right while rows pass under a resting
    // pointer.
    const scroll = (): void => {
      const speed = edgeSpeed(y, list().getBoundingClientRect());
      list().scrollTop += speed;
      aim();
      frame = requestAnimationFrame(scroll);
    };
    frame = requestAnimationFrame(scroll);

    const end = new AbortController();
    stop = () => {
      end.abort();
      cancelAnimationFrame(frame);
      preview.stop();
      setDrag(null);
      stop = () => {};
    };
    const on = { signal: end.signal, capture: true };
    addEventListener(
      'pointermove',
      (event) => {
        y = event.clientY;
        preview.move(y);
      },
      on,
    );
    addEventListener(
      'pointerup',
      () => {
        // Read before `stop()`, which sets the signal to null.
        const dropped = drag();
        stop();
        if (dropped && dropped.over !== dropped.id) onDrop(dropped.id, dropped.over);
      },
      on,
    );
    addEventListener('pointercancel', () => stop(), on);
    addEventListener('blur', () => stop(), on);
    addEventListener(
      'keydown',
      (event) => {
        if (event.key !== 'Escape') return;
        event.preventDefault();
        event.stopPropagation();
        stop();
      },
      on,
    );
  };

  return {
    dragged: (): string | null => drag()?.id ?? null,
    /** How many places a row gives way while another one is over it. */
    stepOf: (id: string): -1 | 0 | 1 => {
      const current = drag();
      if (!current || id === current.id) return 0;
      // With rows a, b, c, d and a dragged over c, b and c give -1 and d gives 0. With d dragged
      // over b, b and c give 1.
      const [from, over, own] = [current.id, current.over, id].map((row) => ids().indexOf(row)) as [number, number, number];
      if (from < own && own <= over) return -1;
      return over <= own && own < from ? 1 : 0;
    },
    press: (id: string, event: PointerEvent): void => {
      // Buttons inside a row keep their own clicks.
      if (event.button !== 0 || (event.target instanceof Element && event.target.closest('button'))) return;
      const waiting = new AbortController();
      const on = { signal: waiting.signal };
      addEventListener(
        'pointermove',
        (move) => {
          if (Math.abs(move.clientY - event.clientY) < THRESHOLD) return;
          // Ends the wait first, so that further moves can't begin a second drag.
          waiting.abort();
          begin(id, event);
        },
        on,
      );
      addEventListener('pointerup', () => waiting.abort(), on);
      addEventListener('pointercancel', () => waiting.abort(), on);
      stop = () => waiting.abort();
    },
  };
};

/** The dragged row ends where the other one stood. */
export const movedTo = (ids: readonly string[], id: string, over: string): string[] => {
  // Taken before the row is removed: in a, b, c, moving a over c inserts at 2 and gives b, c, a;
  // moving c over a inserts at 0 and gives c, a, b.
  const place = ids.indexOf(over);
  return ids.filter((other) => other !== id).toSpliced(place, 0, id);
};
