import { currentText } from './text.tsx';

/** The old way, which also works while the window has no focus. */
const copyFromField = (text: string): boolean => {
  const focused = document.activeElement;
  const field = document.createElement('textarea');
  field.value = text;
  field.readOnly = true;
  field.style.cssText = 'position: fixed; opacity: 0; pointer-events: none';
  // A dialog keeps the focus inside, so the field stands there too.
  (focused?.closest('[role="dialog"], [role="alertdialog"]') ?? document.body).append(field);
  try {
    field.select();
    return document.execCommand('copy');
  } finally {
    field.remove();
    if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
  }
};

/** Puts text on the clipboard. Fails with a sentence for the person when the system refuses both ways. */
export const writeClipboardText = async (text: string): Promise<void> => {
  try {
    await navigator.clipboard.writeText(text);
  } catch {
    if (!copyFromField(text)) throw new Error(currentText().t('app.clipboard.copyFailed'));
  }
};

/** The first picture that a paste brings. */
export const pastedImageFile = (event: ClipboardEvent): File | undefined =>
  Array.from(event.clipboardData?.files ?? []).find((file) => file.type.startsWith('image/'));
