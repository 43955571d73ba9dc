import type { Area, ChatSlot, DragWorld, PinSlot, Slot } from './drop-target.ts';

/** Places inside the list count without the shifts that a drag gives to rows: those are transforms. */
const placeWithin = (element: HTMLElement, list: HTMLElement): { top: number; left: number } => {
  let [top, left] = [0, 0];
  for (let at: Element | null = element; at instanceof HTMLElement && at !== list; at = at.offsetParent) {
    top += at.offsetTop;
    left += at.offsetLeft;
  }
  return { top, left };
};

/** Cheap while nothing else changes the page, so it is asked anew whenever it matters. */
export const measureSidebarDragSlots = (list: HTMLElement, emptyDrop: Element | null): Omit<DragWorld, 'source'> => {
  const area = list.getBoundingClientRect();
  const areaOf = (element: HTMLElement): Area => {
    const place = placeWithin(element, list);
    const top = area.top + place.top - list.scrollTop;
    const left = area.left + place.left;
    return { top, left, bottom: top + element.offsetHeight, right: left + element.offsetWidth };
  };
  const found = (selector: string, within: HTMLElement = list) => [...within.querySelectorAll<HTMLElement>(selector)];
  const slotsOf = (selector: string, within?: HTMLElement): PinSlot[] =>
    found(selector, within).flatMap((element) =>
      element.offsetHeight > 0 ? [{ id: element.dataset.chatId ?? element.dataset.sectionId ?? '', ...areaOf(element) }] : [],
    );

  const group = list.querySelector<HTMLElement>('.sidebar-pinned');
  const sections: Slot[] = slotsOf('[data-section-id]');
  const chats: ChatSlot[] = found('[data-section-id]').flatMap((section) =>
    slotsOf('[data-chat-id]', section).map((slot) => ({ ...slot, sectionId: section.dataset.sectionId ?? '' })),
  );
  return {
    list: area,
    pinned: emptyDrop?.getBoundingClientRect() ?? (group && areaOf(group)),
    pins: slotsOf('[data-pinned-key]'),
    sections,
    chats,
  };
};
