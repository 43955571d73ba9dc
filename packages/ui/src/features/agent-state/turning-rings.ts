import { onCleanup } from 'solid-js';

/** So many rings turn at once; further ones stand still. */
const TURNING_LIMIT = 12;

const turning = new Set<Element>();
let observer: IntersectionObserver | undefined;

const limitTurning = (): void => {
  let place = 0;
  for (const ring of turning) {
    ring.toggleAttribute('data-still', place >= TURNING_LIMIT);
    place += 1;
  }
};

const follow = (changes: readonly IntersectionObserverEntry[]): void => {
  for (const { target, isIntersecting } of changes) {
    target.toggleAttribute('data-offscreen', !isIntersecting);
    if (isIntersecting && target.matches('.agent-orbit-working')) turning.add(target);
    else turning.delete(target);
  }
  limitTurning();
};

/** A ring that nobody sees does not turn. Ends with the scope that calls it. */
export const pauseWhenOffscreen = (ring: Element): void => {
  if (!('IntersectionObserver' in globalThis)) return;
  observer ??= new IntersectionObserver(follow);
  observer.observe(ring);
  onCleanup(() => {
    observer?.unobserve(ring);
    if (turning.delete(ring)) limitTurning();
  });
};
