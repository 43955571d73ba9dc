import { onCleanup } from 'solid-js';
import { playLeave, takePicture } from './leave-motion.ts';
import { motionDuration, motionEasing, prefersReducedMotion } from './motion.ts';

/**
 * Between neighbouring triggers one panel seems to travel: the panel that closes stays as a picture until the next one
 * opens, which then moves from there to its own place. Kobalte opens a submenu 100 ms after the pointer reached its trigger.
 */
const longestWait = 220;

/** The picture that waits for the next panel of its group. */
let waiting: { picture: HTMLElement; group: Element; timer: number } | undefined;

const stopWaiting = (): HTMLElement | undefined => {
  const picture = waiting?.picture;
  clearTimeout(waiting?.timer);
  waiting = undefined;
  return picture;
};

const dismissWaiting = (): void => {
  const picture = stopWaiting();
  if (picture) playLeave(picture);
};

const travel = (picture: HTMLElement, panel: HTMLElement): void => {
  panel.setAttribute('data-travelling', '');
  const from = picture.getBoundingClientRect();
  const to = panel.getBoundingClientRect();
  const x = to.left - from.left;
  const y = to.top - from.top;
  const timing = {
    duration: motionDuration('--tevu-duration-slow', 200),
    easing: motionEasing('--tevu-ease-sheet', 'ease-out'),
  };
  const width = `${to.width}px`;
  const height = `${to.height}px`;
  // The positioner keeps its final size: a change would make it look for a new place at every frame.
  panel.parentElement?.animate({ width: [width, width], minWidth: [width, width], height: [height, height] }, timing);
  panel.animate(
    {
      translate: [`${-x}px ${-y}px`, '0 0'],
      width: [`${from.width}px`, width],
      minWidth: [`${from.width}px`, width],
      maxWidth: ['none', 'none'],
      height: [`${from.height}px`, height],
      overflow: ['clip', 'clip'],
    },
    timing,
  );
  for (const item of panel.children) {
    const itemWidth = getComputedStyle(item).width;
    item.animate({ opacity: [0, 1], width: [itemWidth, itemWidth] }, timing);
  }
  const place = picture.style.translate.split(' ').map(Number.parseFloat);
  picture.setAttribute('data-travelling', '');
  picture
    .animate(
      { translate: [picture.style.translate, `${(place[0] ?? 0) + x}px ${(place[1] ?? 0) + y}px`], opacity: [1, 0] },
      timing,
    )
    .finished.finally(() => picture.remove())
    .catch(() => {});
};

/** Keeps the items of a panel that closes on its way as they are at this moment. */
const holdItems = (panel: HTMLElement, picture: HTMLElement): void => {
  const copies = picture.children;
  [...panel.children].forEach((item, index) => {
    const { opacity, width } = getComputedStyle(item);
    const copy = copies[index];
    if (copy instanceof HTMLElement) Object.assign(copy.style, { opacity, width });
  });
};

interface MenuMotionOptions {
  /** Where the panel is drawn. */
  readonly host: () => Element;
  /** What opened the panel, and the element whose triggers share one travelling panel. */
  readonly origin: () => { readonly trigger?: Element | undefined; readonly group?: Element | null | undefined };
  /** The triggers of a group, as a selector. */
  readonly triggers: string;
}

/**
 * The motion of a panel that belongs to a trigger. Call it in a component that is disposed together with the panel, and
 * give what it answers the panel's element.
 */
export const createMenuMotion = ({ host, origin, triggers }: MenuMotionOptions): ((panel: HTMLElement) => void) => {
  let panel: HTMLElement | undefined;
  onCleanup(() => {
    if (!panel || prefersReducedMotion()) return;
    if (waiting?.group === panel) dismissWaiting();
    const picture = takePicture(panel, host());
    if (!picture) return;
    if (panel.hasAttribute('data-travelling')) holdItems(panel, picture);
    const { trigger, group } = origin();
    const next = group?.isConnected ? group.querySelector(`:is(${triggers}):hover`) : null;
    if (!group || !next || next === trigger) return playLeave(picture);
    dismissWaiting();
    waiting = { picture, group, timer: window.setTimeout(dismissWaiting, longestWait) };
  });
  return (element) => {
    panel = element;
    // By the next frame the panel has its place, and whatever it replaces has closed.
    requestAnimationFrame(() => {
      const { group } = origin();
      if (!element.isConnected || !group || waiting?.group !== group) return;
      const picture = stopWaiting();
      if (picture) travel(picture, element);
    });
  };
};
