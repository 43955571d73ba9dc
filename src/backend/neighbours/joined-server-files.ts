import type { AttachmentSummary, AttachmentSupport, WorkspaceDirectory } from '@tevu/contracts/ipc-attachments';
import { sourceText } from '@tevu/i18n/source-text';
import type { FileData } from '../mailbox/mailbox-files.ts';

export interface RemoteFile {
  readonly name: string;
  readonly bytes: Uint8Array;
}

/** The files of the servers that the person joined. Everything rejects when the server cannot be reached. */
export interface JoinedServerFiles {
  /** What the server takes as attachments. */
  support(serverId: string): AttachmentSupport;
  upload(serverId: string, file: FileData): Promise<AttachmentSummary>;
  discardDraft(serverId: string, attachmentId: string): Promise<void>;
  download(serverId: string, attachmentId: string): Promise<RemoteFile>;
  workspaceFile(serverId: string, file: { readonly agentId: string; readonly path: string }): Promise<RemoteFile>;
  workspaceDirectory(serverId: string, folder: { readonly agentId: string; readonly path: string }): Promise<WorkspaceDirectory>;
  sharedFile(serverId: string, path: string): Promise<RemoteFile>;
}

const refuse = (): never => {
  throw new Error(sourceText('error.remote.hostOffline'));
};

/** No server is joined yet. */
export const noJoinedServerFiles: JoinedServerFiles = {
  support: refuse,
  upload: refuse,
  discardDraft: refuse,
  download: refuse,
  workspaceFile: refuse,
  workspaceDirectory: refuse,
  sharedFile: refuse,
};
