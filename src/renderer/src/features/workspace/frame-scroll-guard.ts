const FRAMES = '.workspace, .app-frame';

/** The frame never stays scrolled, whatever moved it: a focus, a search, a drag. What is inside it scrolls by itself. */
export const installFrameScrollGuard = (target: Window = window): (() => void) => {
  const page = target.document;
  const hold = ({ target: scrolled }: Event): void => {
    const element = scrolled === page ? page.scrollingElement : (scrolled as Element);
    if (!element || !(element === page.scrollingElement || element.matches(FRAMES))) return;
    if (element.scrollTop !== 0 || element.scrollLeft !== 0) element.scrollTo(0, 0);
  };
  target.addEventListener('scroll', hold, { capture: true });
  return () => target.removeEventListener('scroll', hold, { capture: true });
};
