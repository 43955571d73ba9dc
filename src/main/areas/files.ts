import { join } from 'node:path';
import { AgentFiles } from '../../backend/attachments/agent-files.ts';
import { AttachmentFiles } from '../../backend/attachments/attachment-files.ts';
import { GeneratedAttachments } from '../../backend/attachments/generated-attachments.ts';
import { BackgroundWork } from '../../backend/runtime-snapshot/background-work.ts';
import { StepDetails } from '../../backend/turn-steps/step-details.ts';
import { ThreadFiles } from '../../backend/turn-steps/touched-paths.ts';
import type { Application } from '../application.ts';

export interface Files {
  /** The files of chats. */
  readonly attachments: AttachmentFiles;
  /** The files that agents name by path. */
  readonly agentFiles: AgentFiles;
  readonly touched: ThreadFiles;
}

export const buildFiles = ({ folders, services }: Application): Files => {
  const { folders: places, store: agents } = services.agents;
  const touched = new ThreadFiles();
  return {
    attachments: new AttachmentFiles({ folder: join(folders.userData, 'Transfers') }),
    agentFiles: new AgentFiles({ agents, sharedRoot: places.shared, touched }),
    touched,
  };
};

export const buildGeneratedAttachments = ({ services }: Application): GeneratedAttachments => {
  const { conversations, files, mailbox } = services;
  return new GeneratedAttachments({
    files: files.attachments,
    agentFiles: files.agentFiles,
    mailbox,
    conversations: conversations.runtime,
  });
};

export const buildStepDetails = ({ services, teardown }: Application): StepDetails => {
  const details = new StepDetails({ database: services.database, files: services.files.touched });
  teardown.push('stores', 'the details of tool steps', () => details.dispose());
  return details;
};

export const buildBackgroundWork = ({ services }: Application): BackgroundWork =>
  new BackgroundWork({ emit: services.agentEvents.emit });
