import type { Page } from '@tevu/shell/page';
import { type JoinedServerFiles, noJoinedServerFiles } from '../../backend/neighbours/joined-server-files.ts';
import { type JoinedServers, noJoinedServers } from '../../backend/team/joined/joined-servers.ts';
import { ServerList } from '../../backend/team/joined/server-list.ts';
import type { Application, Builders } from '../application.ts';
import { serversHandlers } from '../ipc/servers-handlers.ts';
import { teamPeopleHandlers } from '../ipc/team-people-handlers.ts';

declare module '../application.ts' {
  interface Services {
    readonly joinedServers: JoinedServers;
    readonly joinedServerFiles: JoinedServerFiles;
    readonly servers: ServerList;
  }
}

export const builders = {
  // TODO(servers): the servers that the person joined, and their files.
  joinedServers: () => noJoinedServers,
  joinedServerFiles: () => noJoinedServerFiles,
  servers: ({ services }) => new ServerList(services.joinedServers),
} satisfies Builders;

export const register = ({ door, events, links, pages, services }: Application): void => {
  const { joinedServers, servers, teamChat, teamPeople } = services;
  const takeInvite = (page: Page) => (pages.rolesOf(page).includes('main') ? links.takeInvite() : null);
  door.register('servers', {
    ...serversHandlers({ list: servers, joined: joinedServers, takeInvite }),
    ...teamPeopleHandlers(joinedServers, teamPeople, teamChat),
  });
  servers.subscribe((list) => events.send('servers', 'event', list));
};
