import { LOCAL_SERVER_ID } from '@tevu/contracts/servers';
import type { Page } from '@tevu/shell/page';
import { requiredStringColumn } from '../../backend/database/rows.ts';
import { SpaceSidebarLayouts } from '../../backend/sidebar-layouts/space-sidebar-layouts.ts';
import { ProjectSpaces } from '../../backend/spaces/project-spaces.ts';
import { ShownSpaces } from '../../backend/spaces/shown-spaces.ts';
import { SpaceAdministration } from '../../backend/spaces/space-administration.ts';
import { noSpaceWork, type SpaceWork } from '../../backend/spaces/space-work.ts';
import type { Application } from '../application.ts';
import { projectSpaceHandlers } from '../ipc/project-space-handlers.ts';

export const buildSpaces = ({ services }: Application): ProjectSpaces =>
  new ProjectSpaces({ database: services.database, hostId: LOCAL_SERVER_ID });

/** What the agents in a space do, for whoever archives it. */
export const buildSpaceWork = (): SpaceWork => noSpaceWork;

export const buildShownSpaces = ({ pages, services }: Application): ShownSpaces<Page> =>
  new ShownSpaces({
    spaces: services.spaces,
    agentOf: (page) => {
      const chat = pages.ownChatOf(page);
      return chat?.serverId === LOCAL_SERVER_ID ? chat.agentId : undefined;
    },
  });

export const buildSidebarLayouts = ({ folders, services }: Application): SpaceSidebarLayouts =>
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

export const registerSpaces = ({ door, services }: Application): void => {
  const { database, shownSpaces, spaces, spaceWork: work } = services;
  const administration = new SpaceAdministration({ database, spaces, work });
  door.register('projectSpaces', projectSpaceHandlers(administration, shownSpaces));
};
