import { onCleanup } from 'solid-js';

/** What is watched begins right before it scrolls into view. */
const margin = '200px';

export interface ScreenWatch {
  readonly onNear: () => void;
  readonly onGone?: () => void;
}
export type WatchNearScreen = (element: Element, watch: ScreenWatch) => void;

/** Tells when elements come near the visible part of the page. One observer serves all that it is given. */
export const createNearScreenWatch = (): WatchNearScreen => {
  const watched = new Map<Element, ScreenWatch>();
  const observer = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) {
        const watch = watched.get(target);
        if (isIntersecting) watch?.onNear();
        else watch?.onGone?.();
      }
    },
    { rootMargin: margin },
  );
  onCleanup(() => observer.disconnect());
  return (element, watch) => {
    watched.set(element, watch);
    observer.observe(element);
    onCleanup(() => {
      observer.unobserve(element);
      watched.delete(element);
    });
  };
};
