/*
 * Draws a list of 10,000 rows of uneven height through the virtualizer, which decides which rows
 * exist. An inner box as tall as the whole list gives the scrollbar its range, and each row is
 * placed in it by its start offset. Rows are measured once drawn, and the data-index tells which
 * row an element belongs to.
 */
import { BotIcon } from '@tevu/ui/icon.tsx';
import { Item, ItemActions, ItemContent, ItemDescription, ItemMedia, ItemTitle } from '@tevu/ui/item.tsx';
import { createListVirtualizer } from '@tevu/ui/list-virtualizer.ts';
import { createSignal, For } from 'solid-js';
import { Specimen } from './frame/specimen.tsx';

/**
 * Four times 87 characters make 348, enough for the longest slice of 319.
 */
const words = 'read the file, changed two lines and ran the tests, which passed after the second try; '.repeat(4);

/** Every row has a height of its own, which nobody knows before it is drawn. */
const lineOf = (index: number) => words.slice(0, 20 + ((index * 37) % 300));

/**
 * The scroll element is a signal because the virtualizer is created before the section exists; the
 * ref fills it in.
 */
export const LongList = (props: { count: number }) => {
  const [scroller, setScroller] = createSignal<HTMLElement>();
  const list = createListVirtualizer({
    count: () => props.count,
    scrollElement: scroller,
    // The index can serve as key because rows are never reordered, inserted or removed in the
    // middle.
    rowKey: (index) => index,
    // A starting guess only: 10,000 rows at 60px come to 600,000px, which measuring then corrects.
    estimateSize: () => 60,
  });
  return (
    <section
      ref={setScroller}
      id="long-list"
      aria-label="Agents"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: its rows hold nothing that the focus could go to.
      tabIndex={0}
      style={{ height: '560px', 'max-width': '520px', overflow: 'auto' }}
    >
      <div style={{ position: 'relative', height: `${list.getTotalSize()}px` }}>
        <For each={list.getVirtualItems()}>
          {(row) => (
            <div
              ref={list.measureElement}
              data-index={row.index}
              style={{ position: 'absolute', top: 0, width: '100%', transform: `translateY(${row.start}px)` }}
            >
              <Item>
                <ItemMedia>
                  <BotIcon />
                </ItemMedia>
                <ItemContent>
                  <ItemTitle>Agent {row.index + 1}</ItemTitle>
                  <ItemDescription>{lineOf(row.index)}</ItemDescription>
                </ItemContent>
                <ItemActions>{row.index % 60} min</ItemActions>
              </Item>
            </div>
          )}
        </For>
      </div>
    </section>
  );
};

export default () => (
  <Specimen title="10,000 rows">
    <LongList count={10_000} />
  </Specimen>
);
