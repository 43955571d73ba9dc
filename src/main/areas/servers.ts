import type { Page } from '@tevu/shell/page';
import { type JoinedServers, noJoinedServers } from '../../backend/team/joined/joined-servers.ts';
import { ServerList } from '../../backend/team/joined/server-list.ts';
import type { Application } from '../application.ts';
import { serversHandlers } from '../ipc/servers-handlers.ts';

export const buildJoinedServers = (): JoinedServers => noJoinedServers;

export const buildServers = ({ services }: Application): ServerList => new ServerList(services.joinedServers);

export const registerServers = ({ door, events, links, pages, services }: Application): void => {
  const { servers, joinedServers } = services;
  const takeInvite = (page: Page) => (pages.rolesOf(page).includes('main') ? links.takeInvite() : null);
  door.register('servers', serversHandlers({ list: servers, joined: joinedServers, takeInvite }));
  servers.subscribe((list) => events.send('servers', 'event', list));
};
