import {
  elementScroll,
  measureElement,
  observeElementOffset,
  observeElementRect,
  type Range,
  type Rect,
  type VirtualItem,
  Virtualizer,
} from '@tanstack/solid-virtual';
import { type Accessor, batch, createComputed, createEffect, createSignal, onCleanup, untrack } from 'solid-js';
import { createStore, reconcile } from 'solid-js/store';
import { prefersReducedMotion } from './motion.ts';

/** A smooth scroll that would travel farther than this many views jumps instead. */
export const SMOOTH_SCROLL_SCREENS = 2;

/** Stands in for a view that has no height yet, so that rows are drawn and it can take its height from them. */
const FALLBACK_RECT: Rect = { width: 0, height: 400 };

export interface VirtualRow {
  readonly key: string | number;
  readonly index: number;
  /** Pixels from the top of the scroll content, the scroll margin included. */
  readonly start: number;
  readonly end: number;
  readonly size: number;
  readonly lane: number;
}

export interface ListVirtualizerOptions {
  /** How many rows there are. This and the functions below may read signals. */
  readonly count: Accessor<number>;
  readonly scrollElement: Accessor<HTMLElement | null | undefined>;
  /** What a row is known by when others come or go before it. */
  readonly rowKey: (index: number) => string | number;
  /** The height of a row that was never drawn. */
  readonly estimateSize: (index: number) => number;
  /** How far the list stands below the top of the scroll content. */
  readonly scrollMargin?: Accessor<number>;
  /** Rows drawn beyond each edge of the view. */
  readonly overscan?: number;
  /** "end" keeps the reader's place when rows come in before it, as older messages do. */
  readonly anchorTo?: 'start' | 'end';
  /** Lists of at most so many rows are drawn whole, in document order. */
  readonly staticLimit?: number;
}

export interface ScrollToRowOptions {
  readonly smooth?: boolean;
  readonly align?: 'start' | 'center' | 'end' | 'auto';
}

export interface ListVirtualizer {
  /** The rows to draw now. A row that stays keeps its object, so `For` keeps its element. */
  readonly getVirtualItems: Accessor<readonly VirtualRow[]>;
  /** False when all rows are there, in document order: none needs a place then. */
  readonly isVirtualized: Accessor<boolean>;
  readonly getTotalSize: Accessor<number>;
  /** The heights of what is not drawn, for lists that keep the document's order, such as tables. */
  readonly spaceBefore: Accessor<number>;
  readonly spaceAfter: Accessor<number>;
  readonly scrollMargin: Accessor<number>;
  /** The `ref` of each drawn row, whose `data-index` is its index. */
  readonly measureElement: (row: HTMLElement) => void;
  readonly itemStart: (index: number) => number;
  readonly scrollToIndex: (index: number, options?: ScrollToRowOptions) => void;
  readonly scrollToOffset: (offset: number, options?: Pick<ScrollToRowOptions, 'smooth'>) => void;
}

/** Draws the rows of a long list that can be seen, and knows the height of the rest. */
export const createListVirtualizer = (options: ListVirtualizerOptions): ListVirtualizer => {
  const [rows, setRows] = createStore<VirtualItem[]>([]);
  const [totalSize, setTotalSize] = createSignal(0);
  const [drawn, announceDrawn] = createSignal<void>(undefined, { equals: false });
  const scrollMargin = () => options.scrollMargin?.() ?? 0;
  const isVirtualized = () => options.count() > (options.staticLimit ?? 0);

  /** Set while the view has jumped and the rows beyond its edges are still to come. */
  let jumped = false;
  let lastStart = 0;
  const indexesFrom = (first: number, last: number) => Array.from({ length: last - first + 1 }, (_, place) => first + place);

  const coreOptions = () => {
    const all = !isVirtualized();
    return {
      count: options.count(),
      // A new function each time: the core keeps its layout while this one stays the same.
      getItemKey: (index: number) => options.rowKey(index),
      estimateSize: options.estimateSize,
      scrollMargin: scrollMargin(),
      anchorTo: options.anchorTo ?? ('start' as const),
      getScrollElement: () => options.scrollElement() ?? null,
      initialRect: FALLBACK_RECT,
      scrollToFn: elementScroll,
      observeElementOffset,
      observeElementRect: (instance: Virtualizer<HTMLElement, HTMLElement>, report: (rect: Rect) => void) =>
        observeElementRect(instance, (rect) => report(rect.height > 0 ? rect : FALLBACK_RECT)),
      // Sizes come from the observer, once per frame. Reading one as its row appears would lay out the page each time.
      measureElement: (
        row: HTMLElement,
        entry: ResizeObserverEntry | undefined,
        instance: Virtualizer<HTMLElement, HTMLElement>,
      ) => {
        if (entry) return measureElement(row, entry, instance);
        const index = instance.indexFromElement(row);
        return instance.itemSizeCache.get(options.rowKey(index)) ?? options.estimateSize(index);
      },
      rangeExtractor: ({ startIndex, endIndex, count }: Range) => {
        if (all) return indexesFrom(0, count - 1);
        // While a scroll bar flies, every frame shows other rows: no time for any that cannot be seen.
        jumped = Math.abs(startIndex - lastStart) > endIndex - startIndex;
        lastStart = startIndex;
        const overscan = jumped ? 0 : (options.overscan ?? 4);
        return indexesFrom(Math.max(0, startIndex - overscan), Math.min(count - 1, endIndex + overscan));
      },
      onChange: ({ isScrolling }: { isScrolling: boolean }) => {
        if (jumped && !isScrolling) core.setOptions(untrack(coreOptions));
        publish();
      },
    };
  };

  const core = new Virtualizer<HTMLElement, HTMLElement>(untrack(coreOptions));

  const publish = () =>
    batch(() => {
      // The store writes into what it holds, and the core still needs its own.
      const next = core
        .getVirtualItems()
        .map(({ key, index, start, end, size, lane }) => ({ key, index, start, end, size, lane }));
      setRows(reconcile(next, { key: 'key' }));
      setTotalSize(core.getTotalSize());
      announceDrawn();
    });

  createComputed(() => {
    core.setOptions(coreOptions());
    publish();
  });
  // After the rows are in the page: here the core finds its scroll element and moves it when rows came in above.
  createEffect(() => {
    drawn();
    options.scrollElement();
    untrack(core._willUpdate);
  });
  onCleanup(core._didMount());

  const behaviorFor = (distance: number, smooth: boolean | undefined) => {
    const view = options.scrollElement()?.clientHeight ?? 0;
    return smooth && distance <= view * SMOOTH_SCROLL_SCREENS && !prefersReducedMotion() ? 'smooth' : 'auto';
  };
  const distanceTo = (offset: number) => Math.abs(offset - (options.scrollElement()?.scrollTop ?? 0));

  return {
    getVirtualItems: () => rows as VirtualRow[],
    isVirtualized,
    getTotalSize: totalSize,
    spaceBefore: () => (rows[0] ? rows[0].start - scrollMargin() : 0),
    spaceAfter: () => totalSize() + scrollMargin() - (rows.at(-1)?.end ?? totalSize() + scrollMargin()),
    scrollMargin,
    measureElement: (row) => core.measureElement(row),
    itemStart: (index) => {
      drawn();
      return core.measurementsCache[index]?.start ?? scrollMargin();
    },
    scrollToIndex: (index, { smooth, align = 'auto' } = {}) => {
      const [offset = 0] = core.getOffsetForIndex(index, align) ?? [];
      core.scrollToIndex(index, { align, behavior: behaviorFor(distanceTo(offset), smooth) });
    },
    scrollToOffset: (offset, { smooth } = {}) =>
      core.scrollToOffset(offset, { behavior: behaviorFor(distanceTo(offset), smooth) }),
  };
};
