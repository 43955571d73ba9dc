/** The keys that lead through the open chats. W by its place, whatever the keyboard writes there. */
export const paneShortcut = (event: KeyboardEvent, mac: boolean): 'close' | 'previous' | 'next' | null => {
  const { altKey, code, ctrlKey, key, metaKey, shiftKey } = event;
  const held = altKey && !shiftKey && (mac ? metaKey && !ctrlKey : ctrlKey && !metaKey);
  if (!held) return null;
  if (code === 'KeyW') return 'close';
  if (key === 'ArrowLeft' || key === 'ArrowUp') return 'previous';
  return key === 'ArrowRight' || key === 'ArrowDown' ? 'next' : null;
};
