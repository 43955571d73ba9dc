import type {} from '@vitest/browser-playwright';
import { createSignal } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, expect, test, vi } from 'vitest';
import { cdp, page, userEvent } from 'vitest/browser';
import './base.css';
import { PanelResizer, type PanelResizerProps } from './panel-resizer.tsx';

let dispose = () => {};
afterEach(() => dispose());

const show = (options: Partial<PanelResizerProps> & { start: number; withSnap?: boolean }) => {
  const [width, setWidth] = createSignal(options.start);
  const [compact, setCompact] = createSignal(false);
  const ended = vi.fn(setWidth);
  dispose = render(
    () => (
      <div style={{ display: 'flex', height: '200px', 'padding-left': '200px' }}>
        <div id="panel" />
        <PanelResizer
          label="Resize"
          controls="panel"
          direction="left"
          value={width()}
          defaultValue={280}
          min={128}
          max={400}
          onResize={setWidth}
          onResizeEnd={ended}
          {...(options.withSnap
            ? {
                snap: {
                  compactValue: 88,
                  compact: compact(),
                  collapseThreshold: 110,
                  expandThreshold: 118,
                  onCompactChange: setCompact,
                },
              }
            : {})}
          {...options}
        />
      </div>
    ),
    document.body,
  );
  const handle = page.getByRole('separator', { name: 'Resize' }).element() as HTMLElement;
  return { width, compact, ended, handle };
};

const mouse = async (type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', x: number, button: 'left' | 'right' = 'left') => {
  const frame = window.frameElement?.getBoundingClientRect() ?? new DOMRect(0, 0, innerWidth, innerHeight);
  const scale = frame.width / innerWidth;
  await cdp().send('Input.dispatchMouseEvent', {
    type,
    x: frame.x + x * scale,
    y: frame.y + 100 * scale,
    button,
    buttons: 1,
    clickCount: 1,
  });
};

test('the panel follows the pointer from press to release, and through its compact form', async () => {
  const { width, compact, ended, handle } = show({ start: 200, withSnap: true });
  const x = handle.getBoundingClientRect().x + 4;
  await mouse('mousePressed', x, 'right');
  expect(document.documentElement.className).toBe('');
  await mouse('mousePressed', x);
  expect(document.documentElement).toHaveClass('panel-resizing', 'panel-dragging');
  const steps: [by: number, width: number, compact: boolean][] = [
    [50, 250, false],
    [-88, 128, false],
    [-91, 88, true],
    [-83, 88, true],
    [-82, 128, false],
    [300, 400, false],
    [-150, 88, true],
  ];
  for (const [by, expected, isCompact] of steps) {
    await mouse('mouseMoved', x + by);
    expect([by, width(), compact()]).toEqual([by, expected, isCompact]);
  }
  expect(ended).not.toHaveBeenCalled();
  // The person switches to another window: nothing may stay behind.
  window.dispatchEvent(new Event('blur'));
  expect(ended).toHaveBeenCalledExactlyOnceWith(88);
  expect(document.documentElement.className).toBe('');
  await mouse('mouseMoved', x + 100);
  expect(width()).toBe(88);
  await mouse('mouseReleased', x + 100);
});

test('an arrow moves the handle where it points', async () => {
  const left = show({ start: 200, withSnap: true });
  left.handle.focus();
  await userEvent.keyboard('{ArrowRight}');
  expect(left.ended).toHaveBeenLastCalledWith(216);
  await userEvent.keyboard('{Shift>}{ArrowLeft}{/Shift}');
  expect(left.ended).toHaveBeenLastCalledWith(152);
  await userEvent.keyboard('{ArrowLeft}{ArrowLeft}{ArrowLeft}');
  expect([left.width(), left.compact()]).toEqual([128, true]);
  await userEvent.keyboard('{ArrowRight}');
  expect([left.width(), left.compact()]).toEqual([128, false]);
  await userEvent.keyboard('{End}');
  expect(left.ended).toHaveBeenLastCalledWith(400);
  dispose();

  const right = show({ start: 320, direction: 'right', max: () => 500 });
  right.handle.focus();
  await userEvent.keyboard('{ArrowRight}');
  expect(right.ended).toHaveBeenLastCalledWith(304);
  await userEvent.keyboard('{Home}');
  expect(right.ended).toHaveBeenLastCalledWith(128);
  await userEvent.dblClick(right.handle);
  expect(right.ended).toHaveBeenLastCalledWith(280);
});
