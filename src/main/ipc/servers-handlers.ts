import type { IpcEndpoints } from '@tevu/contracts/ipc-endpoints';
import type { TeamPresenceSnapshot } from '@tevu/contracts/team-members';
import type { Page } from '@tevu/shell/page';
import type { JoinedServers } from '../../backend/team/joined/joined-servers.ts';
import type { ServerList } from '../../backend/team/joined/server-list.ts';
import type { GroupHandlers } from './requests.ts';

interface ServersHandlersOptions {
  readonly list: ServerList;
  readonly joined: JoinedServers;
  /** The invitation that a link brought, given once and to the main window alone. */
  readonly takeInvite: (page: Page) => string | null;
}

/** This computer has no team of its own yet: nobody is there. */
const presenceOn = (joined: JoinedServers) => ({
  local: (): TeamPresenceSnapshot => ({ serverId: null, members: [], updatedAt: new Date().toISOString() }),
  remote: (serverId: string) => joined.presence(serverId),
});

export const serversHandlers = ({
  list,
  joined,
  takeInvite,
}: ServersHandlersOptions): GroupHandlers<IpcEndpoints['servers'], Page> => ({
  list: () => list.list(),
  select: (serverId) => list.select(serverId),
  prepareSelectionIntent: (wish) => list.prepare(wish),
  commitSelectionIntent: (intent) => list.commit(intent),
  cancelSelectionIntent: (cancelled) => list.cancel(cancelled),
  previewInvite: (invitation) => joined.preview(invitation),
  join: async (invitation) => {
    const id = await joined.join(invitation);
    const server = list.list().find((entry) => entry.id === id);
    if (!server) throw new Error('The joined server is not in the list.');
    return server;
  },
  takePendingInvite: ({ window }) => takeInvite(window),
  getPresence: presenceOn(joined),
  getPresenceFor: presenceOn(joined),
});
