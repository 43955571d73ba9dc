import { onCleanup } from 'solid-js';

/** About the time in which people press again, or finish a press that they had begun. */
const STILL_MS = 500;

const placeOf = (element: HTMLElement): string => {
  const { x, y, width, height } = element.getBoundingClientRect();
  return [x, y, width, height].map(Math.round).join(' ');
};

/**
 * For the ref of a part whose buttons must not be pressed by accident. Whoever presses just as it comes under the pointer, or is
 * pushed to another place, meant what was there before: such presses do nothing, and don't take the focus. The keyboard needs no
 * guard, as nothing gets the focus by itself.
 */
export const guardPresses = (element: HTMLElement): void => {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let place = '';
  // Says it to screen readers too, and to whatever drives the page.
  const hold = (): void => {
    clearTimeout(timer);
    element.setAttribute('aria-disabled', 'true');
    timer = setTimeout(() => element.removeAttribute('aria-disabled'), STILL_MS);
  };
  const look = (): void => {
    const now = placeOf(element);
    if (now === place) return;
    place = now;
    // Whoever works in it has seen it change.
    if (!element.contains(document.activeElement)) hold();
  };

  /** How the press began decides what it does. */
  let isAccident = false;
  const begin = (event: Event): void => {
    isAccident = element.ariaDisabled === 'true';
    if (isAccident) event.preventDefault();
  };
  const press = (event: MouseEvent): void => {
    if (!isAccident || event.detail === 0) return;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  element.addEventListener('mousedown', begin, true);
  element.addEventListener('click', press, true);

  hold();
  const observer = new ResizeObserver(look);
  // Runs once it stands on the page, with everything around it that could push it.
  queueMicrotask(() => {
    for (let part: Element | null = element; part?.parentElement; part = part.parentElement) {
      for (const neighbour of part.parentElement.children) observer.observe(neighbour);
    }
  });
  onCleanup(() => {
    clearTimeout(timer);
    observer.disconnect();
  });
};
