/** What a team's host tells its members about the team itself, beside the events of its agents. */
import {
  boolean,
  identifier,
  list,
  nullable,
  type Predicate,
  type Rule,
  type TypeOf,
  text,
  variants,
  where,
} from './decoder-kit.ts';
import { directMessage, isBetweenTwo } from './direct-messages.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { teamPresenceSnapshot } from './team-members.ts';

const events = variants('type', {
  'team-identity': {
    serverId: identifier,
    serverName: text(INPUT_LIMITS.serverName),
    /** Changes with the server's logo. */
    logoVersion: nullable(identifier),
  },
  'team-presence': { snapshot: teamPresenceSnapshot },
  /** `memberIds`: the sender, then the recipient. */
  'team-direct-message': { message: directMessage, memberIds: list(identifier, 2) },
  'team-direct-typing': { senderMemberId: identifier, recipientMemberId: identifier, typing: boolean },
});
export type TeamRealtimeEvent = TypeOf<typeof events>;
const isConsistent = (event: TeamRealtimeEvent): boolean => {
  if (event.type === 'team-direct-typing') return isBetweenTwo(event);
  if (event.type !== 'team-direct-message') return true;
  const { message, memberIds } = event;
  return memberIds.length === 2 && memberIds[0] === message.senderMemberId && memberIds[1] === message.recipientMemberId;
};
export const teamRealtimeEvent: Rule<TeamRealtimeEvent> = where(events, isConsistent);
export const isTeamRealtimeEvent: Predicate<TeamRealtimeEvent> = teamRealtimeEvent.is;
