import { hostname } from 'node:os';
import { join } from 'node:path';
import { LOCAL_SERVER_ID } from '@tevu/contracts/servers';
import { Effect } from 'effect';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { createTevuLogger } from '../../backend/core/logger.ts';
import { AgentAccessStore } from '../../backend/team/host/agent-access.ts';
import { TeamChatStore } from '../../backend/team/host/team-chat.ts';
import { TeamStore } from '../../backend/team/host/team-store.ts';
import type { Application, Builders } from '../application.ts';
import { hostAdminHandlers } from '../ipc/host-admin-handlers.ts';
import { hostHandlers } from '../ipc/host-handlers.ts';
import { EventConnections } from '../team-api/event-connections.ts';
import { TeamHttpServer } from '../team-api/http-server.ts';
import { MembersDoor } from '../team-api/members-door.ts';
import { servePeople } from '../team-api/routes/people.ts';
import { serveTeam } from '../team-api/routes/team.ts';
import { TeamHost } from '../team-api/team-host.ts';
import { TeamPeople } from '../team-api/team-people.ts';

const logger = createTevuLogger('team-host');

const PAIRED_DEVICES = 10;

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
      return [
        { type: 'team-identity', serverId, serverName, logoVersion },
        { type: 'team-presence', snapshot: services.teamPeople.presence },
      ];
    },
    agents: () => ({ type: 'agents-changed', agents: [...agentService.listAgents()] }),
    snapshot: () => ({ type: 'runtime-snapshot', snapshot: agentService.getRuntimeSnapshot() }),
  });
  teardown.push('host', 'the events of team members', () => connections.dispose());
  return connections;
};

const createPeople = ({ services }: Application): TeamPeople => {
  const { spaces, teamChat, teamConnections, teamDoorkeeper, teamServer, teamStore } = services;
  return new TeamPeople({
    team: teamStore,
    chat: teamChat,
    connections: teamConnections,
    isServing: () => teamServer.port !== null,
    showsTyping: () => spaces.permitsLegacyResourceEvents(),
    mayChat: (memberId, agentId) => teamDoorkeeper.mayChat(memberId, agentId),
  });
};

const createHost = ({ serverMode, services, teardown }: Application): TeamHost => {
  const { account, teamConnections: connections, teamServer: server, teamStore: team } = services;
  const user = async () => {
    const state = await runCauseEffect(account.state());
    if (state.status !== 'signed_in') throw new Error('Nobody is signed in.');
    return state.user;
  };
  const host = new TeamHost({ team, server, connections, account: user, port: serverMode?.teamApiPort ?? null });
  teardown.push('host', 'the team host', () => host.close());
  return host;
};

declare module '../application.ts' {
  interface Services {
    readonly agentAccess: AgentAccessStore;
    readonly teamChat: TeamChatStore;
    readonly teamConnections: EventConnections;
    readonly teamDoorkeeper: MembersDoor;
    readonly teamHost: TeamHost;
    readonly teamPeople: TeamPeople;
    readonly teamServer: TeamHttpServer;
    readonly teamStore: TeamStore;
  }
}

export const builders = {
  agentAccess: ({ folders }) => new AgentAccessStore(join(folders.userData, 'agent-access.json')),
  teamChat: ({ services }) => new TeamChatStore(services.database),
  teamConnections: createConnections,
  teamDoorkeeper: ({ services }) =>
    new MembersDoor({
      team: services.teamStore,
      access: services.agentAccess,
      agents: services.agents,
      spaces: services.spaces,
    }),
  teamHost: createHost,
  teamPeople: createPeople,
  teamServer: ({ api, build, services }) =>
    new TeamHttpServer({
      api,
      appVersion: build.version,
      upgrade: (request, socket, head) => services.teamConnections.upgrade(request, socket, head),
    }),
  teamStore: ({ folders, secrets, serverMode }) =>
    new TeamStore({
      folder: join(folders.userData, 'Team'),
      cipher: secrets('error.app.secretStorageUnavailable'),
      deviceLimit: serverMode === null ? null : PAIRED_DEVICES,
    }),
} satisfies Builders;

/** Text on its way changes nothing of who may see which agent. */
const STREAMED: ReadonlySet<string> = new Set(['conversation-delta', 'turn-progress']);

const tellMembers = ({ services }: Application): void => {
  const { agentAccess, agentEvents, sidebarLayouts, spaces, teamConnections, teamPeople, teamStore } = services;
  agentEvents.subscribe((event) => {
    if (!STREAMED.has(event.type)) teamConnections.forgetWhatIsHidden();
    teamConnections.tell(event);
  });
  // Nothing in the event tells the space to which a layout belongs.
  sidebarLayouts.subscribe((_layoutKey, layout) => {
    if (spaces.permitsLegacyResourceEvents()) teamConnections.tell({ type: 'sidebar-layout-changed', layout });
  });
  const accessChanged = () => {
    const serverId = teamStore.identity.current?.serverId;
    const access = serverId === undefined ? 'closed' : agentAccess.of(serverId);
    if (access !== 'closed') teamConnections.tell({ type: 'agent-access-changed', revision: access.revision });
    teamConnections.viewChanged();
    teamPeople.refresh();
  };
  agentAccess.subscribe(accessChanged);
  let roles = '';
  teamStore.subscribe(() => {
    const now = JSON.stringify(teamStore.members.list().map(({ id, role }) => [id, role]));
    if (now !== roles) accessChanged();
    roles = now;
  });
};

/** Pages hear of the own team as of the servers that the person joined. */
const tellPages = ({ events, services }: Application): void => {
  const { teamHost, teamPeople, teamStore } = services;
  const serverId = LOCAL_SERVER_ID;
  teamPeople.subscribe((event) => {
    if (event.type === 'team-presence') events.send('servers', 'scopedPresence', { serverId, snapshot: event.snapshot });
    else if (event.type === 'team-direct-message') events.send('servers', 'scopedDirectMessage', { serverId, event });
    else if (event.type === 'team-direct-typing') events.send('servers', 'scopedDirectTyping', { serverId, event });
  });
  teamHost.subscribe((status) => {
    events.send('host', 'event', status);
    teamPeople.refresh();
  });
  teamStore.subscribe(() => teamPeople.refresh());
};

export const register = (application: Application): void => {
  const { api, door, localServer, serverMode, services, whenStarted } = application;
  const { account, agentAccess, agentSteps, teamChat, teamHost, teamPeople, teamServer, teamStore } = services;
  door.register('hostAdmin', hostAdminHandlers(application));
  door.register('host', hostHandlers(teamHost, teamStore, teamPeople));
  serveTeam(api, { host: teamHost, team: teamStore, support: (limit) => teamServer.support(limit) });
  servePeople(api, teamPeople, teamChat);
  tellMembers(application);
  tellPages(application);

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
  const server = localServer ?? (serverMode && { serverName: `Tevu on ${hostname()}` });
  whenStarted(() => (server === null ? teamHost.open() : teamHost.openServer(server)));
};
