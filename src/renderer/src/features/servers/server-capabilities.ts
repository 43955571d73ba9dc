/** What a server can do, and what this person may do there. Nobody else reads the list that a host announces. */
import { agentProviderDescriptor } from '@tevu/contracts/agent-providers';
import { AGENT_PROVIDERS, type ProviderId } from '@tevu/contracts/agents';
import {
  AGENT_ACCESS_CAPABILITY,
  BROWSER_USER_CONTROL_CAPABILITY,
  PROJECT_SPACES_CAPABILITY,
} from '@tevu/contracts/server-capabilities';
import type { ServerSummary } from '@tevu/contracts/servers';

type Server = ServerSummary | null | undefined;

/** Whether the server has a feature. This computer has all; a joined one those that it has told since it was connected. */
export const serverSupportsCapability = (server: Server, capability: string): boolean =>
  server?.kind === 'local' || server?.compatibility?.capabilities.includes(capability) === true;

export const serverRoleCanAdminister = ({ kind, role }: ServerSummary): boolean =>
  kind === 'local' || role === 'owner' || role === 'admin';
export const serverCanAdminister = (server: ServerSummary, capability?: string): boolean =>
  serverRoleCanAdminister(server) && (capability === undefined || serverSupportsCapability(server, capability));
/** The server itself, if it is a joined one that this person administers and that has the feature. */
export const remoteAdminServer = (server: Server, capability: string): ServerSummary | undefined =>
  server?.kind === 'remote' && serverCanAdminister(server, capability) ? server : undefined;

/**
 * Whether spaces part the agents of a server. Pending: it has not told yet, and the lack of the feature counts for nothing. Legacy:
 * its host is older than spaces.
 */
export const serverSpaceMode = (server: Server): 'scoped' | 'pending' | 'legacy' => {
  if (server?.kind !== 'remote') return 'scoped';
  if (server.capabilitiesPending || !server.compatibility?.negotiatedProtocol) return 'pending';
  const isScoped = [PROJECT_SPACES_CAPABILITY, 'project-space-scope-v1'].some((name) => serverSupportsCapability(server, name));
  return isScoped ? 'scoped' : 'legacy';
};

const V3_SIGN_INS: readonly ProviderId[] = ['codex', 'claude', 'grok'];
const V4_SIGN_INS: readonly ProviderId[] = [...V3_SIGN_INS, 'cursor', 'cline'];
/** The programs in which a joined host can be signed in with a code or a link. */
export const serverCodeRouteProviders = (server: Server): readonly ProviderId[] => {
  if (server?.kind !== 'remote') return [];
  const has = (version: number): boolean => serverSupportsCapability(server, `providers-v${version}`);
  if (has(4)) return V4_SIGN_INS.filter((id) => has(3) || agentProviderDescriptor(id).localCodeSignIn !== 'paste');
  if (has(3)) return V3_SIGN_INS;
  return has(1) ? ['codex'] : [];
};

/** Programs that sign in on a page, as far as the routes of the host reach. */
const pageSignIns = (server: ServerSummary): readonly ProviderId[] => {
  if (server.kind !== 'remote') return [];
  const reached = serverSupportsCapability(server, 'providers-v8') ? AGENT_PROVIDERS : serverCodeRouteProviders(server);
  return reached.filter((id) => agentProviderDescriptor(id).signInPageEnd !== null);
};
/** The page opens in the browser of the host, which this person can steer. */
export const hostSignInProviders = (server: ServerSummary): readonly ProviderId[] =>
  serverSupportsCapability(server, BROWSER_USER_CONTROL_CAPABILITY) ? pageSignIns(server) : [];
/** The page opens on this computer, and the host hears how it ended. */
export const relaySignInProviders = (server: ServerSummary): readonly ProviderId[] =>
  serverSupportsCapability(server, 'sign-in-relay-v1') ? pageSignIns(server) : [];
/** On this computer, beside the sign-in in the browser. */
export const localCodeSignInProviders = (): readonly ProviderId[] =>
  AGENT_PROVIDERS.filter((id) => agentProviderDescriptor(id).localCodeSignIn !== null);

/** The host cannot part the agents among its members yet, and an update would change that. */
export const serverShowsAccessWider = (server: ServerSummary): boolean =>
  server.kind === 'remote' &&
  serverRoleCanAdminister(server) &&
  serverSpaceMode(server) !== 'pending' &&
  !serverSupportsCapability(server, AGENT_ACCESS_CAPABILITY);
/** Tool servers of the host can be signed in from here. */
export const remoteMcpSignIn = (server: ServerSummary): boolean =>
  remoteAdminServer(server, 'mcp-servers-v1') !== undefined &&
  ['sign-in-relay-v1', BROWSER_USER_CONTROL_CAPABILITY].some((name) => serverSupportsCapability(server, name));

const releaseOf = (version: string): readonly number[] | undefined =>
  /^v?(\d+)\.(\d+)\.(\d+)/i.exec(version)?.slice(1).map(Number);
/** Which side of a connection must be updated to be as new as the other; null when neither, or nobody can say. */
export const olderAppSide = (clientVersion: string, hostVersion: string): 'host' | 'client' | null => {
  const [client, host] = [releaseOf(clientVersion), releaseOf(hostVersion)];
  const at = client?.findIndex((number, index) => number !== host?.[index]) ?? -1;
  if (!client || !host || at === -1) return null;
  return client[at]! > host[at]! ? 'host' : 'client';
};
