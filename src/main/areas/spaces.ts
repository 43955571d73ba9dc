import type { AgentEvent } from '@tevu/contracts/agent-events';
import { LOCAL_SERVER_ID } from '@tevu/contracts/servers';
import type { Page } from '@tevu/shell/page';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { requiredStringColumn } from '../../backend/database/rows.ts';
import { localCapability } from '../../backend/spaces/principal.ts';
import { ProjectSpaces } from '../../backend/spaces/project-spaces.ts';
import { ShownSpaces } from '../../backend/spaces/shown-spaces.ts';
import { SpaceSidebarLayouts } from '../../backend/spaces/sidebar-layouts/space-sidebar-layouts.ts';
import { SpaceAdministration } from '../../backend/spaces/space-administration.ts';
import { SpaceNews } from '../../backend/spaces/space-news.ts';
import type { SpaceWork } from '../../backend/spaces/space-work.ts';
import type { Application, Builders } from '../application.ts';
import { projectSpaceHandlers } from '../ipc/project-space-handlers.ts';
import { projectSpaceRoutes } from '../team-api/routes/project-spaces.ts';

const createSpaces = ({ services }: Application): ProjectSpaces =>
  new ProjectSpaces({ database: services.database, hostId: LOCAL_SERVER_ID });

/** What the agents in a space do, for whoever archives it. */
const createSpaceWork = ({ services }: Application): SpaceWork => ({
  needsYou: (agentId) => services.attention.waitingFor(agentId),
  unread: (principalId, agentIds) => {
    const agents = services.agents.store.list().filter(({ id }) => agentIds.includes(id));
    const states = services.conversations.reads.listStates(principalId, agents);
    return Object.values(states).filter(({ unreadCount }) => unreadCount > 0).length;
  },
  stopTurns: (turns) => runCauseEffect(services.agentService.endTurns(turns)),
  resume: (agentIds) => {
    for (const agentId of agentIds) services.turns.drain.scheduleDrain(agentId);
  },
});

const createShownSpaces = ({ pages, services }: Application): ShownSpaces<Page> =>
  new ShownSpaces({
    spaces: services.spaces,
    agentOf: (page) => {
      const chat = pages.ownChatOf(page);
      return chat?.serverId === LOCAL_SERVER_ID ? chat.agentId : undefined;
    },
  });

const createSidebarLayouts = ({ folders, services }: Application): SpaceSidebarLayouts =>
  new SpaceSidebarLayouts({
    userDataPath: folders.userData,
    // In the order of a sidebar that nobody has ordered.
    chatIds: () => [
      ...services.database.connection
        .rows('SELECT channel_id FROM projection_channels')
        .map((row) => requiredStringColumn(row, 'channel_id')),
      ...services.agents.store.list().map(({ id }) => id),
    ],
  });

declare module '../application.ts' {
  interface Services {
    readonly shownSpaces: ShownSpaces<Page>;
    readonly sidebarLayouts: SpaceSidebarLayouts;
    readonly spaces: ProjectSpaces;
    readonly spaceWork: SpaceWork;
  }
}

export const builders = {
  shownSpaces: createShownSpaces,
  sidebarLayouts: createSidebarLayouts,
  spaces: createSpaces,
  spaceWork: createSpaceWork,
} satisfies Builders;

/** Many a second while agents work, and nothing that shows in a space. */
const STREAMED: ReadonlySet<AgentEvent['type']> = new Set(['conversation-delta', 'turn-progress', 'status', 'usage-changed']);

export const register = ({ api, door, events, services, teardown }: Application): void => {
  const { agentEvents, database, shownSpaces, spaces, spaceWork: work, teamConnections } = services;
  const administration = new SpaceAdministration({ database, spaces, work });
  const news = new SpaceNews({
    read: () => [administration.snapshot(localCapability, () => true), administration.ownership(localCapability)],
    tell: () => events.send('projectSpaces', 'changed', LOCAL_SERVER_ID),
  });
  teardown.push('host', 'the news of spaces', () => news.stop());
  agentEvents.subscribe(({ type }) => STREAMED.has(type) || news.look());
  const changed = () => {
    news.look();
    // Programs that know nothing of spaces see the agents of one alone.
    teamConnections.viewChanged();
  };
  door.register('projectSpaces', projectSpaceHandlers(administration, shownSpaces, changed));
  api.serve('projectSpaces', projectSpaceRoutes(administration, changed));
};
