import { Switch as KobalteSwitch } from '@kobalte/core/switch';
import { type Accessor, createRenderEffect, onCleanup, untrack } from 'solid-js';
import { prefersReducedMotion } from './motion.ts';

/** The spring constant of the thumb, per second squared. */
export const SWITCH_STIFFNESS = 987;
/** Per second. Together with the stiffness the thumb comes to rest as fast as it can without going too far. */
const damping = 62.8;
/** In seconds: after a hidden window comes back, the spring goes on from where it was. */
const longestStep = 0.032;
const restTolerance = 0.001;

interface SwitchMotionThumbProps {
  readonly checked: Accessor<boolean>;
  /** Where the pointer holds the thumb, from 0 to 1, or nothing when it does not. */
  readonly dragProgress: Accessor<number | undefined>;
}

/** The thumb of a switch: a spring that stretches while it is fast, and follows a drag exactly. */
export const SwitchMotionThumb = (props: SwitchMotionThumbProps) => {
  const isStill = prefersReducedMotion();
  let element: HTMLElement | undefined;
  let position = untrack(props.checked) ? 1 : 0;
  let target = position;
  let velocity = 0;
  let frame: number | undefined;
  let previousTime: number | undefined;

  const paint = (): void => {
    const stretch = Math.min(0.24, Math.abs(velocity) * 0.035);
    element?.style.setProperty('--tevu-switch-position', String(position));
    element?.style.setProperty('--tevu-switch-scale-x', String(1 + stretch));
    element?.style.setProperty('--tevu-switch-scale-y', String(1 - stretch * 0.55));
  };
  const stop = (): void => {
    if (frame !== undefined) cancelAnimationFrame(frame);
    frame = undefined;
    previousTime = undefined;
  };
  const rest = (place: number): void => {
    stop();
    position = place;
    target = place;
    velocity = 0;
    paint();
  };
  const step = (time: number): void => {
    const seconds = Math.min(longestStep, (time - (previousTime ?? time)) / 1000);
    previousTime = time;
    velocity = (velocity + (target - position) * SWITCH_STIFFNESS * seconds) * Math.exp(-damping * seconds);
    position += velocity * seconds;
    if (Math.abs(target - position) < restTolerance && Math.abs(velocity) < restTolerance) {
      rest(target);
    } else {
      paint();
      frame = requestAnimationFrame(step);
    }
  };

  createRenderEffect(() => {
    const held = props.dragProgress();
    const end = props.checked() ? 1 : 0;
    if (held !== undefined) return rest(held);
    target = end;
    if (isStill || !element) rest(end);
    else frame ??= requestAnimationFrame(step);
  });
  onCleanup(stop);

  return (
    <KobalteSwitch.Thumb
      ref={(drawn: HTMLElement) => {
        element = drawn;
        paint();
      }}
      class="tevu-switch-thumb"
      data-slot="switch-thumb"
    />
  );
};
