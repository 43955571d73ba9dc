import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { isChatVisualMimeType } from '@tevu/contracts/chat-visuals';
import type { PreviewWorkspaceFile } from '@tevu/contracts/file-requests';
import { DISK_ATTACHMENT_LIMITS } from '@tevu/contracts/input-limits';
import { attachmentPickerExtensions } from '@tevu/contracts/ipc-attachments';
import type { IpcEndpoints } from '@tevu/contracts/ipc-endpoints';
import { sourceText } from '@tevu/i18n/source-text';
import type { Page } from '@tevu/shell/page';
import { PageWindow } from '@tevu/shell/page-window';
import { openPath } from '@tevu/shell/system-opener';
import { writeArchive } from '../../backend/attachments/attachment-archive.ts';
import { localFilePreview } from '../../backend/attachments/file-preview.ts';
import { isMissingFileError } from '../../backend/core/atomic-files.ts';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import type { DocumentPreview } from '../../backend/neighbours/document-preview.ts';
import type { JoinedServerFiles } from '../../backend/neighbours/joined-server-files.ts';
import type { Application } from '../application.ts';
import type { FileDesk } from '../files/file-desk.ts';
import type { JoinedFiles } from '../files/joined-files.ts';
import type { OutsideFiles } from '../files/outside-files.ts';
import type { PreviewPages } from '../pages/preview-pages.ts';
import type { GroupHandlers } from './requests.ts';
import { spaceBranches } from './space-branches.ts';

export interface AttachmentHandling {
  readonly desk: FileDesk;
  readonly documents: DocumentPreview;
  readonly joined: JoinedFiles;
  readonly outsideFiles: OutsideFiles;
  readonly previewPages: PreviewPages;
  readonly servers: JoinedServerFiles;
}
type Handlers = GroupHandlers<IpcEndpoints['attachments'], Page> & GroupHandlers<IpcEndpoints['attachmentImports'], Page>;

/** A page whose scripts were taken over could name any file of the computer. */
const assertGiven = (page: Page, paths: readonly string[]): void => {
  if (!paths.every((path) => page.wasGiven(path))) throw new Error('Invalid attachment path.');
};

const unavailable = () => new Error(sourceText('error.attachment.unavailable'));

/** Files of chats, workspaces and the shared folder: to attach, open, show and save them. */
export const attachmentHandlers = (
  { desktop, services }: Application,
  { desk, documents, joined, outsideFiles, previewPages, servers }: AttachmentHandling,
): Handlers => {
  const { files, mailbox, preferences, shownSpaces } = services;
  const { agentFiles } = files;
  const { ofAgent } = spaceBranches(shownSpaces);

  const chooseFiles = async (page: Page, extensions: readonly string[] | undefined): Promise<string[]> => {
    const { dialogs } = (await desktop).shell;
    if (!(page instanceof PageWindow)) return [];
    return dialogs.openFiles(page, { several: true, ...(extensions && { types: extensions.map((one) => `.${one}`) }) });
  };
  const storedFile = (attachmentId: string) => {
    const file = mailbox.resolveAttachment(attachmentId);
    if (file === null) throw unavailable();
    return file;
  };
  const chooseArchive = () => desk.choosePlace(`${preferences.language.translate('dialog.filesArchive')}.zip`);
  const previewOptions = (maxBytes: number | undefined) => ({
    documents,
    pageOf: (mimeType: string, bytes: Uint8Array) =>
      isChatVisualMimeType(mimeType) || mimeType === 'application/pdf' ? previewPages.add({ mimeType, bytes }) : null,
    ...(maxBytes !== undefined && { maxBytes }),
  });

  return {
    importAttachments: {
      local: ({ paths, data }, { window }) => {
        assertGiven(window, paths);
        return mailbox.prepareImportedAttachments(paths, data);
      },
      remote: (files, serverId, { window }) => {
        assertGiven(window, files.paths);
        return joined.import(serverId, files);
      },
    },
    importAttachmentData: {
      local: (data) => mailbox.prepareImportedAttachments([], data),
      remote: (data, serverId) => joined.import(serverId, { paths: [], data }),
    },
    chooseAttachments: {
      local: async ({ window }) => runCauseEffect(mailbox.prepareImportedAttachments(await chooseFiles(window, undefined), [])),
      remote: async (serverId, { window }) => {
        const paths = await chooseFiles(window, attachmentPickerExtensions(servers.support(serverId)));
        return joined.import(serverId, { paths, data: [] });
      },
    },
    discardDraftAttachment: {
      local: (attachmentId) => mailbox.discardDraft(attachmentId),
      remote: (attachmentId, serverId) => servers.discardDraft(serverId, attachmentId),
    },

    openAttachment: {
      local: async ({ attachmentId, action }) => {
        const { path, name } = storedFile(attachmentId);
        if (action === 'copy') await desk.copy(path);
        else if (action === 'copy-path') await desk.copyPath(path);
        else await desk.act(action, path, name);
      },
      remote: (request, serverId) => joined.openAttachment(serverId, request),
    },
    downloadAttachments: {
      local: async ({ attachments }) => {
        const place = await chooseArchive();
        if (place === null) return;
        const entries = attachments.map(async ({ id, name }) => {
          const { path } = storedFile(id);
          const { size } = await stat(path).catch((failure) => {
            throw isMissingFileError(failure) ? unavailable() : failure;
          });
          return { name, size, read: () => createReadStream(path) };
        });
        await writeArchive(place, await Promise.all(entries), {
          ...DISK_ATTACHMENT_LIMITS,
          fileTooLarge: (name) => sourceText('error.attachment.diskFileTooLarge', { name }),
          totalTooLarge: sourceText('error.attachment.diskTotalTooLarge'),
        });
      },
      remote: async (request, serverId) => {
        const place = await chooseArchive();
        if (place !== null) await joined.saveArchive(serverId, request, place);
      },
    },

    openWorkspaceFile: {
      ...ofAgent(async ({ agentId, path, action }: { agentId: string; path: string; action: 'open' | 'reveal' | 'download' }) => {
        const file = await runCauseEffect(agentFiles.workspaceFile(agentId, path));
        // What lies elsewhere on the computer is no work of the agent: the person sees where it is before they open it.
        const isElsewhere = action === 'open' && !file.insideWorkspace;
        await desk.act(isElsewhere ? 'reveal' : action, file.path, file.name);
      }),
      remote: async ({ action, ...file }, serverId) =>
        joined.act(serverId, `workspace:${file.agentId}:${file.path}`, await servers.workspaceFile(serverId, file), action),
    },
    previewWorkspaceFile: {
      ...ofAgent(async ({ agentId, path, maxBytes, isUnasked }: PreviewWorkspaceFile) => {
        const file = await runCauseEffect(agentFiles.workspaceFile(agentId, path));
        if (outsideFiles.isClosed(file.path)) throw new Error(sourceText('error.attachment.credentials'));
        if (!file.isKnown && !(await outsideFiles.mayShow(file.path, { mayAsk: !isUnasked }))) {
          throw new Error(sourceText('error.attachment.notShown'));
        }
        return localFilePreview(file, previewOptions(maxBytes));
      }),
      remote: (file, serverId) => joined.preview(servers.workspaceFile(serverId, file)),
    },
    listWorkspaceDirectory: {
      ...ofAgent(({ agentId, path }: { agentId: string; path: string }) => agentFiles.workspaceDirectory(agentId, path)),
      remote: (folder, serverId) => servers.workspaceDirectory(serverId, folder),
    },
    openAgentWorkspace: (agentId, { window }) => {
      shownSpaces.scopeOf(window).assertResource('agent', agentId);
      return openPath(services.agents.store.require(agentId).workspacePath);
    },

    openSharedFile: {
      local: async ({ path, action }) => {
        const file = await runCauseEffect(agentFiles.sharedFile(path));
        await desk.act(action, file.path, file.name);
      },
      remote: async ({ path, action }, serverId) =>
        joined.act(serverId, `shared:${path}`, await servers.sharedFile(serverId, path), action),
    },
    previewSharedFile: {
      local: async ({ path, maxBytes }) =>
        localFilePreview(await runCauseEffect(agentFiles.sharedFile(path)), previewOptions(maxBytes)),
      remote: ({ path }, serverId) => joined.preview(servers.sharedFile(serverId, path)),
    },
    releaseFilePreview: (address) => previewPages.release(address),
  };
};
