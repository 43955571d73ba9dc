import type { IpcEndpoints } from '@tevu/contracts/ipc-endpoints';
import { LOCAL_SERVER_ID, type ServerSummary } from '@tevu/contracts/servers';
import { TEAM_API_ROUTES } from '@tevu/contracts/team-protocol/routes';
import type { Page } from '@tevu/shell/page';
import { localCaller } from '../../backend/core/caller.ts';
import type { Application } from '../application.ts';
import { agentLevels } from '../team-api/agent-levels.ts';
import type { GroupHandlers } from './requests.ts';

const { agentAccess, hostAdmin } = TEAM_API_ROUTES;
/** Whoever sits at this computer sees every agent. */
const NONE: ReadonlySet<string> = new Set();

/** Settings of one server as a whole. */
export const hostAdminHandlers = ({ services }: Application): GroupHandlers<IpcEndpoints['hostAdmin'], Page> => {
  const { joinedServers, servers, teamHost } = services;
  const levels = agentLevels(services);
  const summaryOf = (serverId: string): ServerSummary => {
    const server = servers.list().find(({ id }) => id === serverId);
    if (server === undefined) throw new Error('The server is not in the list.');
    return server;
  };
  return {
    updateIdentity: {
      local: async (change) => {
        await teamHost.updateIdentity(change);
        return summaryOf(LOCAL_SERVER_ID);
      },
      remote: async ({ logo, serverName }, serverId) => {
        const picture = logo && { mimeType: logo.mimeType, data: Buffer.from(logo.bytes).toString('base64') };
        await joinedServers.call(serverId, hostAdmin.identity, {
          ...(serverName !== undefined && { serverName }),
          ...(picture !== undefined && { logo: picture }),
        });
        return summaryOf(serverId);
      },
    },
    getAgentAccess: {
      local: () => levels.read(localCaller, NONE),
      remote: (serverId) => joinedServers.call(serverId, agentAccess.read),
    },
    saveAgentAccess: {
      local: (change) => levels.set(change, localCaller, NONE),
      remote: (change, serverId) => joinedServers.call(serverId, agentAccess.set, change),
    },
  };
};
