import type { IpcEndpoints } from '@tevu/contracts/ipc-endpoints';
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

export const serversHandlers = ({ list, joined, takeInvite }: ServersHandlersOptions) =>
  ({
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
  }) satisfies Partial<GroupHandlers<IpcEndpoints['servers'], Page>>;
