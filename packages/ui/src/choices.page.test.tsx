import { createSignal, Show } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, expect, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import './base.css';
import { Combobox } from './combobox.tsx';
import { SearchSelect } from './search-select.tsx';
import { Select, SelectContent, SelectTrigger } from './select.tsx';
import { SeekSlider } from './slider.tsx';
import { SlidingTabs } from './sliding-tabs.tsx';
import { SwitchField } from './switch.tsx';

let dispose = () => {};
afterEach(() => dispose());
const show = (view: Parameters<typeof render>[0]) => {
  dispose = render(view, document.body);
};

/** Drags the real pointer over the page: synthetic events cannot be captured. */
const drag = async (from: Element, distance: number) => {
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth, innerHeight);
  const scale = frame.width / innerWidth;
  const place = from.getBoundingClientRect();
  const send = (type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', x: number) =>
    cdp().send('Input.dispatchMouseEvent', {
      type,
      x: frame.x + (place.x + place.width / 2 + x) * scale,
      y: frame.y + (place.y + place.height / 2) * scale,
      button: 'left',
      buttons: 1,
      clickCount: 1,
    });
  await send('mousePressed', 0);
  for (const part of [0.25, 0.5, 1]) await send('mouseMoved', distance * part);
  await send('mouseReleased', distance);
};

const options = ['Low', 'Medium', 'High'];

test('a select is worked by keyboard alone and gives the focus back', async () => {
  const choose = vi.fn();
  show(() => (
    <Select options={options} defaultValue="Medium" onChange={choose}>
      <SelectTrigger aria-label="Effort" />
      <SelectContent footer={<Show when={false}>Nothing</Show>} />
    </Select>
  ));
  const trigger = page.getByRole('button', { name: 'Effort Medium' });
  await userEvent.tab();
  await userEvent.keyboard('{ArrowDown}');
  await expect.element(page.getByRole('option', { name: 'Medium' })).toHaveFocus();
  expect(document.querySelector('.tevu-select-footer')).toBeNull();
  await userEvent.keyboard('{ArrowDown}{Enter}');
  expect(choose).toHaveBeenLastCalledWith('High');
  await expect.element(page.getByRole('button', { name: 'Effort High' })).toHaveFocus();
  expect(trigger.query()).toBeNull();
});

test('a search select finds an option anywhere in its text and starts afresh each time', async () => {
  const cities = ['São Paulo', 'New York', 'Newcastle'];
  const [city, setCity] = createSignal<string | null>(null);
  show(() => <SearchSelect aria-label="City" options={cities} value={city()} onChange={setCity} label={String} />);
  const trigger = page.getByRole('button', { name: 'City' });
  const search = page.getByRole('combobox');
  await userEvent.click(trigger);
  await expect.element(search).toHaveFocus();
  await userEvent.keyboard('sao p{Enter}');
  expect(city()).toBe('São Paulo');
  await expect.element(trigger).toHaveFocus();
  await userEvent.keyboard('{ArrowDown}');
  await expect.element(search).toHaveFocus();
  await expect.element(page.getByRole('option', { name: 'Newcastle' })).toBeVisible();
  await userEvent.keyboard('new{ArrowDown}{Enter}');
  expect(city()).toBe('Newcastle');
  await expect.element(trigger).toHaveFocus();
  await userEvent.keyboard('{ArrowUp}');
  await expect.element(search).toHaveFocus();
  await userEvent.keyboard('nowhere');
  await expect.element(page.getByText('No matches')).toBeVisible();
  await userEvent.keyboard('{Enter}{Escape}');
  await expect.element(search).not.toBeInTheDocument();
  expect(city()).toBe('Newcastle');
});

test('a switch turns by its words, by key and by dragging, and stays where a short drag lets it go', async () => {
  const [isOn, setOn] = createSignal(false);
  show(() => (
    <>
      <input aria-label="Elsewhere" />
      <SwitchField label="Fast" description="Uses up the plan." size="lg" checked={isOn()} onChange={setOn} />
    </>
  ));
  const control = page.getByRole('switch', { name: 'Fast' });
  await expect.element(control).toHaveAccessibleDescription('Uses up the plan.');
  await userEvent.click(page.getByText('Fast'));
  expect(isOn()).toBe(true);
  (control.element() as HTMLElement).focus();
  await userEvent.keyboard(' ');
  expect(isOn()).toBe(false);
  const track = document.querySelector('.tevu-switch-control') ?? document.body;
  const thumb = document.querySelector<HTMLElement>('.tevu-switch-thumb');
  const restsAt = (place: string) => expect.poll(() => thumb?.style.getPropertyValue('--tevu-switch-position')).toBe(place);
  await drag(track, 16);
  await restsAt('1');
  expect(isOn()).toBe(true);
  await drag(track, -5);
  await restsAt('1');
  expect(isOn()).toBe(true);
});

test('seeking reports while it lasts and ends once; playback reports nothing', async () => {
  const [time, setTime] = createSignal(10);
  const change = vi.fn(setTime);
  const end = vi.fn();
  show(() => (
    <SeekSlider
      value={time()}
      maxValue={100}
      label="Position"
      formatValue={(value) => `${value} s`}
      onChange={change}
      onChangeEnd={end}
    >
      <div style={{ height: '24px' }} />
    </SeekSlider>
  ));
  setTime(20);
  expect(change).not.toHaveBeenCalled();
  const picture = document.querySelector('.tevu-seek-slider-picture') ?? document.body;
  await drag(picture, 100);
  await expect.poll(() => end.mock.calls.length).toBe(1);
  expect(change).toHaveBeenCalled();
  const thumb = page.getByRole('slider', { name: 'Position' });
  (thumb.element() as HTMLElement).focus();
  const before = time();
  await userEvent.keyboard('{ArrowRight}');
  expect([time(), end.mock.calls.length, end.mock.lastCall]).toEqual([before + 1, 2, [before + 1]]);
});

test('the panel of another tab keeps its state, out of reach', async () => {
  show(() => (
    <SlidingTabs.Root defaultValue="a">
      <SlidingTabs.List aria-label="Lists">
        <SlidingTabs.Trigger value="a">Agents</SlidingTabs.Trigger>
        <SlidingTabs.Trigger value="b">Routines</SlidingTabs.Trigger>
      </SlidingTabs.List>
      <SlidingTabs.ContentSlot>
        <SlidingTabs.Content value="a">
          <input aria-label="Filter" />
        </SlidingTabs.Content>
        <SlidingTabs.Content value="b">Two routines</SlidingTabs.Content>
      </SlidingTabs.ContentSlot>
    </SlidingTabs.Root>
  ));
  const filter = page.getByLabelText('Filter');
  await userEvent.type(filter, 'otto');
  await userEvent.click(page.getByRole('tab', { name: 'Agents' }));
  await userEvent.keyboard('{ArrowRight}');
  await expect.element(page.getByRole('tabpanel')).toHaveTextContent('Two routines');
  const input = filter.element() as HTMLInputElement;
  input.focus();
  expect([document.activeElement === input, input.value]).toEqual([false, 'otto']);
});

test('a long list draws what can be seen of it, wherever the keys lead', async () => {
  const drawn = new Set<string>();
  const rows = Array.from({ length: 500 }, (_, index) => `Row ${index}`);
  show(() => (
    <div style={{ height: '300px', display: 'flex' }}>
      <Combobox options={rows} optionTextValue={String} onChange={() => {}}>
        {(row) => {
          drawn.add(row);
          return <b>{row}</b>;
        }}
      </Combobox>
    </div>
  ));
  document.querySelector('input')?.focus();
  await userEvent.keyboard('{ArrowUp}');
  await expect.poll(() => document.querySelector('[data-highlighted] b')?.textContent).toBe('Row 499');
  expect(drawn.has('Row 250')).toBe(false);
});
