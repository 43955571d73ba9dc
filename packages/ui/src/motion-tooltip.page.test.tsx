import { createSignal } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import './base.css';
import { MotionTooltip } from './motion-tooltip.tsx';

let dispose = () => {};
afterEach(() => dispose());

const tooltips = () => [...document.querySelectorAll('[role="tooltip"]')];

test('neighbours share one travelling tooltip; a suppressed one closes and stays closed', async () => {
  const [suppressed, setSuppressed] = createSignal(false);
  dispose = render(
    () => (
      <div style={{ display: 'grid', width: '80px', gap: '4px' }}>
        <MotionTooltip content="Home" openDelay={10}>
          <button type="button">H</button>
        </MotionTooltip>
        <MotionTooltip content="All agents of this server" openDelay={10} suppressed={suppressed()}>
          <button type="button">A</button>
        </MotionTooltip>
      </div>
    ),
    document.body,
  );
  await userEvent.hover(page.getByRole('button', { name: 'H' }));
  await expect.element(page.getByRole('tooltip')).toHaveTextContent('Home');
  await userEvent.hover(page.getByRole('button', { name: 'A' }));
  await expect.element(page.getByRole('tooltip')).toHaveTextContent('All agents of this server');
  expect(tooltips()).toHaveLength(1);
  expect(tooltips()[0]).toHaveAttribute('data-travelling');
  setSuppressed(true);
  expect(tooltips()).toHaveLength(0);
  await userEvent.hover(page.getByRole('button', { name: 'H' }));
  await userEvent.hover(page.getByRole('button', { name: 'A' }));
  await vi.waitFor(() => expect(document.querySelectorAll('[data-picture]')).toHaveLength(0));
  expect(tooltips()).toHaveLength(0);
});
