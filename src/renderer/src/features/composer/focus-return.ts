const OPEN_SURFACE = '[role="menu"], [role="dialog"], [role="alertdialog"], [role="listbox"][data-expanded]';
const TEXT_ENTRY = 'input, textarea, select, [contenteditable="true"]';

const holdsNothing = (focused: Element | null): boolean =>
  focused === null || focused === document.body || focused === document.documentElement;

/** Whether a field takes the focus as the window becomes active: never from anything that a person is doing. */
export const takesFocusBack = (field: HTMLElement): boolean => {
  const focused = document.activeElement;
  if (!field.isConnected || !field.isContentEditable || field.closest('[inert], [hidden]') || field.contains(focused))
    return false;
  if (document.querySelector(OPEN_SURFACE)) return false;
  const selection = getSelection();
  if (selection && !selection.isCollapsed && !field.contains(selection.anchorNode)) return false;
  return holdsNothing(focused) || !focused?.matches(`${TEXT_ENTRY}, :focus-visible`);
};
