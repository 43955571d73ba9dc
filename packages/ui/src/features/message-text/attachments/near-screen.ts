import { onCleanup } from 'solid-js';

/** Pictures begin to load right before they scroll into view. */
const margin = '200px';

interface Watch {
  readonly onNear: () => void;
  readonly onGone: () => void;
}

/** Tells when elements come near the visible part of the page. One observer serves all that it is given. */
export const createNearScreenWatch = (): ((element: Element, watch: Watch) => void) => {
  const watched = new Map<Element, Watch>();
  const observer = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) {
        const watch = watched.get(target);
        if (isIntersecting) watch?.onNear();
        else watch?.onGone();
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
