/** The key goes to a field. */
export const isWriting = (target: EventTarget | null): boolean =>
  target instanceof HTMLElement && (target.isContentEditable || target.matches('input, textarea, select'));

/** What takes letters for itself, such as to find an entry, or covers the chats. */
const LETTERS_ARE_TAKEN = '[role="dialog"], [role="alertdialog"], [role="menu"], [role="listbox"]';

/** A letter that nothing on the page takes. */
export const isStrayLetter = ({ altKey, ctrlKey, defaultPrevented, key, metaKey, target }: KeyboardEvent): boolean =>
  key.length === 1 &&
  key !== ' ' &&
  !(altKey || ctrlKey || metaKey || defaultPrevented || isWriting(target)) &&
  !(target instanceof Element && target.closest(LETTERS_ARE_TAKEN));
