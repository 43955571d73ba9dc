import { prefersReducedMotion } from '../../motion.ts';

export { dragStep as railDragStep } from '../../row-drag.ts';

interface RailItem {
  readonly id: string;
}

/**
 * The entries in the order to draw. `items` come in the built-in order, `saved` holds the ids as the person arranged them. An
 * entry that was added since stands behind its built-in predecessor.
 */
export const orderRailItems = <Item extends RailItem>(
  items: readonly Item[],
  saved?: readonly string[] | null,
): readonly Item[] => {
  if (!saved?.length) return items;
  const places = new Map<string, number>();
  for (const [place, id] of saved.entries()) if (!places.has(id)) places.set(id, place);
  const placeOf = ({ id }: Item): number => places.get(id)!;
  const ordered = items.filter(({ id }) => places.has(id)).sort((one, other) => placeOf(one) - placeOf(other));
  items.forEach((item, place) => {
    if (places.has(item.id)) return;
    ordered.splice(ordered.findLastIndex((other) => items.indexOf(other) < place) + 1, 0, item);
  });
  return ordered;
};

/** The list as it was when the target lies outside it. */
export const moveRailItem = (ids: readonly string[], from: number, to: number): readonly string[] => {
  const id = ids[from];
  return id === undefined || to < 0 || to >= ids.length ? ids : ids.toSpliced(from, 1).toSpliced(to, 0, id);
};

export const sameRailOrder = (one: readonly string[], other: readonly string[]): boolean =>
  one.length === other.length && one.every((id, place) => id === other[place]);

const slotsOf = (list: Element): HTMLElement[] => [...list.querySelectorAll<HTMLElement>('[data-rail-id]')];

/**
 * Remembers where every slot of the list stands. What it returns is called after the order has changed, and lets each slot slide
 * from its former place to the new one.
 */
export const playRailFlip = (list: Element): (() => void) => {
  const tops = new Map(slotsOf(list).map((slot) => [slot.dataset.railId, slot.getBoundingClientRect().top]));
  return () => {
    if (prefersReducedMotion()) return;
    requestAnimationFrame(() => {
      const moved = slotsOf(list).flatMap((slot) => {
        const delta = (tops.get(slot.dataset.railId) ?? Number.NaN) - slot.getBoundingClientRect().top;
        return delta ? [{ slot, delta }] : [];
      });
      for (const { slot, delta } of moved) {
        slot.style.transition = 'none';
        slot.style.transform = `translateY(${delta}px)`;
      }
      requestAnimationFrame(() => {
        for (const { slot } of moved) {
          slot.style.removeProperty('transition');
          slot.style.removeProperty('transform');
        }
      });
    });
  };
};
