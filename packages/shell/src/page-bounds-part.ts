import type { PageEvent, PageScope } from './page-scope.ts';

/**
 * Keeps a page inside its window, as an application's page and not a browser's: what would open a window or lead to another
 * origin is handed to `leave`, and the browser's own shortcuts do nothing. Page code comes first and may handle any of it
 * itself. Answers a function that tells whether the person has just clicked or typed. Runs from its own text, like the bridge's
 * page part.
 */
export function pageBoundsPart(
  isMac: boolean,
  isBrowserKey: (event: PageEvent) => boolean,
  leave: (address: string, userGesture: boolean) => void,
): () => boolean {
  const page = globalThis as unknown as PageScope;

  // the browser's own record of this also counts what the main process does in the page
  const gestureMilliseconds = 5000;
  let lastGesture = Number.NEGATIVE_INFINITY;
  const isUserActive = () => performance.now() - lastGesture < gestureMilliseconds;
  const noteGesture = (event: PageEvent) => {
    if (event.isTrusted) lastGesture = performance.now();
  };
  page.addEventListener('pointerdown', noteGesture, { capture: true });
  page.addEventListener('keydown', noteGesture, { capture: true });

  page.open = (address) => {
    if (address) leave(new URL(address, page.location.href).href, isUserActive());
    return null;
  };

  /** Listens after every listener of the page, however late that was added. */
  const listenLast = (type: string, listener: (event: PageEvent) => void): void => {
    const moveToEnd = () => {
      page.removeEventListener(type, listener);
      page.addEventListener(type, listener);
    };
    page.addEventListener(type, moveToEnd, { capture: true });
  };

  const followLink = (event: PageEvent): void => {
    const anchor = event.composedPath()[0]?.closest?.('a[href]');
    if (event.defaultPrevented || event.button > 1 || !anchor || !URL.canParse(anchor.href)) return;
    const opensWindow =
      event.button === 1 ||
      (isMac ? event.metaKey : event.ctrlKey) ||
      event.shiftKey ||
      !['', '_self', '_top', '_parent'].includes(anchor.target);
    if (!opensWindow && new URL(anchor.href).origin === page.location.origin) return;
    event.preventDefault();
    leave(anchor.href, event.isTrusted);
  };
  listenLast('click', followLink);
  listenLast('auxclick', followLink);

  // what falls where nothing takes it would open in a browser window
  listenLast('dragover', (event) => {
    const [target] = event.composedPath();
    const { dataTransfer } = event;
    const taker = dataTransfer?.types.includes('Files') ? 'input[type=file]' : 'input, textarea, [contenteditable]';
    if (event.defaultPrevented || !dataTransfer || target?.closest?.(taker)) return;
    event.preventDefault();
    dataTransfer.dropEffect = 'none';
  });

  // the browser's own menu offers to search the web and to print; the pages have one for editing
  listenLast('contextmenu', (event) => event.preventDefault());
  listenLast('keydown', (event) => {
    if (isBrowserKey(event)) event.preventDefault();
  });

  return isUserActive;
}
