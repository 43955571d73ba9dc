import type { Area, DragSlots, PinSlot } from './drop-target.ts';

/** The shifts that a drag gives to rows do not count: they are transforms. */
const areaIn = (list: HTMLElement, element: HTMLElement): Area => {
  let [top, left] = [0, 0];
  for (let at: Element | null = element; at instanceof HTMLElement && at !== list; at = at.offsetParent) {
    top += at.offsetTop;
    left += at.offsetLeft;
  }
  return { top, left, bottom: top + element.offsetHeight, right: left + element.offsetWidth };
};

export const measureSidebarDragSlots = (list: HTMLElement): DragSlots => {
  const find = (selector: string, within: HTMLElement = list): HTMLElement[] => [
    ...within.querySelectorAll<HTMLElement>(selector),
  ];
  const slotOf = (element: HTMLElement): PinSlot => ({
    id: element.dataset.chatId ?? element.dataset.sectionId ?? '',
    ...areaIn(list, element),
  });
  const isShown = ({ offsetHeight }: HTMLElement): boolean => offsetHeight > 0;
  const [group] = find('.sidebar-pinned');
  return {
    pinned: group ? areaIn(list, group) : null,
    pins: find('[data-pinned-key]').map(slotOf),
    sections: find('[data-section-id]').map(slotOf),
    chats: find('[data-section-id]').flatMap((section) =>
      find('[data-chat-id]', section)
        .filter(isShown)
        .map((row) => ({ ...slotOf(row), sectionId: section.dataset.sectionId ?? '' })),
    ),
  };
};
