import { createSignal } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { Alert, type AlertTone } from './alert.tsx';
import './base.css';
import { documentColorScheme } from './document-color-scheme.ts';
import { FailureObserverProvider } from './failure-report.ts';
import { installPointerFocusGuard } from './pointer-focus.ts';
import { createScrollFades } from './scroll-fades.ts';
import { UserAvatar, userInitials } from './user-avatar.tsx';

const scheme = 'data-tevu-color-scheme';

let dispose = () => {};
afterEach(() => {
  dispose();
  document.documentElement.removeAttribute(scheme);
});
const show = (view: Parameters<typeof render>[0]) => {
  dispose = render(view, document.body);
};

test('a dark surface in the light scheme looks as it does in the dark one', () => {
  show(() => <div data-tevu-surface="dark" data-testid="surface" />);
  const tokens = [...document.documentElement.computedStyleMap().keys()].filter((name) => name.startsWith('--tevu-'));
  const read = (element: Element) => {
    const style = getComputedStyle(element);
    return Object.fromEntries(tokens.map((name) => [name, style.getPropertyValue(name)]));
  };
  const dark = read(document.documentElement);
  expect(tokens.length).toBeGreaterThan(340);
  document.documentElement.setAttribute(scheme, 'light');
  expect(read(document.documentElement)['--tevu-accent']).toBe('#141414');
  expect(read(page.getByTestId('surface').element())).toEqual(dark);
});

test('the scheme that code reads follows the document', async () => {
  show(() => <p>{documentColorScheme()}</p>);
  await expect.element(document.body).toHaveTextContent('dark');
  document.documentElement.setAttribute(scheme, 'light');
  await expect.element(document.body).toHaveTextContent('light');
  document.documentElement.setAttribute(scheme, 'sepia');
  await expect.element(document.body).toHaveTextContent('dark');
});

test('a banner reports a failure each time its tone turns to one', () => {
  const observe = vi.fn();
  const [tone, setTone] = createSignal<AlertTone>('success');
  show(() => (
    <FailureObserverProvider value={observe}>
      <Alert tone={tone()} />
      <Alert tone="danger" report={false} />
    </FailureObserverProvider>
  ));
  for (const next of ['warning', 'warning', 'danger', 'neutral'] as const) setTone(next);
  const report = { operation: 'other', source: 'system', cause_code: 'unknown', presentation: 'banner' };
  expect(observe.mock.calls).toEqual([[{ ...report, severity: 'warning' }], [{ ...report, severity: 'error' }]]);
});

test.each([
  ['Tomás Brandt', '', 'TB'],
  ['Анна Мария Петрова', '', 'АП'],
  ['  otto ', 'x@example.com', 'O'],
  ['', 'mara@example.com', 'M'],
  ['', '', ''],
])('initials of "%s" and "%s" are "%s"', (name, email, initials) => {
  expect(userInitials({ name, email })).toBe(initials);
});

test('a photo that does not load gives way to initials, and a new one gets its chance', async () => {
  const [avatarUrl, setAvatarUrl] = createSignal('data:image/png;base64,AAAA');
  show(() => <UserAvatar user={{ name: 'Mara Lind', email: '', avatarUrl: avatarUrl() }} />);
  const avatar = page.getByRole('img', { name: 'Mara Lind' });
  await expect.element(avatar).toHaveTextContent('ML');
  setAvatarUrl('data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1"/>');
  await expect.poll(() => avatar.element().querySelector('img')?.naturalWidth).toBe(1);
});

test('after a press, focus that code moves shows no ring until a plain key', async () => {
  const remove = installPointerFocusGuard();
  expect(installPointerFocusGuard()).toBe(remove);
  show(() => (
    <>
      <button type="button">Menu</button>
      <button type="button">Item</button>
      <input aria-label="Name" />
    </>
  ));
  const item = page.getByRole('button', { name: 'Item' }).element() as HTMLElement;
  const name = page.getByLabelText('Name').element() as HTMLElement;
  const showsRing = (element: HTMLElement) => {
    element.blur();
    element.focus();
    return element.matches(':focus-visible');
  };
  await userEvent.click(page.getByRole('button', { name: 'Menu' }));
  await userEvent.keyboard('{Shift}{Control>}c{/Control}');
  expect([showsRing(item), showsRing(name)]).toEqual([false, true]);
  await userEvent.keyboard('{ArrowDown}');
  expect(showsRing(item)).toBe(true);
  remove();
  expect(HTMLElement.prototype.focus.toString()).toContain('native code');
});

test('a list fades at the edges behind which there is more', async () => {
  const fades = createScrollFades();
  const [height, setHeight] = createSignal(50);
  show(() => (
    <div ref={fades.bind} style={{ height: '100px', overflow: 'auto' }} classList={fades.classes()} onScroll={fades.measure}>
      <div ref={fades.watch} style={{ height: `${height()}px` }} />
    </div>
  ));
  const list = document.body.querySelector('div') ?? document.body;
  const faded = () => ['top', 'bottom'].filter((edge) => list.classList.contains(`tevu-scroll-fade-${edge}`));
  expect(faded()).toEqual([]);
  setHeight(300);
  await expect.poll(faded).toEqual(['bottom']);
  list.scrollTop = 50;
  await expect.poll(faded).toEqual(['top', 'bottom']);
  list.scrollTop = 200;
  await expect.poll(faded).toEqual(['top']);
  fades.stop();
});
