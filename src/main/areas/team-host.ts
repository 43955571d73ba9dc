import { join } from 'node:path';
import { Effect } from 'effect';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { createTevuLogger } from '../../backend/core/logger.ts';
import { AgentAccessStore } from '../../backend/team/host/agent-access.ts';
import { TeamStore } from '../../backend/team/host/team-store.ts';
import type { Application, Builders } from '../application.ts';
import { hostHandlers } from '../ipc/host-handlers.ts';
import { EventConnections } from '../team-api/event-connections.ts';
import { TeamHttpServer } from '../team-api/http-server.ts';
import { MembersDoor } from '../team-api/members-door.ts';
import { serveTeam } from '../team-api/routes/team.ts';
import { TeamHost } from '../team-api/team-host.ts';

const logger = createTevuLogger('team-host');

const createConnections = ({ api, services, teardown }: Application): EventConnections => {
  const { agentService, teamDoorkeeper, teamStore } = services;
  const connections = new EventConnections({
    sessions: teamStore.sessions,
    hiddenFrom: (member, program) => teamDoorkeeper.hiddenFrom(member, program),
    capabilities: () => api.capabilities,
    greeting: () => {
      const identity = teamStore.identity.current;
      if (identity === null) return [];
      const { serverId, serverName, logoVersion } = identity;
      return [{ type: 'team-identity', serverId, serverName, logoVersion }];
    },
    snapshot: () => ({ type: 'runtime-snapshot', snapshot: agentService.getRuntimeSnapshot() }),
  });
  teardown.push('host', 'the events of team members', () => connections.dispose());
  return connections;
};

const createHost = ({ services, teardown }: Application): TeamHost => {
  const { account, teamConnections: connections, teamServer: server, teamStore: team } = services;
  const user = async () => {
    const state = await runCauseEffect(account.state());
    if (state.status !== 'signed_in') throw new Error('Nobody is signed in.');
    return state.user;
  };
  const host = new TeamHost({ team, server, connections, account: user, port: null });
  teardown.push('host', 'the team host', () => host.close());
  return host;
};

declare module '../application.ts' {
  interface Services {
    readonly agentAccess: AgentAccessStore;
    readonly teamConnections: EventConnections;
    readonly teamDoorkeeper: MembersDoor;
    readonly teamHost: TeamHost;
    readonly teamServer: TeamHttpServer;
    readonly teamStore: TeamStore;
  }
}

export const builders = {
  agentAccess: ({ folders }) => new AgentAccessStore(join(folders.userData, 'agent-access.json')),
  teamConnections: createConnections,
  teamDoorkeeper: ({ services }) =>
    new MembersDoor({
      team: services.teamStore,
      access: services.agentAccess,
      agents: services.agents,
      spaces: services.spaces,
    }),
  teamHost: createHost,
  teamServer: ({ api, build, services }) =>
    new TeamHttpServer({
      api,
      appVersion: build.version,
      upgrade: (request, socket, head) => services.teamConnections.upgrade(request, socket, head),
    }),
  // TODO(server-mode): a server pairs devices, of which it has a limit.
  teamStore: ({ folders, secrets }) =>
    new TeamStore({
      folder: join(folders.userData, 'Team'),
      cipher: secrets('error.app.secretStorageUnavailable'),
      deviceLimit: null,
    }),
} satisfies Builders;

/** Text on its way changes nothing of who may see which agent. */
const STREAMED: ReadonlySet<string> = new Set(['conversation-delta', 'turn-progress']);

const tellMembers = ({ services }: Application): void => {
  const { agentAccess, agentEvents, agentService, teamConnections, teamStore } = services;
  agentEvents.subscribe((event) => {
    if (!STREAMED.has(event.type)) teamConnections.forgetWhatIsHidden();
    teamConnections.tell(event);
  });
  // Whoever may see other agents than before gets the list anew.
  const accessChanged = () => {
    teamConnections.forgetWhatIsHidden();
    const serverId = teamStore.identity.current?.serverId;
    const access = serverId === undefined ? 'closed' : agentAccess.of(serverId);
    if (access !== 'closed') teamConnections.tell({ type: 'agent-access-changed', revision: access.revision });
    teamConnections.tell({ type: 'agents-changed', agents: [...agentService.listAgents()] });
    teamConnections.tell({ type: 'runtime-snapshot', snapshot: agentService.getRuntimeSnapshot() });
  };
  agentAccess.subscribe(accessChanged);
  let roles = '';
  teamStore.subscribe(() => {
    const now = JSON.stringify(teamStore.members.list().map(({ id, role }) => [id, role]));
    if (now !== roles) accessChanged();
    roles = now;
  });
};

export const register = (application: Application): void => {
  const { api, door, events, services, whenStarted } = application;
  const { account, agentAccess, agentSteps, teamHost, teamServer, teamStore } = services;
  door.register('host', hostHandlers(teamHost, teamStore));
  teamHost.subscribe((status) => events.send('host', 'event', status));
  serveTeam(api, { host: teamHost, team: teamStore, support: (limit) => teamServer.support(limit) });
  tellMembers(application);

  agentSteps.open.push(agentAccess.load());
  agentSteps.duplication.push((sourceId, copyId) => {
    const serverId = teamStore.identity.current?.serverId;
    return serverId === undefined ? Effect.void : agentAccess.copyAgent(serverId, sourceId, copyId);
  });
  account.subscribe((state) => {
    if (state.status !== 'signed_in' || teamStore.identity.current === null) return;
    runCauseEffect(teamStore.syncAccount(state.user)).catch((failure) =>
      logger.warn('The owner of the team keeps an older name.', failure),
    );
  });
  whenStarted(() => teamHost.open());
};
