import { createSignal } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, expect, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { createMessageList, type MessageList as List } from './create-message-list.ts';
import { MessageList } from './message-list.tsx';

interface Row {
  readonly id: string;
  readonly text: string;
}

let dispose = () => {};
afterEach(() => dispose());

const frames = async (count = 3) => {
  for (let frame = 0; frame < count; frame += 1) await new Promise(requestAnimationFrame);
};
/** The last scroll has come to its end. */
const atRest = async (view: HTMLElement) => {
  let place = Number.NaN;
  while (place !== view.scrollTop) {
    place = view.scrollTop;
    await frames(10);
  }
};
/** No row is as high as another. */
const rowsFrom = (from: number, to: number): Row[] =>
  Array.from({ length: to - from }, (_, place) => {
    const number = from + place;
    return { id: `row ${number}`, text: 'Some words. '.repeat(1 + ((Math.abs(number) * 37) % 60)) };
  });

const showChat = async (first: readonly Row[]) => {
  const [rows, setRows] = createSignal(first);
  const [answer, setAnswer] = createSignal('');
  const [activity, setActivity] = createSignal(0);
  const [card, setCard] = createSignal(0);
  let list!: List<Row>;
  dispose = render(() => {
    list = createMessageList({ rows, rowKey: ({ id }) => id });
    return (
      <div style={{ display: 'flex', 'flex-direction': 'column', width: '400px', height: '500px' }}>
        <MessageList
          list={list}
          label="Chat"
          after={<div style={{ height: `${activity()}px` }} />}
          atEnd={<div style={{ height: `${card()}px` }} />}
        >
          {(row) => (
            <p style={{ margin: 0 }} data-row={row.id}>
              {row.id === 'answer' ? answer() : row.text}
            </p>
          )}
        </MessageList>
        <textarea rows={2} style={{ 'field-sizing': 'content' }} />
      </div>
    );
  }, document.body);
  await frames();
  const view = document.querySelector<HTMLElement>('.tevu-message-list')!;
  const row = (id: string) => view.querySelector<HTMLElement>(`[data-row="${id}"]`);
  return {
    list,
    view,
    row,
    setRows,
    setAnswer,
    setActivity,
    setCard,
    /** Below the top of the view. */
    topOf: (id: string) => row(id)!.getBoundingClientRect().top - view.getBoundingClientRect().top,
    /** Above the end of the view. */
    endOf: (id: string) => view.getBoundingClientRect().bottom - row(id)!.getBoundingClientRect().bottom,
    drawn: () => view.querySelectorAll('[data-row]').length,
  };
};

test('an answer that grows stays in view, and moves nothing for a reader who has scrolled back', async () => {
  const chat = await showChat([...rowsFrom(0, 3000), { id: 'answer', text: '' }]);
  expect(chat.drawn()).toBeLessThan(40);
  const write = async (length: number) => {
    chat.setAnswer('Words that come now. '.repeat(length));
    await frames(1);
  };
  for (let length = 1; length < 40; length += 1) {
    await write(length);
    expect(chat.endOf('answer')).toBeCloseTo(0, 0);
  }

  await userEvent.hover(chat.view);
  await userEvent.wheel(chat.view, { delta: { y: -100 } });
  await vi.waitFor(() => expect(chat.list.isFollowing()).toBe(false));
  for (let turn = 0; turn < 20; turn += 1) {
    await userEvent.wheel(chat.view, { delta: { y: -300 } });
    await frames(2);
  }
  await atRest(chat.view);
  const [read] = [...chat.view.querySelectorAll<HTMLElement>('[data-row]')].filter(
    (element) => element.getBoundingClientRect().top > chat.view.getBoundingClientRect().top,
  );
  const { row: id = '' } = read!.dataset;
  const top = chat.topOf(id);
  for (let length = 40; length < 60; length += 1) {
    await write(length);
    expect(chat.topOf(id)).toBeCloseTo(top, 0);
  }
  // Older messages above, newer ones below, and a field that needs another line.
  chat.setRows((rows) => [...rowsFrom(-50, 0), ...rows, ...rowsFrom(3001, 3010)]);
  await frames();
  expect(chat.topOf(id)).toBeCloseTo(top, 0);
  await userEvent.fill(document.querySelector('textarea')!, 'One\ntwo\nthree\nfour\nfive');
  await frames();
  expect(chat.topOf(id)).toBeCloseTo(top, 0);

  chat.list.toEnd(true);
  await vi.waitFor(() => expect(chat.row('row 3009')).not.toBeNull());
  expect(chat.list.isFollowing()).toBe(true);
});

test('a far row is brought into view, and stays there while rows around it take their size', async () => {
  const chat = await showChat(rowsFrom(0, 3000));
  chat.list.show(chat.list.elementOf('row 700')!, () => 120);
  await frames();
  expect(chat.topOf('row 700')).toBeCloseTo(120, 0);
  expect(chat.list.isFollowing()).toBe(false);
  chat.row('row 699')!.style.minHeight = '300px';
  await frames();
  expect(chat.topOf('row 700')).toBeCloseTo(120, 0);
  expect(chat.list.elementOf('row 4000')).toBeNull();
  // Near by, it travels.
  chat.list.show(chat.list.elementOf('row 697')!, () => 0, true);
  await frames(1);
  expect(chat.topOf('row 697')).not.toBeCloseTo(0, 0);
  await vi.waitFor(() => expect(chat.topOf('row 697')).toBeCloseTo(0, 0));
});

test('rows stay where they are when the line below them goes, and new words take its room', async () => {
  const chat = await showChat([...rowsFrom(0, 100), { id: 'answer', text: '' }]);
  chat.setActivity(60);
  await frames();
  const top = chat.topOf('row 99');
  chat.setActivity(0);
  await frames();
  expect(chat.topOf('row 99')).toBeCloseTo(top, 0);
  chat.setAnswer('One line.');
  await frames();
  expect(chat.topOf('row 99')).toBeCloseTo(top, 0);
  chat.setAnswer('Many words. '.repeat(100));
  await frames();
  expect(chat.endOf('answer')).toBeCloseTo(0, 0);
});

test('a card at the end pushes the words up, and they come back when it goes', async () => {
  const chat = await showChat(rowsFrom(0, 100));
  for (const height of [300, 0]) {
    chat.setCard(height);
    await frames();
    expect(chat.endOf('row 99')).toBeCloseTo(height, 0);
  }
});

test('who scrolls faster than rows are drawn comes as far as he scrolled, and no farther', async () => {
  const chat = await showChat(rowsFrom(0, 3000));
  await userEvent.hover(chat.view);
  await userEvent.wheel(chat.view, { delta: { y: -80_000 } });
  chat.setRows((rows) => [...rowsFrom(-50, 0), ...rows]);
  await vi.waitFor(() => expect(chat.view.scrollTop).toBeLessThan(0));
  await atRest(chat.view);
  expect(Math.abs(chat.view.scrollTop + 80_000)).toBeLessThan(1000);
  expect(chat.drawn()).toBeGreaterThan(2);
});
