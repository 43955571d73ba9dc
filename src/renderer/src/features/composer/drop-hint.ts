/*
 * Follows file drags with listeners on the window and moves one attribute between composers, so
 * that at most one carries it.
 */
import { onCleanup } from 'solid-js';
import type { OpenComposers } from './open-composers.ts';

/** While files are dragged over the page, the composer that would take them shows it. */
export const showDropHint = (open: OpenComposers): void => {
  let shown: HTMLElement | undefined;
  const show = (element: HTMLElement | undefined): void => {
    // dragover fires continuously, so the attribute is touched only when the composer changes.
    if (element === shown) return;
    shown?.removeAttribute('data-takes-files');
    element?.setAttribute('data-takes-files', '');
    shown = element;
  };
  const follow = ({ dataTransfer, target }: DragEvent): void => {
    const hasFiles = dataTransfer?.types.includes('Files') === true;
    show(hasFiles && target instanceof Element ? open.near(target)?.element : undefined);
  };
  // A null relatedTarget means the drag left the page, not just one element for another.
  const leave = ({ relatedTarget }: DragEvent): void => {
    if (relatedTarget === null) show(undefined);
  };
  const end = (): void => show(undefined);

  const gone = new AbortController();
  // Capturing lets the hint follow even where an element stops the event.
  const on = { signal: gone.signal, capture: true };
  addEventListener('dragover', follow, on);
  addEventListener('dragleave', leave, on);
  addEventListener('drop', end, on);
  addEventListener('dragend', end, on);
  onCleanup(() => gone.abort());
};
