import { onCleanup } from 'solid-js';

/** Keeps the cursor in the visible part of a field that scrolls: the browser does so for its own edits only. */
export const createCursorView = (field: () => HTMLElement): (() => void) => {
  let frame = 0;
  const show = (): void => {
    const element = field();
    const { focusNode = null, focusOffset = 0 } = getSelection() ?? {};
    if (document.activeElement !== element || !focusNode || !element.contains(focusNode)) return;
    const range = document.createRange();
    range.setStart(focusNode, focusOffset);
    // On an empty last line only the line break has a place.
    const cursor = range.getClientRects()[0] ?? element.lastElementChild?.getBoundingClientRect();
    if (!cursor?.height) return;
    const { top, bottom } = element.getBoundingClientRect();
    if (cursor.top < top) element.scrollTop -= top - cursor.top;
    else if (cursor.bottom > bottom) element.scrollTop += cursor.bottom - bottom;
  };
  onCleanup(() => cancelAnimationFrame(frame));
  return () => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(show);
  };
};
