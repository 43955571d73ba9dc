/** The people of a team's server, and which of them are there. */
import {
  boolean,
  type Decoder,
  decoder,
  identifier,
  listing,
  nullable,
  oneOf,
  optional,
  type Predicate,
  type Rule,
  record,
  type TypeOf,
  text,
  time,
  where,
} from './decoder-kit.ts';
import { isWebAddress } from './external-links.ts';
import { INPUT_LIMITS } from './input-limits.ts';

export const TEAM_ROLES = ['owner', 'admin', 'member'] as const;
export type TeamRole = (typeof TEAM_ROLES)[number];
const memberFields = {
  id: identifier,
  username: text(INPUT_LIMITS.email),
  email: nullable(text(INPUT_LIMITS.email)),
  name: nullable(text(INPUT_LIMITS.accountName)),
  avatarUrl: optional(nullable(where(text(INPUT_LIMITS.avatarUrl), isWebAddress))),
  role: oneOf(TEAM_ROLES),
  createdAt: time,
  disabled: boolean,
};
const member = record(memberFields);
export interface TeamMember extends TypeOf<typeof member> {}
export const teamMember: Rule<TeamMember> = member;

const present = record({ ...memberFields, online: boolean, typingAgentId: nullable(identifier) });
/** `typingAgentId`: the agent in whose chat the member types. */
export interface PresenceMember extends TypeOf<typeof present> {}
export const isTeamPresenceMember: Predicate<PresenceMember> = present.is;
const presence = record({
  /** Null before the host has an identity. */
  serverId: nullable(identifier),
  members: listing<PresenceMember>(present, 'present member', INPUT_LIMITS.teamMembers),
  updatedAt: time,
});
export interface TeamPresenceSnapshot extends TypeOf<typeof presence> {}
export const teamPresenceSnapshot: Rule<TeamPresenceSnapshot> = presence;
export const isTeamPresenceSnapshot: Predicate<TeamPresenceSnapshot> = presence.is;

const update = record({ memberId: identifier, role: optional(oneOf(['admin', 'member'])), disabled: optional(boolean) });
/** Nobody becomes an owner by it. */
export interface TeamMemberUpdate extends TypeOf<typeof update> {}
export const parseUpdateTeamMember: Decoder<TeamMemberUpdate> = decoder<TeamMemberUpdate>(update, 'Invalid team member update.');
export const parseMemberId: Decoder<string> = decoder(identifier, 'Invalid team member.');
const memberReference = record({ memberId: identifier });
export const parseMemberReference: Decoder<{ memberId: string }> = decoder(memberReference, 'Invalid team member.');

export const decodeTeamMember: Decoder<TeamMember> = decoder(teamMember, 'Invalid team member.');
export const decodeTeamMembers: Decoder<TeamMember[]> = decoder(listing(teamMember, 'team member'), 'Invalid team member list.');
export const decodeTeamPresenceSnapshot: Decoder<TeamPresenceSnapshot> = decoder(teamPresenceSnapshot, 'Invalid team presence.');

const typing = record({ agentId: nullable(identifier), typing: boolean });
export const parseTyping: Decoder<TypeOf<typeof typing>> = decoder(typing, 'Invalid typing notice.');
