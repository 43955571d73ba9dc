import type { FoundRow } from './settings-search.ts';

const MATCH = 'data-search-match';

/** The whole row of its card, if it stands in one. */
const cardRowOf = (element: Element): Element => {
  for (let row: Element | null = element; row; row = row.parentElement) {
    if (row.parentElement?.classList.contains('settings-modal-card')) return row;
  }
  return element;
};

let stopWaiting = (): void => {};

/** Marks the row of a setting and leads the focus there, as soon as the settings and its tab are drawn. */
export const revealRow = ({ anchor, tab }: FoundRow): void => {
  stopWaiting();
  for (const element of document.querySelectorAll(`[${MATCH}]`)) element.removeAttribute(MATCH);
  if (anchor === undefined) return;
  const place = `.settings-modal-tab-panel[data-tab="${CSS.escape(tab.id)}"] [data-settings-row="${CSS.escape(anchor)}"]`;
  const reveal = (): boolean => {
    const found = document.querySelector(`.settings-page ${place}`);
    if (!found) return false;
    const row = cardRowOf(found);
    row.setAttribute(MATCH, '');
    row.scrollIntoView({ block: 'center' });
    row.querySelector<HTMLElement>('button, input, select, [tabindex]')?.focus({ preventScroll: true });
    return true;
  };
  if (reveal()) return;
  // The code of the tab may still be on its way. A row that this computer has no use for never comes.
  const observer = new MutationObserver(() => reveal() && stopWaiting());
  const patience = setTimeout(() => stopWaiting(), 3000);
  stopWaiting = () => {
    observer.disconnect();
    clearTimeout(patience);
  };
  observer.observe(document.body, { childList: true, subtree: true });
};
