import { expect, test } from 'vitest';
import { pageKeysPart } from './page-keys-part.ts';
import type { PageEvent } from './page-scope.ts';

const press = (shortcut: string): PageEvent => {
  const parts = shortcut.split('+');
  const name = parts.at(-1)!;
  const keyCode = { Escape: 27, Left: 37, Delete: 46, F7: 118, F10: 121, F11: 122, F12: 123 }[name] ?? name.charCodeAt(0);
  const [ctrlKey, shiftKey, altKey, metaKey] = ['Ctrl', 'Shift', 'Alt', 'Meta'].map((modifier) => parts.includes(modifier));
  return { keyCode, ctrlKey, shiftKey, altKey, metaKey, isComposing: false } as PageEvent;
};

test.each([
  [
    'Linux and Windows',
    { isMac: false, hasDeveloperTools: false },
    'Ctrl+W Ctrl+Shift+W Ctrl+R F12 Ctrl+Shift+I Shift+Escape F7 Alt+Left Alt+F Ctrl+Shift+Delete',
    'A Escape F11 Shift+F10 Ctrl+C Ctrl+Shift+V Ctrl+Left Ctrl+Delete Ctrl+Alt+Q Left',
  ],
  ['macOS', { isMac: true, hasDeveloperTools: false }, 'Meta+W Meta+R F12', 'Meta+Q Meta+C Ctrl+F Ctrl+N Alt+Left Alt+F'],
  ['a developer', { isMac: false, hasDeveloperTools: true }, 'Ctrl+W F7', 'F12 Ctrl+Shift+I'],
])('the browser hears no shortcut of its own on %s', (_, settings, kept, passed) => {
  const isBrowserKey = pageKeysPart(settings);
  const among = (shortcuts: string) => shortcuts.split(' ').filter((shortcut) => isBrowserKey(press(shortcut)));
  expect(among(`${kept} ${passed}`)).toEqual(kept.split(' '));
});
