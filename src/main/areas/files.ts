import { join } from 'node:path';
import { schemeOrigin } from '@tevu/contracts/custom-schemes';
import { sectionTeammatesOf } from '../../backend/agent/prompts/section-teammates.ts';
import { sessionInstructions } from '../../backend/agent/prompts/session-instructions.ts';
import { standingProfile } from '../../backend/agent/roster/settings/standing-profile.ts';
import { BackgroundWork } from '../../backend/agent/runtime-snapshot/background-work.ts';
import { StepDetails } from '../../backend/agent/turn-steps/step-details.ts';
import { ThreadFiles } from '../../backend/agent/turn-steps/touched-paths.ts';
import type { SessionContext } from '../../backend/agent/turns/collaborators.ts';
import { AgentFiles } from '../../backend/attachments/agent-files.ts';
import { AttachmentFiles } from '../../backend/attachments/attachment-files.ts';
import { GeneratedAttachments } from '../../backend/attachments/generated-attachments.ts';
import { RemoteFileCache } from '../../backend/attachments/remote-file-cache.ts';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { createTevuLogger } from '../../backend/core/logger.ts';
import { closedPlaces } from '../../backend/providers/clients/closed-places.ts';
import { localCapability } from '../../backend/spaces/principal.ts';
import type { Application, Builders } from '../application.ts';
import { FileDesk } from '../files/file-desk.ts';
import { JoinedFiles } from '../files/joined-files.ts';
import { OutsideFiles } from '../files/outside-files.ts';
import { attachmentHandlers } from '../ipc/attachment-handlers.ts';
import { chatFiles } from '../pages/chat-files.ts';
import { PreviewPages } from '../pages/preview-pages.ts';
import { visualPages } from '../pages/visual-pages.ts';
import { serveFiles } from '../team-api/routes/files.ts';

const logger = createTevuLogger('attachments');

export interface Files {
  /** The files of chats. */
  readonly attachments: AttachmentFiles;
  /** The files that agents name by path. */
  readonly agentFiles: AgentFiles;
  readonly touched: ThreadFiles;
}

const createFiles = ({ folders, services }: Application): Files => {
  const { folders: places, store: agents } = services.agents;
  const touched = new ThreadFiles();
  return {
    attachments: new AttachmentFiles({ folder: join(folders.userData, 'Transfers') }),
    agentFiles: new AgentFiles({ agents, sharedRoot: places.shared, touched }),
    touched,
  };
};

const createGeneratedAttachments = ({ services }: Application): GeneratedAttachments => {
  const { conversations, files, mailbox } = services;
  return new GeneratedAttachments({
    files: files.attachments,
    agentFiles: files.agentFiles,
    mailbox,
    conversations: conversations.runtime,
  });
};

const createStepDetails = ({ services, teardown }: Application): StepDetails => {
  const details = new StepDetails({ database: services.database, files: services.files.touched });
  teardown.push('stores', 'the details of tool steps', () => details.dispose());
  return details;
};

/** What an agent's program is told when a session starts. */
export const sessionContextFor = ({ serverMode, services }: Pick<Application, 'serverMode' | 'services'>): SessionContext => {
  const { agents, preferences, sidebarLayouts, spaces } = services;
  const agentDefaults = () => preferences.agentDefaults.get();
  const sectionTeammates = (agentId: string) => {
    const scope = spaces.capture(localCapability, spaces.spaceOf('agent', agentId));
    const known = agents.store.list().filter(({ id }) => scope.owns('agent', id) && !agents.store.isHidden(id));
    return sectionTeammatesOf(sidebarLayouts.forScope(scope).snapshot, agentId, known);
  };
  return {
    instructions: sessionInstructions({
      sharedRoot: () => agents.folders.shared,
      agentDefaults,
      isServerHost: serverMode !== null,
      memories: () => services.memories,
      vault: () => null, // TODO(vault): what the vault holds for the agent.
      automationCommand: () => null, // TODO(routines): the command with which agents run their automations.
      homeSkills: async () => [], // TODO(skills): the skills in the home folder that the agent's program reads by itself.
      sectionTeammates,
    }),
    standing: (agent) => [standingProfile(agent, agentDefaults()), sectionTeammates(agent.id)],
    dynamicTools: () => services.tools.sessionTools(),
  };
};

declare module '../application.ts' {
  interface Services {
    readonly backgroundWork: BackgroundWork;
    readonly files: Files;
    readonly generatedAttachments: GeneratedAttachments;
    readonly stepDetails: StepDetails;
  }
}

export const builders = {
  backgroundWork: ({ services }) => new BackgroundWork({ emit: services.agentEvents.emit }),
  files: createFiles,
  generatedAttachments: createGeneratedAttachments,
  stepDetails: createStepDetails,
} satisfies Builders;

export const register = (application: Application): void => {
  const { api, desktop, door, folders, services, teardown, whenStarted } = application;
  const { agentEvents, generatedAttachments, joinedServers, mailbox, preferences } = services;
  const shell = desktop.then((opened) => opened.shell);
  const desk = new FileDesk({ shell, saveTitle: () => preferences.language.translate('dialog.save') });
  const cache = new RemoteFileCache({ folder: join(folders.userData, 'remote-attachments') });
  teardown.push('host', 'the clean-up of remote files', () => cache.dispose());
  whenStarted(() => cache.start());
  whenStarted(() => services.stepDetails.start());
  joinedServers.subscribe(() => void cache.keepServers(joinedServers.summaries().map(({ id }) => id)));
  const { documents, joinedServerFiles: servers } = services;
  const joined = new JoinedFiles({ servers, cache, desk, documents });
  const previewPages = new PreviewPages();
  const outsideFiles = new OutsideFiles({
    closedPlaces: () => closedPlaces(folders.userData),
    ask: async (path) => {
      const { messageBoxes, mainWindow } = await desktop;
      const { translate } = preferences.language;
      const answer = await messageBoxes.ask({
        title: translate('dialog.outsideFile.title'),
        detail: translate('dialog.outsideFile.detail', { path }),
        buttons: [translate('common.cancel'), translate('dialog.outsideFile.show')],
        ...(mainWindow.current && { over: mainWindow.current.normalBounds }),
      });
      return answer === 1;
    },
  });
  const { importAttachments, ...attachments } = attachmentHandlers(application, {
    desk,
    documents,
    joined,
    outsideFiles,
    previewPages,
    servers,
  });
  door.register('attachments', attachments);
  door.register('attachmentImports', { importAttachments });
  serveFiles(api, application);
  void shell.then(({ schemes }) => {
    schemes.handle(schemeOrigin('attachment'), chatFiles(mailbox));
    schemes.handle(schemeOrigin('visual'), visualPages(mailbox, previewPages));
  });
  agentEvents.subscribe((event) => {
    if (event.type !== 'turn-completed' || event.status !== 'completed') return;
    runCauseEffect(generatedAttachments.attachAnswerFiles(event)).catch((failure) =>
      logger.warn('The files that an answer names could not be attached.', failure),
    );
  });
};
