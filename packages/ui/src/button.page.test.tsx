import { createSignal } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import './base.css';
import { Button } from './button.tsx';
import { CopyButton } from './copy-button.tsx';
import { PlusIcon } from './icon.tsx';
import { IconButton } from './icon-button.tsx';
import { DropdownMenu } from './menu.tsx';

let dispose = () => {};
afterEach(() => dispose());
const show = (view: Parameters<typeof render>[0]) => {
  dispose = render(view, document.body);
};

test('a loading button keeps the focus and its size and ignores pointer and keys until it is done', async () => {
  const [isLoading, setLoading] = createSignal(false);
  const press = vi.fn();
  show(() => (
    <Button loading={isLoading()} onClick={press}>
      Save
    </Button>
  ));
  const button = page.getByRole('button', { name: 'Save' });
  const element = button.element() as HTMLElement;
  await document.fonts.ready;
  const width = element.offsetWidth;
  element.focus();
  setLoading(true);
  await userEvent.keyboard('{Enter} ');
  await userEvent.click(button, { force: true });
  expect(press).not.toHaveBeenCalled();
  expect(document.activeElement).toBe(element);
  expect(element.offsetWidth).toBe(width);
  await expect.element(button).toHaveAttribute('aria-busy', 'true');
  setLoading(false);
  await userEvent.keyboard('{Enter}');
  expect(press).toHaveBeenCalledOnce();
});

test.each([
  { as: undefined, native: true, aria: null },
  { as: 'a', native: false, aria: 'true' },
])('switched off, drawn as $as, it says so in the way of its element', ({ as, native, aria }) => {
  show(() => (
    <Button as={as} href={as && '#'} disabled data-testid="button">
      Open
    </Button>
  ));
  const element = page.getByTestId('button').element();
  expect([element.hasAttribute('disabled'), element.getAttribute('aria-disabled')]).toEqual([native, aria]);
});

test('an icon button names itself on hover and on focus by keyboard, not after a press', async () => {
  show(() => (
    <>
      <input aria-label="Before" />
      <IconButton label="Add" tooltip="Add an agent">
        <PlusIcon />
      </IconButton>
    </>
  ));
  const button = page.getByRole('button', { name: 'Add' });
  const tooltip = page.getByRole('tooltip');
  await userEvent.hover(button);
  await expect.element(tooltip).toHaveTextContent('Add an agent');
  await expect.element(button).toHaveAccessibleDescription('Add an agent');
  await userEvent.click(button);
  await expect.element(tooltip).not.toBeInTheDocument();
  await userEvent.click(page.getByLabelText('Before'));
  await userEvent.tab();
  await expect.element(tooltip).toBeVisible();
  await userEvent.keyboard('{Escape}');
  await expect.element(tooltip).not.toBeInTheDocument();
});

test('copying says so, and a refusal reaches the caller', async () => {
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue();
  const refuse = vi.fn();
  show(() => <CopyButton value="network/fetch" onCopyError={refuse} />);
  await userEvent.click(page.getByRole('button', { name: 'Copy' }));
  expect(write).toHaveBeenCalledExactlyOnceWith('network/fetch');
  await expect.element(page.getByText('Copied', { exact: true }).first()).toBeVisible();
  write.mockRejectedValue(new Error('refused'));
  vi.spyOn(document, 'execCommand').mockReturnValue(false);
  await userEvent.click(page.getByRole('button'));
  await expect.poll(() => refuse.mock.calls.length).toBe(1);
});

test('an icon button can open a menu, named by itself and lit while it is open', async () => {
  show(() => (
    <DropdownMenu>
      <DropdownMenu.Trigger as={IconButton} label="More">
        <PlusIcon />
      </DropdownMenu.Trigger>
      <DropdownMenu.Content>
        <DropdownMenu.Item>Rename</DropdownMenu.Item>
      </DropdownMenu.Content>
    </DropdownMenu>
  ));
  const button = page.getByRole('button', { name: 'More' });
  await userEvent.click(button);
  await expect.element(page.getByRole('menu', { name: 'More' })).toBeVisible();
  expect(page.getByRole('tooltip').query()).toBeNull();
  await userEvent.keyboard('{Escape}');
  await expect.element(button).toHaveFocus();
});
