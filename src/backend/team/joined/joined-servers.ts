import type { Invitation } from '@tevu/contracts/server-joining';
import type { ServerSummary } from '@tevu/contracts/servers';
import type { InvitePreview } from '@tevu/contracts/team-invitations';
import type { TeamPresenceSnapshot } from '@tevu/contracts/team-members';
import { sourceText } from '@tevu/i18n/source-text';

/** Whoever keeps the connections to the servers that the person joined. */
export interface JoinedServers {
  /** In the person's own order. */
  summaries(): readonly Omit<ServerSummary, 'active' | 'activeRevision'>[];
  preview(invitation: Invitation): Promise<InvitePreview>;
  /** Answers the id of the new server, which is in the list by then. */
  join(invitation: Invitation): Promise<string>;
  presence(serverId: string): Promise<TeamPresenceSnapshot>;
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
  subscribe: () => () => {},
};
