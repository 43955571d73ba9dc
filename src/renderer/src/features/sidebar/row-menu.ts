/** Opens the menu of what the element belongs to, as a right click there would. */
export const openRowMenu = (element: Element): void => {
  const { right, top } = element.getBoundingClientRect();
  element.dispatchEvent(new MouseEvent('contextmenu', { bubbles: true, cancelable: true, clientX: right, clientY: top }));
};

/** The keys that open a menu. */
export const openRowMenuFromKeyboard = (event: KeyboardEvent): void => {
  if (event.key !== 'ContextMenu' && !(event.key === 'F10' && event.shiftKey)) return;
  event.preventDefault();
  openRowMenu(event.target as Element);
};
