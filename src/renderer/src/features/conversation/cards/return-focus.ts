import { onCleanup } from 'solid-js';

const elsewhere = (target: EventTarget | null): target is HTMLElement =>
  target instanceof HTMLElement && !target.closest('[role="dialog"], [role="alertdialog"]');

/**
 * For the ref of a card that goes once it is answered: the focus returns to where the person was before, or to `fallback` when that
 * place is gone too. Who works elsewhere meanwhile is left alone.
 */
export const returnFocus = (card: HTMLElement, fallback: () => void): void => {
  let before: HTMLElement | null = null;
  let isHere = false;
  card.addEventListener('focusin', ({ relatedTarget: from }) => {
    isHere = true;
    if (elsewhere(from) && !card.contains(from)) before = from;
  });
  card.addEventListener('focusout', ({ relatedTarget: to }) => {
    if (elsewhere(to) && !card.contains(to)) isHere = false;
  });
  onCleanup(() => {
    if (!isHere) return;
    // A question that the card had opened gives up the focus a moment later.
    setTimeout(() => {
      const { activeElement } = document;
      if (activeElement && activeElement !== document.body) return;
      if (before?.isConnected) before.focus({ preventScroll: true });
      else fallback();
    }, 10);
  });
};
