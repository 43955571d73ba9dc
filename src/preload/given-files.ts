/** Files that a person gives to the page as a whole: dropped anywhere, pasted, or chosen in a marked file field. */
import type { FileImports } from './file-imports.ts';

/** The files of a paste. A picture that was copied out of a program is no file yet, but an item of its own. */
export const clipboardFiles = (clipboard: DataTransfer | null): File[] => {
  if (!clipboard) return [];
  if (clipboard.files.length > 0) return [...clipboard.files];
  return [...clipboard.items]
    .filter(({ kind }) => kind === 'file')
    .flatMap((item) => {
      const file = item.getAsFile();
      return file && (item.type.startsWith('image/') || file.type.startsWith('image/')) ? [file] : [];
    });
};

/** A part of the page that takes files itself prevents the event's default or stops it. */
export const listenForGivenFiles = (page: Window, imports: FileImports): void => {
  const holdsFiles = (event: DragEvent): boolean =>
    !event.defaultPrevented && event.dataTransfer?.types.includes('Files') === true;

  page.addEventListener('dragover', (event) => {
    if (!holdsFiles(event) || !event.dataTransfer) return;
    event.preventDefault();
    event.dataTransfer.dropEffect = imports.isAwaited ? 'copy' : 'none';
  });
  page.addEventListener('drop', (event) => {
    if (!holdsFiles(event)) return;
    // The browser would leave the page and show the file.
    event.preventDefault();
    if (imports.isAwaited) void imports.importFiles([...(event.dataTransfer?.files ?? [])]);
  });
  page.addEventListener('paste', (event) => {
    if (!event.defaultPrevented && imports.isAwaited) void imports.importFiles(clipboardFiles(event.clipboardData));
  });
  page.addEventListener('change', ({ target }) => {
    if (!(target instanceof HTMLInputElement) || target.dataset.tevuAttachmentPicker !== 'true') return;
    void imports.importFiles([...(target.files ?? [])]);
    // So that the same file can be chosen again.
    target.value = '';
  });
};
