import { createSignal, onCleanup } from 'solid-js';
import { createVerticalDragPreview } from './drag-preview.ts';

/** A press that moves less is a click. */
const THRESHOLD = 4;
const EDGE = 36;
const SPEED = { slowest: 2, fastest: 8 } as const;

/** How fast a list scrolls while something is dragged near its edges, in pixels a frame. Negative is up. */
export const edgeSpeed = (y: number, { top, bottom }: Pick<DOMRect, 'top' | 'bottom'>): number => {
  const band = Math.min(EDGE, (bottom - top) / 3);
  const speedAt = (distance: number): number =>
    distance >= band
      ? 0
      : Math.max(SPEED.slowest, Math.min(SPEED.fastest, Math.ceil((1 - Math.max(0, distance) / band) * SPEED.fastest)));
  return speedAt(bottom - y) - speedAt(y - top);
};

/** How far a row gives way while another one is dragged over a third: -1 is one place up, 1 one place down. */
export const dragStep = (ids: readonly string[], source: string | null, target: string | null, id: string): -1 | 0 | 1 => {
  const placeOf = (one: string | null): number => (one === null ? -1 : ids.indexOf(one));
  const [from, over, own] = [placeOf(source), placeOf(target), placeOf(id)];
  if (from === -1 || over === -1 || own === -1) return 0;
  if (from < own && own <= over) return -1;
  return over <= own && own < from ? 1 : 0;
};

/** The dragged row ends where the other one stood. */
export const movedTo = (ids: readonly string[], id: string, over: string): string[] => {
  const place = ids.indexOf(over);
  return place === -1 ? [...ids] : ids.filter((other) => other !== id).toSpliced(place, 0, id);
};

interface Drag {
  readonly id: string;
  readonly over: string;
  /** From the middle of one row to that of the next, in pixels. */
  readonly stride: number;
}

interface RowDragOptions {
  /** What scrolls, and holds the preview. */
  readonly list: () => HTMLElement;
  /** Rows that take part, in their order. */
  readonly ids: () => readonly string[];
  readonly rowOf: (id: string) => HTMLElement | null;
  readonly previewClass?: string;
  readonly onDrop: (id: string, over: string) => void;
}

/** Rows of a list that are dragged up and down to a new place. Escape leaves them where they were. */
export const createRowDrag = ({ list, ids, rowOf, previewClass, onDrop }: RowDragOptions) => {
  const [drag, setDrag] = createSignal<Drag | null>(null);
  const preview = createVerticalDragPreview();
  let stop = (): void => {};
  onCleanup(() => stop());

  const begin = (id: string, press: PointerEvent): void => {
    const source = rowOf(id);
    if (!source) return;
    // Where the rows stood before they made room.
    const scrolledFrom = list().scrollTop;
    const slots = ids().flatMap((slot) => {
      const box = rowOf(slot)?.getBoundingClientRect();
      return box ? [{ id: slot, centre: box.top + box.height / 2 }] : [];
    });
    const stride = slots.length > 1 ? slots[1]!.centre - slots[0]!.centre : source.offsetHeight;
    let y = press.clientY;
    let frame = 0;
    preview.start({ bounds: list(), event: press, source, ...(previewClass !== undefined && { className: previewClass }) });
    setDrag({ id, over: id, stride });

    const aim = (): void => {
      const scrolled = list().scrollTop - scrolledFrom;
      const distance = ({ centre }: { centre: number }): number => Math.abs(centre - scrolled - y);
      const [nearest] = slots.toSorted((one, other) => distance(one) - distance(other));
      if (drag()?.over !== nearest?.id) setDrag({ id, over: nearest?.id ?? id, stride });
    };
    const scroll = (): void => {
      frame = 0;
      const speed = edgeSpeed(y, list().getBoundingClientRect());
      const before = list().scrollTop;
      if (speed !== 0) list().scrollTop = before + speed;
      if (list().scrollTop === before) return;
      aim();
      frame = requestAnimationFrame(scroll);
    };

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
        if (event.pointerId !== press.pointerId) return;
        y = event.clientY;
        preview.move(y);
        aim();
        if (frame === 0) scroll();
      },
      on,
    );
    addEventListener(
      'pointerup',
      (event) => {
        if (event.pointerId !== press.pointerId) return;
        const dropped = drag();
        stop();
        // The row may be a button: its click belongs to the drag.
        const swallow = (click: Event): void => {
          click.preventDefault();
          click.stopImmediatePropagation();
        };
        addEventListener('click', swallow, { capture: true, once: true });
        setTimeout(() => removeEventListener('click', swallow, { capture: true }));
        if (dropped && dropped.over !== dropped.id) onDrop(dropped.id, dropped.over);
      },
      on,
    );
    addEventListener('pointercancel', () => stop(), on);
    addEventListener('blur', (event) => event.target === window && stop(), on);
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
    stride: (): number => drag()?.stride ?? 0,
    stepOf: (id: string): -1 | 0 | 1 => dragStep(ids(), drag()?.id ?? null, drag()?.over ?? null, id),
    press: (id: string, press: PointerEvent): void => {
      if (press.button !== 0 || drag()) return;
      const waiting = new AbortController();
      const on = { signal: waiting.signal };
      addEventListener(
        'pointermove',
        (move) => {
          const isOther = move.pointerId !== press.pointerId;
          if (isOther || Math.hypot(move.clientX - press.clientX, move.clientY - press.clientY) < THRESHOLD) return;
          waiting.abort();
          begin(id, press);
        },
        on,
      );
      addEventListener('pointerup', () => waiting.abort(), on);
      addEventListener('pointercancel', () => waiting.abort(), on);
      stop = () => waiting.abort();
    },
  };
};
