import { chatVisualPageUrl, isChatVisualMimeType } from '@tevu/contracts/chat-visuals';
import { schemeAddress } from '@tevu/contracts/custom-schemes';
import type { FilePreview } from '@tevu/contracts/file-previews';
import { FILE_PREVIEW_LIMITS } from '@tevu/contracts/input-limits';
import {
  type AttachmentSummary,
  attachmentKind,
  attachmentPreviewKind,
  type FilePreviewKind,
  filePreviewKindForFile,
  mimeTypeForName,
  type WorkspaceDirectory,
} from '@tevu/contracts/ipc-attachments';
import type { FileQuoteTarget } from '@tevu/contracts/message-markers';
import { LOCAL_SERVER_ID } from '@tevu/contracts/servers';
import { decodeText } from '@tevu/contracts/text-encoding';
import { fileReferenceName, withoutLines } from '@tevu/ui/features/message-text/files/file-references.ts';
import type { AttachmentAction, FileTarget } from '@tevu/ui/features/message-text/message-scope.tsx';
import { isVectorType } from '@tevu/ui/features/message-text/pictures/vector-picture.tsx';
import { conversationPort } from '../../../../ports.ts';
import type { AgentChat } from '../../conversations.ts';
import type { AgentChatTarget } from '../../model/chat-target.ts';
import { documentPage } from './document-page.ts';

/** A file or folder that somebody opens from a chat. */
export type ChatFile = FileTarget | { readonly kind: 'attachment'; readonly attachment: AttachmentSummary };

/** What is there to be shown of a file. */
export interface FileContent {
  readonly kind: FilePreviewKind;
  readonly text?: string | undefined;
  /** There is more of the text. */
  readonly isCut?: boolean | undefined;
  /** Where the file is served as the web page that it is. */
  readonly page?: string | undefined;
  /** Of a picture, a sound or a film. */
  readonly address?: string | undefined;
  /** The picture is made of shapes. */
  readonly isVector?: boolean | undefined;
  /** A document as markup. */
  readonly markup?: string | undefined;
  /** Gives back what the content holds. */
  readonly release?: (() => void) | undefined;
}

const shownKinds: ReadonlySet<FilePreviewKind> = new Set(['markdown', 'text', 'image', 'pdf', 'audio', 'video']);
export const canShow = ({ name, mimeType }: AttachmentSummary): boolean => shownKinds.has(filePreviewKindForFile(name, mimeType));

const isTextKind = (kind: FilePreviewKind): boolean => kind === 'text' || kind === 'markdown';

/** A picture may only come from the application or stand in its own address. */
const pictureAddress = (mimeType: string, bytes: Uint8Array): string => `data:${mimeType};base64,${bytes.toBase64()}`;

const contentOf = ({ previewKind: kind, mimeType, bytes, truncated, pageUrl, html }: FilePreview): FileContent => {
  if (kind === 'docx') return { kind, markup: html && documentPage(html) };
  const release = pageUrl === undefined ? undefined : () => void conversationPort().agent.releaseFilePreview(pageUrl);
  if (kind === 'pdf' && pageUrl !== undefined) return { kind, address: pageUrl, release };
  if (!bytes) return { kind: 'none' };
  if (isTextKind(kind)) return { kind, text: decodeText(bytes), isCut: truncated, page: pageUrl, release };
  if (kind === 'image') return { kind, address: pictureAddress(mimeType, bytes), isVector: isVectorType(mimeType) };
  if (kind !== 'audio' && kind !== 'video') return { kind: 'none' };
  const address = URL.createObjectURL(new Blob([bytes.slice()], { type: mimeType }));
  return { kind, address, release: () => URL.revokeObjectURL(address) };
};

const attachmentContent = async ({ name, mimeType, previewUrl }: AttachmentSummary): Promise<FileContent> => {
  const kind = filePreviewKindForFile(name, mimeType);
  if (previewUrl === null || !shownKinds.has(kind)) return { kind: 'none' };
  if (!isTextKind(kind)) return { kind, address: previewUrl, isVector: isVectorType(mimeType) };
  const answer = await fetch(previewUrl, { headers: { range: `bytes=0-${FILE_PREVIEW_LIMITS.textBytes}` } });
  if (!answer.ok) throw new Error(`The file was not served: ${answer.status}`);
  const bytes = new Uint8Array(await answer.arrayBuffer());
  return {
    kind,
    text: decodeText(bytes.subarray(0, FILE_PREVIEW_LIMITS.textBytes)),
    isCut: bytes.length > FILE_PREVIEW_LIMITS.textBytes,
    page: isChatVisualMimeType(mimeType) ? chatVisualPageUrl(previewUrl) : undefined,
  };
};

export const isFolder = (file: ChatFile): file is FileTarget => file.kind === 'workspace' && /[/\\]$/.test(file.path);

/** What the loaded messages of a chat carry. */
export const attachmentsOf = (chat: Pick<AgentChat, 'messages'>): readonly AttachmentSummary[] =>
  chat.messages.flatMap(({ attachments = [] }) => attachments);

interface ReadOptions {
  readonly maxBytes?: number;
  /** The chat wants to draw it, and no person has asked for it. */
  readonly isUnasked?: true;
}

/** The files that the chat with an agent names. */
export const createChatFiles = (
  { serverId, id: agentId }: AgentChatTarget,
  /** Those of the loaded messages. */
  attached: () => readonly AttachmentSummary[],
) => {
  const port = () => conversationPort().agent;
  const attachmentAddress = (id: string): string =>
    serverId === LOCAL_SERVER_ID
      ? schemeAddress('attachment', encodeURIComponent(id))
      : schemeAddress('remoteAttachment', `${encodeURIComponent(serverId)}/${encodeURIComponent(id)}`);

  const folder = (path: string): Promise<WorkspaceDirectory> => port().listWorkspaceDirectory({ agentId, path }, serverId);
  /** Rejects with what the person should read. */
  const read = async (file: ChatFile, { maxBytes, isUnasked }: ReadOptions = {}): Promise<FileContent> => {
    if (file.kind === 'attachment') return attachmentContent(file.attachment);
    const { kind, path } = file;
    const limit = maxBytes === undefined ? {} : { maxBytes };
    return contentOf(
      kind === 'shared'
        ? await port().previewSharedFile({ path, ...limit }, serverId)
        : await port().previewWorkspaceFile({ agentId, path, ...limit, ...(isUnasked && { isUnasked }) }, serverId),
    );
  };
  const act = async (file: ChatFile, action: AttachmentAction): Promise<void> => {
    if (file.kind === 'attachment') return port().openAttachment({ attachmentId: file.attachment.id, action }, serverId);
    if (action === 'copy' || action === 'copy-path') throw new Error('Only attachments are copied.');
    const { kind, path } = file;
    if (kind === 'shared') await port().openSharedFile({ path, action }, serverId);
    else await port().openWorkspaceFile({ agentId, path, action }, serverId);
  };
  /** In place of a file that cannot be shown. Null when there is nothing. */
  const standIn = async (file: FileTarget): Promise<FileContent | WorkspaceDirectory | null> => {
    // Agents often leave out the slash that ends the name of a folder.
    const listed = file.kind === 'workspace' ? await folder(file.path).catch(() => null) : null;
    if (listed !== null) return listed;
    const name = fileReferenceName(withoutLines(file.path));
    const copy = attached().findLast((attachment) => attachment.name === name && canShow(attachment));
    if (copy !== undefined) return attachmentContent(copy);
    if (file.kind !== 'shared' || serverId !== LOCAL_SERVER_ID) return null;
    return act(file, 'reveal').then(
      () => ({ kind: 'none' as const }),
      () => null,
    );
  };

  return {
    read,
    act,
    /** What the person sees who opens it. */
    open: async (file: ChatFile): Promise<FileContent | WorkspaceDirectory> => {
      if (isFolder(file)) return folder(file.path);
      try {
        return await read(file);
      } catch (failure) {
        const shown = file.kind === 'attachment' ? null : await standIn(file).catch(() => null);
        if (shown === null) throw failure;
        return shown;
      }
    },
    /** The file that a passage was quoted from, at that passage. */
    quoted: (quote: FileQuoteTarget): ChatFile => {
      const place = quote.lines ? `#L${quote.lines.start}-L${quote.lines.end}` : '';
      if (quote.source !== 'attachment') return { kind: quote.source, path: quote.path + place };
      const { attachmentId: id, name } = quote;
      const mimeType = mimeTypeForName(name);
      const kinds = { kind: attachmentKind(mimeType), previewKind: attachmentPreviewKind(mimeType) };
      return { kind: 'attachment', attachment: { id, name, size: 0, mimeType, ...kinds, previewUrl: attachmentAddress(id) } };
    },
  };
};
export type ChatFiles = ReturnType<typeof createChatFiles>;
