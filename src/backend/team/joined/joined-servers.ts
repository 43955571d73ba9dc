import type { Invitation } from '@tevu/contracts/server-joining';
import type { ServerSummary } from '@tevu/contracts/servers';
import type { InvitePreview } from '@tevu/contracts/team-invitations';
import type { TeamPresenceSnapshot } from '@tevu/contracts/team-members';
import type { TeamClientEvent } from '@tevu/contracts/team-protocol/client-events';
import type { RouteAnswer, RouteInput, TeamRoute } from '@tevu/contracts/team-protocol/routes/route';
import { sourceText } from '@tevu/i18n/source-text';

/** Requests without fields take none. */
export type RouteArguments<Route> = [RouteInput<Route>] extends [undefined] ? [] : [input: RouteInput<Route>];

/** A server that this installation runs itself. Its owner signs in with the password. */
export interface LocalServerAccess {
  readonly serverId: string;
  readonly apiUrl: string;
  readonly fingerprint: string;
  readonly publicKey: string;
  readonly username: string;
  readonly password: string;
  /** False once the server was stopped or started anew: then nothing of this access may be stored. */
  readonly isCurrent: () => boolean;
}

/** Whoever keeps the connections to the servers that the person joined. */
export interface JoinedServers {
  /** In the person's own order. */
  summaries(): readonly Omit<ServerSummary, 'active' | 'activeRevision'>[];
  preview(invitation: Invitation): Promise<InvitePreview>;
  /** Answers the id of the new server, which is in the list by then. */
  join(invitation: Invitation): Promise<string>;
  presence(serverId: string): Promise<TeamPresenceSnapshot>;
  /**
   * Sends a request to the host, by its row in `TEAM_API_ROUTES`. It rejects with the words of the host when that refuses, and with
   * those of the row when the host does not offer it.
   */
  call<Route extends TeamRoute>(serverId: string, route: Route, ...input: RouteArguments<Route>): Promise<RouteAnswer<Route>>;
  /** Over the events connection. Without one the notice is lost, which does no harm. */
  tell(serverId: string, notice: TeamClientEvent): void;
  attachLocal(server: LocalServerAccess): Promise<void>;
  detachLocal(serverId: string): Promise<void>;
  /** The listener hears of a change before anybody else can ask for the servers. */
  subscribe(listener: () => void): () => void;
}

const refuse = async (): Promise<never> => {
  throw new Error(sourceText('error.remote.webRtcUnavailable'));
};

/** An installation that can reach no other one. */
export const noJoinedServers: JoinedServers = {
  summaries: () => [],
  preview: refuse,
  join: refuse,
  presence: refuse,
  call: refuse,
  tell: () => {},
  attachLocal: async () => {},
  detachLocal: async () => {},
  subscribe: () => () => {},
};
