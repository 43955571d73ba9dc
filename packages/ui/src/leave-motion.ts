import { onCleanup } from 'solid-js';

/** A copy of these would be empty, or load its content again. */
const uncopyable = 'iframe, video, audio, canvas, object, embed';

/**
 * An inert likeness of an element, in the same place and with the same scroll positions. Nothing when it cannot be copied.
 * It carries `data-picture`, and none of the ids and states that tie the original to the rest of the page.
 */
export const takePicture = (element: HTMLElement, host: Element): HTMLElement | undefined => {
  if (!element.isConnected || !host.isConnected || element.querySelector(uncopyable)) return undefined;
  const place = element.getBoundingClientRect();
  const originals = [element, ...element.querySelectorAll('*')];
  const picture = element.cloneNode(true) as HTMLElement;
  const copies = [picture, ...picture.querySelectorAll('*')];
  for (const copy of copies) {
    if (copy instanceof SVGElement) continue;
    copy.removeAttribute('id');
    // Radio buttons of one name turn each other off.
    copy.removeAttribute('name');
  }
  for (const name of ['data-expanded', 'data-closed', 'role']) picture.removeAttribute(name);
  picture.setAttribute('data-picture', '');
  picture.setAttribute('aria-hidden', 'true');
  picture.inert = true;
  Object.assign(picture.style, {
    position: 'fixed',
    inset: '0 auto auto 0',
    margin: '0',
    width: `${place.width}px`,
    height: `${place.height}px`,
    maxWidth: 'none',
    maxHeight: 'none',
    translate: '0 0',
    animation: 'none',
  });
  host.append(picture);
  // The host may stand in a frame of its own that fixed positions refer to.
  const drawn = picture.getBoundingClientRect();
  picture.style.translate = `${place.left - drawn.left}px ${place.top - drawn.top}px`;
  picture.style.animation = '';
  originals.forEach((original, index) => {
    if (original.scrollTop || original.scrollLeft)
      copies[index]?.scrollTo({ top: original.scrollTop, left: original.scrollLeft });
  });
  return picture;
};

/** Plays what the stylesheet gives a leaving picture, then takes it away: at once when that is nothing. */
export const playLeave = (picture: HTMLElement): void => {
  picture.setAttribute('data-leaving', '');
  const animations = picture.getAnimations();
  if (animations.length === 0) picture.remove();
  else void Promise.allSettled(animations.map(({ finished }) => finished)).then(() => picture.remove());
};

/**
 * Lets a surface fade out although it leaves the page at once, with the focus and everything that can be pressed. Call it
 * in a component that is disposed together with the surface, and give what it answers the surface's element.
 */
export const createLeaveMotion = (host: () => Element): ((element: HTMLElement) => void) => {
  let surface: HTMLElement | undefined;
  onCleanup(() => {
    const picture = surface && takePicture(surface, host());
    if (picture) playLeave(picture);
  });
  return (element) => {
    surface = element;
  };
};
