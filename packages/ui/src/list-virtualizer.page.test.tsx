import { createSignal, For } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, expect, test, vi } from 'vitest';
import { createListVirtualizer, type ListVirtualizer } from './list-virtualizer.ts';

let dispose = () => {};
afterEach(() => dispose());

/** Counted in frames, in which rows are measured: a busy computer may draw none for a long time. */
const settled = async () => {
  for (let frame = 0; frame < 8; frame += 1) await new Promise(requestAnimationFrame);
};

const showList = async (first: readonly number[], staticLimit = 0) => {
  const [keys, setKeys] = createSignal(first);
  const [scroller, setScroller] = createSignal<HTMLElement>();
  let list!: ListVirtualizer;
  dispose = render(() => {
    list = createListVirtualizer({
      count: () => keys().length,
      scrollElement: scroller,
      rowKey: (index) => keys()[index] ?? -1,
      estimateSize: () => 30,
      anchorTo: 'end',
      staticLimit,
    });
    return (
      <div ref={setScroller} style={{ height: '300px', overflow: 'auto' }}>
        <div style={{ position: 'relative', height: list.isVirtualized() ? `${list.getTotalSize()}px` : 'auto' }}>
          <For each={list.getVirtualItems()}>
            {(row) => (
              <div
                ref={list.measureElement}
                data-index={row.index}
                data-key={row.key}
                style={{
                  ...(list.isVirtualized() ? { position: 'absolute', top: `${row.start}px` } : {}),
                  // No row is as high as it was thought to be.
                  height: `${40 + (Number(row.key) % 7) * 10}px`,
                }}
              />
            )}
          </For>
        </div>
      </div>
    );
  }, document.body);
  await settled();
  const element = scroller() as HTMLElement;
  const row = (key: number) => element.querySelector<HTMLElement>(`[data-key="${key}"]`);
  const topOf = (key: number) => (row(key)?.getBoundingClientRect().top ?? Number.NaN) - element.getBoundingClientRect().top;
  return { list, element, row, topOf, setKeys };
};

const numbers = (from: number, to: number) => Array.from({ length: to - from }, (_, place) => from + place);

test('only what can be seen is drawn, and a far row is reached although no height was known', async () => {
  const { list, element, topOf, row } = await showList(numbers(0, 10_000));
  expect(element.querySelectorAll('[data-key]').length).toBeLessThan(20);
  const scroll = vi.spyOn(element, 'scrollTo');
  list.scrollToIndex(7000, { smooth: true, align: 'start' });
  expect(scroll).toHaveBeenCalledWith(expect.objectContaining({ behavior: 'auto' }));
  await vi.waitFor(() => expect(topOf(7000)).toBeCloseTo(0, 0));
  await settled();
  expect(topOf(7000)).toBeCloseTo(0, 0);
  expect(row(0)).toBeNull();
});

test('rows that come in above leave the reader where they were, on the same elements', async () => {
  const { list, topOf, row, setKeys } = await showList(numbers(1000, 1200));
  list.scrollToIndex(100, { align: 'start' });
  await vi.waitFor(() => expect(topOf(1100)).toBeCloseTo(0, 0));
  await settled();
  const before = row(1102);
  setKeys(numbers(900, 1200));
  await settled();
  expect(topOf(1100)).toBeCloseTo(0, 0);
  expect(row(1102)).toBe(before);
  expect(before?.dataset.index).toBe('202');
});

test('a short list stands whole in document order until it grows', async () => {
  const { list, element, setKeys } = await showList(numbers(0, 30), 50);
  expect(list.isVirtualized()).toBe(false);
  expect(element.querySelectorAll('[data-key]')).toHaveLength(30);
  setKeys(numbers(0, 60));
  await settled();
  expect(list.isVirtualized()).toBe(true);
  expect(element.querySelectorAll('[data-key]').length).toBeLessThan(30);
});
