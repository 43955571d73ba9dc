import { type Accessor, batch, createComputed, createEffect, createMemo, createSignal, on, onCleanup } from 'solid-js';
import { prefersReducedMotion } from '../../motion.ts';
import { type RowStretch, rowsInView, stretchOf } from './row-stretch.ts';

/** Rows are drawn so far beyond each edge of the view, for a reader who scrolls faster than rows are drawn. */
const BEYOND = 600;
/** Of those so many in a frame at each end: a row of a chat can take milliseconds. */
const ROWS_AHEAD = 2;
/** Until a row was drawn. Too little draws a few rows more than needed, too much leaves a gap for a frame. */
const GUESSED_HEIGHT = 100;
/** A reader who comes down so near to the end counts as being there. */
const NEAR_END = 80;
/** So near to the first row or the last one, those beyond are wanted. */
const MORE_WANTED = 1200;
/** In milliseconds. A scroll event so long after the last wheel, touch or key is not the reader's. */
const INPUT_LASTS = 300;
/** In milliseconds. What is brought into view is held there for so long; a later move is somebody's, also without wheel or key. */
const HOLD_LASTS = 3000;
/** A smooth scroll that would travel farther than so many views jumps instead. */
const SMOOTH_VIEWS = 2;
/** So many rows may stay drawn because the reader has words in them selected. */
const MOST_SELECTED_ROWS = 200;

const inputs = ['wheel', 'touchmove', 'keydown', 'pointerdown'] as const;

const isSameList = <Value>(one: readonly Value[], other: readonly Value[]): boolean =>
  one.length === other.length && one.every((value, index) => value === other[index]);

export interface MessageListOptions<Row extends object> {
  /** Oldest first. A row that stays is the same object. */
  readonly rows: Accessor<readonly Row[]>;
  readonly rowKey: (row: Row) => string;
  /** False while newer rows are known to be missing: then nobody follows them. By default the last row is the newest. */
  readonly endsHere?: Accessor<boolean> | undefined;
}

/** Where an element is to stand, in pixels below the top of the view. */
export type Place = (element: DOMRect, view: DOMRect) => number;

/** In the middle. What is higher than the view begins at its top. */
export const centred: Place = (element, view) => Math.max(0, (view.height - element.height) / 2);

/**
 * The rows of a chat, which may be thousands. Its scroll offset counts from the end (see message-list.css). So the browser itself
 * keeps a reader at the end while text grows there, keeps the place of one who reads back, and older rows that come in above move
 * nothing. What is left to do here: which rows are drawn, and whether the reader follows what is written.
 */
export const createMessageList = <Row extends object>({ rows, rowKey, endsHere = () => true }: MessageListOptions<Row>) => {
  const keys = createMemo(() => rows().map(rowKey));
  const heights = new Map<string, number>();
  const elements = new Map<string, HTMLElement>();
  const allHeights = (): number[] => keys().map((key) => heights.get(key) ?? GUESSED_HEIGHT);

  const [drawnRows, setDrawnRows] = createSignal<readonly Row[]>([], { equals: isSameList });
  const [stretch, setStretch] = createSignal<RowStretch>({ first: 0, end: 0, above: 0, below: 0 });
  const [endRoom, setEndRoom] = createSignal(0);
  const [isFollowing, setFollowing] = createSignal(true);
  const [isNearEnd, setNearEnd] = createSignal(true);
  const [wantsOlder, setWantsOlder] = createSignal(false);
  const [wantsNewer, setWantsNewer] = createSignal(false);

  let view: HTMLElement | undefined;
  let content: HTMLElement | undefined;
  let ending: HTMLElement | undefined;
  let last: HTMLElement | undefined;
  let [contentHeight, endingHeight, lastHeight] = [0, 0, 0];
  let distance = 0;
  let lastInput = Number.NEGATIVE_INFINITY;
  let isTravelling = false;
  /** What was brought into view stays where it was put while things around it take their size. */
  let held: { readonly element: HTMLElement; readonly place: Place; readonly until: number } | null = null;

  const isReaderActive = (): boolean => performance.now() - lastInput < INPUT_LASTS;
  const viewHeight = (): number => view?.clientHeight || window.innerHeight;
  const draw = (next: RowStretch): void =>
    batch(() => {
      setStretch(next);
      setDrawnRows(rows().slice(next.first, next.end));
    });
  const stretchInView = (beyond: number): RowStretch =>
    rowsInView(allHeights(), { below: distance - endingHeight - lastHeight - endRoom(), height: viewHeight() }, beyond);
  const isSelecting = (): boolean => {
    const selection = document.getSelection();
    return selection !== null && !selection.isCollapsed && view?.contains(selection.anchorNode) === true;
  };

  /** What can be seen, what is drawn already and wanted still, and a few more rows. */
  const nextStretch = (wanted: RowStretch): RowStretch => {
    const { first, end } = stretchInView(0);
    const drawn = stretch();
    if (isSelecting()) {
      const [top, bottom] = [Math.min(drawn.first, first), Math.max(drawn.end, end)];
      if (bottom - top <= MOST_SELECTED_ROWS) return stretchOf(top, bottom, allHeights());
    }
    const meets = drawn.first <= end && drawn.end >= first;
    const top = meets ? Math.min(first, drawn.first) : first;
    const bottom = meets ? Math.max(end, drawn.end) : end;
    return stretchOf(Math.max(wanted.first, top - ROWS_AHEAD), Math.min(wanted.end, bottom + ROWS_AHEAD), allHeights());
  };

  const isInSight = (): boolean => {
    const [first, last] = [drawnRows()[0], drawnRows().at(-1)].map((row) => row && elements.get(rowKey(row)));
    if (!view || !first || !last) return false;
    const { top, bottom } = view.getBoundingClientRect();
    return first.getBoundingClientRect().top < bottom && last.getBoundingClientRect().bottom > top;
  };
  /**
   * The browser keeps what it sees in its place. A reader who is faster than the rows are drawn sees none: then it would hold on to
   * the beginning of the chat, and whatever takes its size there would carry the reader away. Call it before a change, and what it
   * answers after it.
   */
  const keepFastReader = (): (() => void) => {
    const top = view && !isInSight() ? view.scrollTop : null;
    return () => {
      if (view && top !== null && view.scrollTop !== top) view.scrollTop = top;
    };
  };

  let frame = 0;
  /**
   * In a frame, and never before it: while the wheel turns, the browser moves the view by itself. A page that was laid out anew
   * between two frames it would take for the old one, and the reader would jump as far as the rows above have grown.
   */
  const updateSoon = (): void => {
    frame ||= requestAnimationFrame(() => {
      frame = 0;
      update();
    });
  };
  const update = (): void => {
    if (!view) return;
    distance = -view.scrollTop;
    // Read before anything changes, so that the page is laid out once.
    const toStart = view.scrollHeight - view.clientHeight - distance;
    // The view stands where it does because of the real heights, so they must be known.
    for (const [key, row] of elements) if (!heights.has(key)) heights.set(key, row.getBoundingClientRect().height);
    const wanted = stretchInView(BEYOND);
    const next = nextStretch(wanted);
    const keep = keepFastReader();
    draw(next);
    keep();
    if (next.first > wanted.first || next.end < wanted.end) updateSoon();
    setNearEnd(distance <= NEAR_END);
    setWantsOlder(toStart < MORE_WANTED);
    setWantsNewer(!endsHere() && distance < MORE_WANTED);
  };

  const scrollTo = (top: number, isSmooth: boolean): void => {
    if (!view) return;
    const way = Math.abs(top - view.scrollTop);
    isTravelling = isSmooth && way >= 1 && way <= view.clientHeight * SMOOTH_VIEWS && !prefersReducedMotion();
    view.scrollTo({ top, behavior: isTravelling ? 'smooth' : 'instant' });
  };
  const put = (element: HTMLElement, place: Place, isSmooth = false): void => {
    if (!view) return;
    const [box, frame] = [element.getBoundingClientRect(), view.getBoundingClientRect()];
    const way = box.top - frame.top - place(box, frame);
    if (Math.abs(way) >= 1) scrollTo(view.scrollTop + way, isSmooth);
  };
  /** Only at the very end the browser lets new rows push the others up. */
  const leaveEnd = (): void => {
    if (view?.scrollTop === 0) view.scrollTop = -1;
  };
  /** Whatever changed its height must not have moved the reader. */
  const settle = (): void => {
    if (!view || isTravelling) return;
    if (held && performance.now() > held.until) held = null;
    if (held) put(held.element, held.place);
    else if (!endsHere()) leaveEnd();
    // A key that leads up takes some frames to do so.
    else if (isFollowing() && view.scrollTop !== 0 && !isReaderActive()) view.scrollTop = 0;
  };

  let keepAfterChange = (): void => {};
  createComputed(
    on(rows, (list) => {
      keepAfterChange = keepFastReader();
      // Who reads back keeps the rows before his eyes.
      const isDrawn = new Set(isFollowing() ? [] : drawnRows());
      const first = list.findIndex((row) => isDrawn.has(row));
      const last = list.findLastIndex((row) => isDrawn.has(row));
      draw(first === -1 ? stretchInView(0) : stretchOf(first, last + 1, allHeights()));
    }),
  );
  createEffect(
    on(rows, () => {
      keepAfterChange();
      updateSoon();
    }),
  );

  const followReader = (): void => {
    if (!view) return;
    const before = distance;
    distance = -view.scrollTop;
    // Away from the end only a reader moves. Farther up the offset also grows with what is written below.
    const isReader = before === 0 || isReaderActive();
    if (!endsHere()) leaveEnd();
    else if (distance > before && isReader && !isTravelling) setFollowing(false);
    else if (distance < before && distance <= NEAR_END && held === null) setFollowing(true);
    // The frame that tells of the scroll has its callbacks still to run.
    updateSoon();
  };
  const noteInput = (): void => {
    lastInput = performance.now();
    isTravelling = false;
    held = null;
  };
  const arrive = (): void => {
    isTravelling = false;
    settle();
  };

  /** When what stands below the rows shrinks, they stay where they are: the next words take the room. */
  const keepRoom = (): void => {
    const height = content?.offsetHeight ?? 0;
    const ended = ending?.offsetHeight ?? 0;
    const [growth, shrinkage] = [height - contentHeight, endingHeight - ended];
    contentHeight = height;
    endingHeight = ended;
    lastHeight = last?.offsetHeight ?? 0;
    const room = growth < 0 ? endRoom() + Math.min(-growth, Math.max(0, shrinkage)) : Math.max(0, endRoom() - growth);
    setEndRoom(isFollowing() && height > viewHeight() ? room : 0);
  };

  const sizes = new ResizeObserver((entries) => {
    for (const { target, borderBoxSize } of entries) {
      const { rowKey: key } = (target as HTMLElement).dataset;
      if (key !== undefined && target.isConnected) heights.set(key, borderBoxSize[0]!.blockSize);
    }
    keepRoom();
    settle();
    // Rows that were drawn in here would be measured a frame later, and the browser complains about that.
    updateSoon();
  });
  onCleanup(() => {
    sizes.disconnect();
    cancelAnimationFrame(frame);
  });

  return {
    drawnRows,
    /** The rows that are drawn, and the room that all others take. */
    stretch,
    endRoom,
    /** The reader sees what is written as it comes. */
    isFollowing,
    isNearEnd,
    /** The reader comes near to the first row. */
    wantsOlder,
    /** The reader comes near to the last row, which is not the newest. */
    wantsNewer,

    /** Takes the element that scrolls, what it holds, and the two that stand in there below the last row. */
    bind: (elements: Readonly<Record<'view' | 'content' | 'ending' | 'last', HTMLElement>>): void => {
      ({ view, content, ending, last } = elements);
      view.addEventListener('scroll', followReader, { passive: true });
      view.addEventListener('scrollend', arrive);
      for (const input of inputs) view.addEventListener(input, noteInput, { passive: true, capture: true });
      for (const element of [view, content, ending, last]) sizes.observe(element);
    },
    bindRow: (element: HTMLElement, row: Row): void => {
      const key = rowKey(row);
      element.dataset.rowKey = key;
      elements.set(key, element);
      sizes.observe(element);
      onCleanup(() => {
        sizes.unobserve(element);
        if (elements.get(key) === element) elements.delete(key);
        if (element.contains(document.activeElement)) view?.focus({ preventScroll: true });
      });
    },

    /** How high each row is, as far as that is known. It changes with every row that is drawn: ask when you need it. */
    heightsOfRows: allHeights,
    /**
     * The element of a row, which is drawn if need be: then bring something in it into view. Null when there is no such row. An
     * effect cannot call it: what it changes is drawn after it.
     */
    elementOf: (key: string): HTMLElement | null => {
      const index = keys().indexOf(key);
      if (index !== -1 && !elements.has(key)) {
        setFollowing(false);
        const all = allHeights();
        const below = stretchOf(index, index + 1, all).below - viewHeight() / 2;
        draw(rowsInView(all, { below, height: viewHeight() }, 0));
      }
      return elements.get(key) ?? null;
    },
    /** Brings an element into view. It stays there until the reader moves. */
    show: (element: HTMLElement, place: Place = centred, isSmooth = false): void => {
      setFollowing(false);
      held = { element, place, until: performance.now() + HOLD_LASTS };
      put(element, place, isSmooth);
      update();
    },
    toEnd: (isSmooth = false): void => {
      held = null;
      setFollowing(true);
      scrollTo(0, isSmooth);
      if (!isTravelling) {
        // The others follow within the frame, once it is known how high these are.
        const end = keys().length;
        draw(stretchOf(Math.max(0, end - ROWS_AHEAD), end, allHeights()));
      }
      updateSoon();
    },
  };
};

export type MessageList<Row extends object> = ReturnType<typeof createMessageList<Row>>;
