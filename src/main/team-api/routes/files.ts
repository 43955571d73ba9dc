import { ATTACHMENT_LIMITS } from '@tevu/contracts/input-limits';
import { isAttachableName } from '@tevu/contracts/ipc-attachments';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect, Semaphore } from 'effect';
import { attachmentMetadata } from '../../../backend/attachments/attachment-metadata.ts';
import { runCauseEffect } from '../../../backend/core/effect-boundary.ts';
import type { Application } from '../../application.ts';
import type { SpaceCaller, Upload } from '../callers.ts';
import { HttpError } from '../http-error.ts';
import { SentFile } from '../sent-file.ts';
import { type TeamApi, visibleAgentIds } from '../team-api.ts';

/** Files that are taken in at the same time. The others wait for their turn. */
const UPLOADS = 4;

const fileGone = () => new HttpError(404, sourceText('error.attachment.unavailable'));

const bounded = async function* ({ chunks, size }: Upload): AsyncGenerator<Buffer> {
  const tooLarge = new HttpError(413, 'Attachment exceeds the 100 MB limit.');
  if (size !== null && size > ATTACHMENT_LIMITS.fileBytes) throw tooLarge;
  let length = 0;
  for await (const chunk of chunks) {
    length += chunk.length;
    if (length > ATTACHMENT_LIMITS.fileBytes) throw tooLarge;
    yield chunk;
  }
};

/** Nobody sends a file that another member prepared. One that is gone is refused by the service, or was sent already. */
export const assertOwnDrafts = ({ services }: Application, { id }: SpaceCaller, draftIds: readonly string[] = []): void => {
  for (const draftId of draftIds) {
    const owner = services.mailbox.draftOwner(draftId);
    if (owner !== undefined && owner !== id) throw fileGone();
  }
};

/** Files of chats, and those that agents name by path. */
export const serveFiles = (api: TeamApi, { services }: Application): void => {
  const { files, mailbox } = services;
  const { agentFiles } = files;
  const places = Semaphore.makeUnsafe(UPLOADS);

  const mayRead = (attachmentId: string, caller: SpaceCaller): boolean => {
    if (mailbox.draftOwner(attachmentId) === caller.id) return true;
    const visible = visibleAgentIds(caller);
    return mailbox.agentsShowing(attachmentId).some((agentId) => visible.has(agentId));
  };

  api.serve('attachments', {
    upload: ({ name }, { id, upload }) => {
      if (!isAttachableName(name)) throw new HttpError(400, 'Invalid attachment.');
      const file = { name, mimeType: upload.mimeType, chunks: bounded(upload) };
      const kept = mailbox.prepareImportedAttachments([], [file], { ownerMemberId: id });
      return Effect.map(places.withPermit(kept), ([attachment]) => attachment!);
    },
    download: ({ attachmentId }, caller) => {
      const file = mayRead(attachmentId, caller) ? mailbox.resolveAttachment(attachmentId) : null;
      if (file === null) throw fileGone();
      return SentFile.at(file);
    },
    discard: ({ attachmentId }, { id }) => {
      if (mailbox.draftOwner(attachmentId) === id) return mailbox.discardDraft(attachmentId);
    },
  });

  const sent = (opening: ReturnType<typeof agentFiles.openShared>): SentFile =>
    new SentFile(async () => {
      const { file, name } = await runCauseEffect(opening);
      return { file, name, mimeType: attachmentMetadata(name).mimeType };
    });
  api.serve('files', {
    shared: ({ path }) => sent(agentFiles.openShared(path)),
    workspace: ({ agentId, path }) => sent(agentFiles.openForAgent(agentId, path)),
  });
  api.serve('workspaceDirectory', { list: ({ agentId, path }) => agentFiles.workspaceDirectory(agentId, path) });
};
