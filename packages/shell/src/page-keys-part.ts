import type { PageEvent } from './page-scope.ts';

export interface PageKeySettings {
  readonly isMac: boolean;
  /** Leaves the keys of the browser's developer tools to it. */
  readonly hasDeveloperTools: boolean;
}

/**
 * Answers whether a key press would make the browser act as a browser. It names what may pass, because the browser has more
 * shortcuts than anybody lists: editing, moving the caret, full screen, and what systems expect of every window. Codes are those
 * that the browser's own shortcuts go by: they follow the keyboard's layout and are Latin on every one. Runs from its own text.
 */
export function pageKeysPart({ isMac, hasDeveloperTools }: PageKeySettings): (event: PageEvent) => boolean {
  const code = (letter: string) => letter.charCodeAt(0);
  const [backspace, enter, space, home, left, right, insert, remove] = [8, 13, 32, 36, 37, 39, 45, 46] as const;
  const keys = { escape: 27, f1: 112, f10: 121, f11: 122, f12: 123, browserBack: 166, browserHome: 172, composing: 229 };
  const isCaretKey = (key: number) => key >= 33 && key <= 40;

  const editing = new Set([...[...'ACVXYZ'].map(code), backspace, enter, space, insert, remove]);
  const editingWithShift = new Set([...[...'VZU'].map(code), backspace, enter, insert]);
  const ofSystem = new Set(isMac ? [...'HMQ'].map(code) : []);
  const developerTools = new Set([...'CIJ'].map(code));

  return (event) => {
    const { keyCode: key, altKey, ctrlKey, metaKey, shiftKey } = event;
    if (event.isComposing || key === keys.composing) return false;
    if (hasDeveloperTools && (key === keys.f12 || (ctrlKey && shiftKey && developerTools.has(key)))) return false;
    if (key >= keys.f1 && key <= keys.f12) return key !== keys.f11 && !(key === keys.f10 && shiftKey);
    if (key === keys.escape) return shiftKey;
    // the keys of a keyboard that are there for browsers
    if (key >= keys.browserBack && key <= keys.browserHome) return true;
    const isCommand = isMac ? metaKey : ctrlKey;
    if (isCommand && !altKey) return !(ofSystem.has(key) || isCaretKey(key) || (shiftKey ? editingWithShift : editing).has(key));
    // with both it is how many keyboards write their third sign
    const opensMenu = altKey && !isCommand && !isMac;
    return opensMenu && (key === left || key === right || key === home || (key >= code('A') && key <= code('Z')));
  };
}

export const pageKeySettings = (hasDeveloperTools: boolean): PageKeySettings => ({
  isMac: process.platform === 'darwin',
  hasDeveloperTools,
});
