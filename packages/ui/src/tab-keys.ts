const STEPS: Readonly<Record<'horizontal' | 'vertical', Readonly<Record<string, number>>>> = {
  horizontal: { ArrowLeft: -1, ArrowRight: 1 },
  vertical: { ArrowUp: -1, ArrowDown: 1 },
};

/**
 * For the `keydown` of a list of tabs that a page draws itself: the arrow keys, Home and End focus another tab and press it. The
 * list goes round at its ends. Only one tab, the selected or else the first, may have the tab index 0.
 */
export const followTabKeys = (event: KeyboardEvent, orientation: 'horizontal' | 'vertical'): void => {
  if (event.altKey || event.ctrlKey || event.metaKey || event.shiftKey || event.defaultPrevented) return;
  const tabs = [...(event.currentTarget as HTMLElement).querySelectorAll<HTMLElement>('[role="tab"]')];
  const place = tabs.indexOf(event.target as HTMLElement);
  if (place === -1) return;
  const step = STEPS[orientation][event.key];
  const next = { Home: 0, End: tabs.length - 1 }[event.key] ?? (step === undefined ? undefined : place + step);
  if (next === undefined) return;
  event.preventDefault();
  const tab = tabs.at(next % tabs.length);
  tab?.click();
  tab?.focus();
};
