/** Which press of Enter sends what a person writes; every other one begins a new line. */
export type SendShortcut = 'enter' | 'meta-enter' | 'ctrl-enter';

export const isSendKey = (event: KeyboardEvent, shortcut: SendShortcut): boolean => {
  // An input method takes its own Enter, which some report with this old code alone.
  if (event.key !== 'Enter' || event.isComposing || event.keyCode === 229) return false;
  if (shortcut === 'enter') return !event.shiftKey;
  return shortcut === 'meta-enter' ? event.metaKey : event.ctrlKey;
};

/** For `aria-keyshortcuts`. */
export const sendShortcutAriaKey = (shortcut: SendShortcut): string =>
  ({ enter: 'Enter', 'meta-enter': 'Meta+Enter', 'ctrl-enter': 'Control+Enter' })[shortcut];
/** For hints. */
export const sendShortcutHint = (shortcut: SendShortcut): string =>
  ({ enter: '↵', 'meta-enter': '⌘ ↵', 'ctrl-enter': 'Ctrl ↵' })[shortcut];
