/**
 * Copying and pasting what a composer holds. The system's clipboard carries words only, so the page keeps the last copy itself,
 * tokens, files and all, and the copied page text names it.
 */
import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import {
  attachmentReferenceIds,
  expandAttachmentReferences,
  expandChatTagReferences,
  rewriteAttachmentReferences,
  serializeAttachmentReference,
} from '@tevu/contracts/message-markers';
import { writeClipboardText } from '@tevu/ui/clipboard.ts';
import { currentText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import type { TextEditor } from './text-editor.ts';

export type PasteFiles = (files: readonly File[]) => Promise<readonly AttachmentSummary[]>;

interface ComposerCopy {
  readonly id: string;
  /** Names every copied file. */
  readonly text: string;
  readonly files: readonly { readonly attachmentId: string; readonly file: () => Promise<File> }[];
}
let lastCopy: ComposerCopy | null = null;

const MARK = 'data-tevu-composer-fragment';

const files = new WeakMap<AttachmentSummary, Promise<File>>();
/** Read once. Where that fails, the next demand tries again. */
export const attachmentFile = (attachment: AttachmentSummary): Promise<File> => {
  const known = files.get(attachment);
  if (known) return known;
  const reading = (async () => {
    const answer = attachment.previewUrl === null ? null : await fetch(attachment.previewUrl).catch(() => null);
    if (!answer?.ok) throw new Error(currentText().t('attachment.previewUnavailable'));
    return new File([await answer.blob()], attachment.name, { type: attachment.mimeType });
  })();
  files.set(attachment, reading);
  reading.catch(() => files.delete(attachment));
  return reading;
};

const makeCopy = (text: string, attachments: readonly AttachmentSummary[]): ComposerCopy => {
  const named = attachmentReferenceIds(text);
  const others = attachments.filter(({ id }) => !named.has(id)).map(({ id, name }) => serializeAttachmentReference(name, id));
  lastCopy = {
    id: crypto.randomUUID(),
    text: [text, ...others].filter((part) => part !== '').join(' '),
    files: attachments.map((attachment) => ({ attachmentId: attachment.id, file: () => attachmentFile(attachment) })),
  };
  return lastCopy;
};
const pageText = (copy: ComposerCopy, readable: string): string => {
  const element = document.createElement('span');
  element.setAttribute(MARK, copy.id);
  element.textContent = readable;
  return element.outerHTML;
};
export const readableText = (text: string): string => expandAttachmentReferences(expandChatTagReferences(text));

/** Leaves plain words to the browser. Copying all of the draft takes the files above the text along. */
export const copySelection = (editor: TextEditor, event: ClipboardEvent, attachments: readonly AttachmentSummary[]): boolean => {
  const { start, end } = editor.range;
  const text = editor.text.slice(start, end);
  const named = attachmentReferenceIds(text);
  const copied = text.length === editor.text.length ? attachments : attachments.filter(({ id }) => named.has(id));
  const readable = readableText(text);
  if (!event.clipboardData || text === '' || (copied.length === 0 && readable === text)) return false;
  event.preventDefault();
  const copy = makeCopy(text, copied);
  // At once: a cut takes the files out of the draft.
  for (const { file } of copy.files) file().catch(() => {});
  event.clipboardData.setData('text/plain', readable);
  event.clipboardData.setData('text/html', pageText(copy, readable));
  return true;
};

export const cutSelection = (editor: TextEditor, event: ClipboardEvent, attachments: readonly AttachmentSummary[]): void => {
  const { start, end } = editor.range;
  if (start === end) return;
  if (!copySelection(editor, event, attachments)) event.clipboardData?.setData('text/plain', editor.text.slice(start, end));
  event.preventDefault();
  editor.edit({ start, end, text: '' });
};

/** Copies a whole message, so that a composer gets it back with its files. */
export const copyMessageWithAttachments = async (
  body: string,
  readable: string,
  attachments: readonly AttachmentSummary[],
): Promise<void> => {
  const copy = makeCopy(body, attachments);
  const blob = (type: string, content: string) => ({ [type]: new Blob([content], { type }) });
  try {
    const item = new ClipboardItem({ ...blob('text/plain', readable), ...blob('text/html', pageText(copy, readable)) });
    await navigator.clipboard.write([item]);
  } catch {
    await writeClipboardText(readable);
  }
};

/** The copy that a paste names. One of another window, or an older one, is pasted as words. */
const pastedCopy = (clipboard: DataTransfer): ComposerCopy | null => {
  const page = clipboard.getData('text/html');
  return lastCopy && page.includes(`${MARK}="${lastCopy.id}"`) ? lastCopy : null;
};

const pastedFiles = (clipboard: DataTransfer): File[] => {
  if (clipboard.files.length > 0) return [...clipboard.files];
  return [...clipboard.items].flatMap((item) => (item.kind === 'file' ? (item.getAsFile() ?? []) : []));
};

/** The files become attachments first; meanwhile the person can go on writing, or go elsewhere. */
const pasteWithFiles = async (
  editor: TextEditor,
  given: readonly Promise<File>[],
  pasteFiles: PasteFiles,
  textWith: (attachments: readonly AttachmentSummary[]) => string,
): Promise<void> => {
  const { start, end } = editor.range;
  const selected = editor.text.slice(start, end);
  using from = editor.follow(start);
  using to = editor.follow(end);
  try {
    const attachments = await pasteFiles(await Promise.all(given));
    if (!editor.isShown || attachments.length === 0) return;
    const isUntouched = editor.text.slice(from.offset, to.offset) === selected;
    editor.edit({ start: isUntouched ? from.offset : to.offset, end: to.offset, text: textWith(attachments) });
  } catch (failure) {
    const { t } = currentText();
    toast.error(t('composer.error.keepAttachments'), { error: failure, fallback: t('error.attachment.unavailable') });
  }
};

const pasteCopy = (editor: TextEditor, { text, files: copied }: ComposerCopy, pasteFiles: PasteFiles): void => {
  const textWith = (attachments: readonly AttachmentSummary[]): string =>
    rewriteAttachmentReferences(text, ({ id }) => {
      const attachment = attachments[copied.findIndex(({ attachmentId }) => attachmentId === id)];
      return attachment ? { name: attachment.name, attachmentId: attachment.id } : null;
    });
  const given = copied.map(({ file }) => file());
  void pasteWithFiles(editor, given, pasteFiles, textWith);
};

/** Markup never enters the text, and files never their names. */
export const pasteInto = (editor: TextEditor, clipboard: DataTransfer, pasteFiles: PasteFiles | undefined): void => {
  const copy = pastedCopy(clipboard);
  const given = pastedFiles(clipboard);
  if (copy && copy.files.length === 0) editor.insert(copy.text);
  else if (copy && pasteFiles) pasteCopy(editor, copy, pasteFiles);
  else if (given.length > 0) {
    const textWith = (attachments: readonly AttachmentSummary[]): string =>
      attachments.map(({ id, name }) => `${serializeAttachmentReference(name, id)} `).join('');
    const ready = given.map((file) => Promise.resolve(file));
    if (pasteFiles) void pasteWithFiles(editor, ready, pasteFiles, textWith);
  } else {
    const text = clipboard.getData('text/plain').replace(/\r\n?/g, '\n');
    if (text !== '') editor.insert(text);
  }
};
