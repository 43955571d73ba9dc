import { onCleanup } from 'solid-js';

const PROPERTY = '--ui-toast-bottom';
const GAP = 16;

/** Toasts stand above the composer until the calling scope ends: none covers the button that sends. */
export const keepToastsAbove = (composer: HTMLElement): void => {
  const { style } = document.documentElement;
  const measure = (): void => {
    const covered = innerHeight - composer.getBoundingClientRect().top;
    style.setProperty(PROPERTY, `${Math.max(0, covered) + GAP}px`);
  };
  const observer = new ResizeObserver(measure);
  observer.observe(composer);
  addEventListener('resize', measure);
  onCleanup(() => {
    observer.disconnect();
    removeEventListener('resize', measure);
    style.removeProperty(PROPERTY);
  });
};
