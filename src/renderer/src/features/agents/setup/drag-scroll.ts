import { prefersReducedMotion } from '@tevu/ui/motion.ts';
import { onCleanup } from 'solid-js';

/** Pixels that the pointer travels before a press on the row drags it. */
const THRESHOLD = 4;
/** Pixels per millisecond. */
const SPEED = { slowest: 0.02, fastest: 3 };
const FRAME_MS = 1000 / 60;
/** What is left of the speed after one frame. */
const FRICTION = 0.95;

/** Lets a mouse drag a row that scrolls sideways, and the row coast on. A press that dragged it is no click. */
export const dragScroll = (row: HTMLElement): void => {
  let drag: {
    pointer: number;
    startX: number;
    startScroll: number;
    x: number;
    time: number;
    speed: number;
    isDragging: boolean;
  } | null = null;
  let frame = 0;

  const coast = (speed: number): void => {
    let last = performance.now();
    const step = (now: number): void => {
      const elapsed = Math.min(now - last, 2 * FRAME_MS);
      last = now;
      const before = row.scrollLeft;
      row.scrollLeft += speed * elapsed;
      speed *= FRICTION ** (elapsed / FRAME_MS);
      if (Math.abs(row.scrollLeft - before) >= 0.1 && Math.abs(speed) >= SPEED.slowest) frame = requestAnimationFrame(step);
    };
    if (Math.abs(speed) >= SPEED.slowest && !prefersReducedMotion()) frame = requestAnimationFrame(step);
  };

  const press = (event: PointerEvent): void => {
    cancelAnimationFrame(frame);
    if (event.button !== 0 || event.pointerType !== 'mouse') return;
    const { clientX: x, pointerId: pointer, timeStamp: time } = event;
    drag = { pointer, startX: x, startScroll: row.scrollLeft, x, time, speed: 0, isDragging: false };
  };
  const move = (event: PointerEvent): void => {
    if (drag?.pointer !== event.pointerId) return;
    const distance = event.clientX - drag.startX;
    if (!drag.isDragging) {
      if (Math.abs(distance) <= THRESHOLD) return;
      drag.isDragging = true;
      row.setPointerCapture(event.pointerId);
    }
    const sample = (drag.x - event.clientX) / Math.max(1, event.timeStamp - drag.time);
    drag.speed = 0.65 * drag.speed + 0.35 * Math.max(-SPEED.fastest, Math.min(SPEED.fastest, sample));
    drag.x = event.clientX;
    drag.time = event.timeStamp;
    row.scrollLeft = drag.startScroll - distance;
  };
  const release = (event: PointerEvent): void => {
    if (drag?.pointer !== event.pointerId) return;
    const { isDragging, speed } = drag;
    drag = null;
    if (!isDragging) return;
    const swallow = (click: Event): void => click.stopImmediatePropagation();
    row.addEventListener('click', swallow, { capture: true, once: true });
    setTimeout(() => row.removeEventListener('click', swallow, true));
    if (event.type === 'pointerup') coast(speed);
  };
  row.addEventListener('pointerdown', press);
  row.addEventListener('pointermove', move);
  row.addEventListener('pointerup', release);
  row.addEventListener('pointercancel', release);
  onCleanup(() => cancelAnimationFrame(frame));
};
