import { createSignal } from 'solid-js';
import { render } from 'solid-js/web';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import './base.css';
import { DynamicIsland, dynamicIslandStyle, type IslandState } from './dynamic-island.tsx';
import { motionDuration, springKeyframes, springProgress } from './motion.ts';

test('a spring arrives exactly, with or without overshoot', () => {
  const calm = { response: 0.42, dampingFraction: 1 };
  expect(springProgress(0.42, calm)).toBeCloseTo(0.9864, 4);
  const frames = springKeyframes(calm, (progress) => ({ opacity: progress }));
  expect([frames.length, frames[16], frames[32]]).toEqual([
    33,
    { opacity: expect.closeTo(0.8323, 4), offset: 0.5 },
    { opacity: 1, offset: 1 },
  ]);
  const lively = springKeyframes({ response: 0.417, dampingFraction: 0.7 }, (progress) => ({ opacity: progress }));
  expect(Math.max(...lively.map(({ opacity }) => Number(opacity)))).toBeCloseTo(1.031, 2);
});

test.each([
  ['0.3s', 300],
  ['250ms', 250],
  ['80', 80],
  ['0ms', 5],
  ['', 5],
])('a time property of %s reads as %d', (value, expected) => {
  document.documentElement.style.setProperty('--test-time', value);
  expect(motionDuration('--test-time', 5)).toBe(expected);
  document.documentElement.style.removeProperty('--test-time');
});

test('a bar around a notch leaves room on both sides, a floating one takes its own width', () => {
  const notchSize = { width: 200, height: 32 };
  expect(dynamicIslandStyle({ displayMode: 'notch', notchSize })).toBe(
    '--dynamic-island-compact-width: 276px; --dynamic-island-notch-width: 200px; --dynamic-island-notch-height: 32px',
  );
  expect(dynamicIslandStyle({ displayMode: 'island', notchSize })).not.toContain('compact-width');
  expect(dynamicIslandStyle({ displayMode: 'island' })).toBeUndefined();
});

let dispose = () => {};
beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] }));
afterEach(() => {
  vi.useRealTimers();
  dispose();
});

test('the pointer opens the island and closes only what it opened', () => {
  const [state, setState] = createSignal<IslandState>('compact');
  const asked = vi.fn(setState);
  dispose = render(
    () => <DynamicIsland label="Otto" displayMode="island" state={state()} onStateChange={asked} hoverBehavior="expand" />,
    document.body,
  );
  const island = document.querySelector('.dynamic-island') as HTMLElement;
  const pointer = (type: 'enter' | 'leave', thenWait: number) => {
    island.dispatchEvent(new PointerEvent(`pointer${type}`));
    vi.advanceTimersByTime(thenWait);
  };
  pointer('enter', 1000);
  expect(asked).not.toHaveBeenCalled();
  pointer('leave', 1000);
  pointer('enter', 1000);
  expect(asked).toHaveBeenLastCalledWith('expanded', 'hover');
  pointer('leave', 50);
  pointer('enter', 1000);
  expect(state()).toBe('expanded');
  pointer('leave', 1000);
  expect(asked).toHaveBeenLastCalledWith('compact', 'hover-exit');

  asked.mockClear();
  setState('expanded');
  pointer('enter', 1000);
  pointer('leave', 1000);
  expect(asked).not.toHaveBeenCalled();
});
