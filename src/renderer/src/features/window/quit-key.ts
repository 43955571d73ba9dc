import { onCleanup } from 'solid-js';
import { appPort } from '../../ports.ts';
import { isMac } from './platform-context.tsx';

/** The key that quits an application everywhere. On macOS the system has it. */
export const listenForQuitKey = (): void => {
  if (isMac) return;
  const quit = (event: KeyboardEvent): void => {
    const { key, ctrlKey, altKey, shiftKey, metaKey, defaultPrevented, repeat } = event;
    if (key.toLowerCase() !== 'q' || !ctrlKey || altKey || shiftKey || metaKey || defaultPrevented || repeat) return;
    event.preventDefault();
    appPort().quitApp().catch(reportError);
  };
  addEventListener('keydown', quit);
  onCleanup(() => removeEventListener('keydown', quit));
};
