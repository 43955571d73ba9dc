/** What can hold the focus and then leave the page with it. */
const surfaces = '[role="menu"], [role="dialog"], [role="alertdialog"]';

const openers = new WeakMap<Element, readonly HTMLElement[]>();

/** An element and, because the menu or dialog around it may close first, whatever opened that. */
const withOpeners = (element: Element | null | undefined): readonly HTMLElement[] => {
  if (!(element instanceof HTMLElement) || element === document.body) return [];
  const surface = element.closest(surfaces);
  return surface ? [element, ...(openers.get(surface) ?? [])] : [element];
};

/**
 * Remembers where the focus stands as a surface opens. `restore` gives it back to the first of those elements that is
 * still there: an item of a menu that has closed since passes it on to the button of that menu.
 */
export const createFocusRestore = () => {
  const focused = withOpeners(document.activeElement);
  let own = focused;
  return {
    /** Ties the memory to the surface, for what opens out of it. A trigger comes first: a press may not have focused it. */
    bind(surface: Element, trigger?: HTMLElement): void {
      own = [...withOpeners(trigger), ...focused];
      openers.set(surface, own);
    },
    restore(): void {
      for (const element of own) {
        if (element.isConnected) element.focus({ preventScroll: true });
        if (document.activeElement === element) return;
      }
    },
  };
};
