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
export interface FilePaste {
  readonly prepare: PasteFiles;
  /** Draws what stands where the files will be. */
  readonly mark: () => HTMLElement;
}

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

/** Null for plain words, which it leaves to the browser. Copying all of the draft takes the files above the text along. */
const copyOf = (
  editor: TextEditor,
  event: ClipboardEvent,
  attachments: readonly AttachmentSummary[],
): readonly AttachmentSummary[] | null => {
  const { start, end } = editor.range;
  const text = editor.text.slice(start, end);
  const named = attachmentReferenceIds(text);
  const copied = text.length === editor.text.length ? attachments : attachments.filter(({ id }) => named.has(id));
  const readable = readableText(text);
  if (!event.clipboardData || text === '' || (copied.length === 0 && readable === text)) return null;
  event.preventDefault();
  const copy = makeCopy(text, copied);
  // At once: a cut takes the files out of the draft.
  for (const { file } of copy.files) file().catch(() => {});
  event.clipboardData.setData('text/plain', readable);
  event.clipboardData.setData('text/html', pageText(copy, readable));
  return copied;
};
export const copySelection = (editor: TextEditor, event: ClipboardEvent, attachments: readonly AttachmentSummary[]): void =>
  void copyOf(editor, event, attachments);

/** Takes every copied file out of the draft, and gives back those that could not be read. */
export const cutSelection = (
  editor: TextEditor,
  event: ClipboardEvent,
  attachments: readonly AttachmentSummary[],
  giveBack: (attachment: AttachmentSummary) => void,
): void => {
  const { start, end } = editor.range;
  if (start === end) return;
  const copied = copyOf(editor, event, attachments);
  if (copied === null) event.clipboardData?.setData('text/plain', editor.text.slice(start, end));
  event.preventDefault();
  // Files above the text go with a token, and so come back with it on undo.
  const named = attachmentReferenceIds(editor.text);
  const above = (copied ?? []).filter(({ id }) => !named.has(id));
  const tokens = above.map(({ id, name }) => ` ${serializeAttachmentReference(name, id)}`).join('');
  if (tokens !== '') editor.edit({ start: end, end, text: tokens, isUnrecorded: true });
  editor.edit({ start, end: end + tokens.length, text: '' });
  for (const attachment of copied ?? []) attachmentFile(attachment).catch(() => giveBack(attachment));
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

const isPicture = (type: string): boolean => type.startsWith('image/');
const pastedFiles = (clipboard: DataTransfer): File[] => {
  if (clipboard.files.length > 0) return [...clipboard.files];
  return [...clipboard.items].flatMap((item) => (item.kind === 'file' ? (item.getAsFile() ?? []) : []));
};

/** The files become attachments first; meanwhile a mark keeps their place, and the person can go on writing, or go elsewhere. */
const pasteWithFiles = async (
  editor: TextEditor,
  { prepare, mark }: FilePaste,
  /** Takes the files into the draft, and answers the text that names them. */
  take: (prepare: PasteFiles) => Promise<string>,
): Promise<void> => {
  const { start, end } = editor.range;
  const selected = editor.text.slice(start, end);
  using from = editor.follow(start);
  using to = editor.follow(end);
  const coming = editor.mark(end, mark());
  let text = '';
  try {
    text = await take(prepare);
  } catch (failure) {
    const { t } = currentText();
    toast.error(t('composer.error.keepAttachments'), { error: failure, fallback: t('error.attachment.unavailable') });
  } finally {
    coming[Symbol.dispose]();
  }
  if (!editor.isShown || text === '') return;
  const isUntouched = editor.text.slice(from.offset, to.offset) === selected;
  const range = { start: from.offset, end: isUntouched ? to.offset : from.offset };
  // The cursor stays with the words that came after.
  const moved = (offset: number): number =>
    offset < range.start ? offset : Math.max(offset, range.end) - range.end + range.start + text.length;
  const { anchor, focus } = editor.selection;
  editor.edit({ ...range, text, select: { anchor: moved(anchor), focus: moved(focus) } });
};

const pasteCopy = (editor: TextEditor, { text, files: copied }: ComposerCopy, paste: FilePaste): void =>
  void pasteWithFiles(editor, paste, async (prepare) => {
    const read = await Promise.allSettled(copied.map(({ file }) => file()));
    const found = copied.filter((_, index) => read[index]?.status === 'fulfilled');
    const given = read.flatMap((one) => (one.status === 'fulfilled' ? one.value : []));
    const attachments = given.length === 0 ? [] : await prepare(given);
    // A file that is gone leaves its name.
    return rewriteAttachmentReferences(text, ({ id }) => {
      const attachment = attachments[found.findIndex(({ attachmentId }) => attachmentId === id)];
      return attachment ? { name: attachment.name, attachmentId: attachment.id } : null;
    });
  });

/** Markup never enters the text, and files never their names. */
export const pasteInto = (editor: TextEditor, clipboard: DataTransfer, paste: FilePaste | undefined): void => {
  const copy = pastedCopy(clipboard);
  const given = pastedFiles(clipboard);
  const text = clipboard.getData('text/plain').replace(/\r\n?/g, '\n');
  // Spreadsheets and the like add a picture of the words.
  const isPictured = text.trim() !== '' && clipboard.getData('text/html') !== '' && given.every(({ type }) => isPicture(type));
  if (copy && copy.files.length === 0) editor.insert(copy.text);
  else if (copy && paste) pasteCopy(editor, copy, paste);
  else if (given.length === 0 || isPictured) {
    if (text !== '') editor.insert(text);
  } else if (paste) {
    void pasteWithFiles(editor, paste, async (prepare) =>
      (await prepare(given)).map(({ id, name }) => `${serializeAttachmentReference(name, id)} `).join(''),
    );
  }
};
