/** What a team's host tells its members about the team itself, beside the events of its agents. */
import {
  boolean,
  type Decoder,
  decoder,
  identifier,
  list,
  nullable,
  type Predicate,
  type Rule,
  record,
  type TypeOf,
  text,
  variants,
  where,
} from './decoder-kit.ts';
import { directMessage, isBetweenTwo } from './direct-messages.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { type TeamPresenceSnapshot, teamPresenceSnapshot } from './team-members.ts';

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

/** What a page hears of one server among several. */
export interface ScopedTeamPresence {
  readonly serverId: string;
  readonly snapshot: TeamPresenceSnapshot;
}
export const decodeScopedTeamPresence: Decoder<ScopedTeamPresence> = decoder(
  record({ serverId: identifier, snapshot: teamPresenceSnapshot }),
  'Invalid presence event.',
);

export interface ScopedTeamEvent<Type extends TeamRealtimeEvent['type']> {
  readonly serverId: string;
  readonly event: Extract<TeamRealtimeEvent, { type: Type }>;
}
const scopedEvent = <Type extends TeamRealtimeEvent['type']>(type: Type, sentence: string): Decoder<ScopedTeamEvent<Type>> => {
  const event = where(teamRealtimeEvent as Rule<ScopedTeamEvent<Type>['event']>, (value) => value.type === type);
  return decoder(record({ serverId: identifier, event }), sentence);
};
export const decodeScopedDirectMessage: Decoder<ScopedTeamEvent<'team-direct-message'>> = scopedEvent(
  'team-direct-message',
  'Invalid direct message event.',
);
export const decodeScopedDirectTyping: Decoder<ScopedTeamEvent<'team-direct-typing'>> = scopedEvent(
  'team-direct-typing',
  'Invalid direct typing event.',
);
