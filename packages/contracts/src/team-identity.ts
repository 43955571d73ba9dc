/** How a host shows who it is, and how somebody becomes a member of its team. */
import {
  boolean,
  type Decoder,
  decoder,
  filled,
  identifier,
  matching,
  nullable,
  optional,
  type Rule,
  record,
  type TypeOf,
  text,
} from './decoder-kit.ts';
import { HOST_PUBLIC_KEY_LIMIT } from './host-key-handover.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { type TeamMember, teamMember } from './team-members.ts';

/**
 * What a host signs for any stranger. It holds nothing but these letters, and every other text that the host's key signs is a JSON
 * list: so no signature of a challenge can pass for another statement.
 */
export const identityChallenge: Rule<string> = matching(/^[A-Za-z0-9_-]{16,128}$/);
const challengeRequest = record({ challenge: optional(identityChallenge) });
export interface IdentityRequest extends TypeOf<typeof challengeRequest> {}
export const parseIdentityRequest: Decoder<IdentityRequest> = decoder<IdentityRequest>(
  challengeRequest,
  'Invalid identity challenge.',
);

const identity = record({
  serverId: identifier,
  serverName: text(INPUT_LIMITS.serverName),
  fingerprint: text(256),
  /** PEM. */
  publicKey: text(HOST_PUBLIC_KEY_LIMIT),
  enabledOnLaunch: boolean,
  logoVersion: nullable(identifier),
  challenge: optional(identityChallenge),
  signature: optional(text(512)),
});
/** The signature proves that the host holds the key now. */
export interface TeamIdentity extends TypeOf<typeof identity> {}
export const decodeTeamIdentity: Decoder<TeamIdentity> = decoder<TeamIdentity>(identity, 'Invalid team identity.');

export const TEAM_PASSWORD_LIMITS = { minimum: 12, maximum: 256 } as const;
export const teamUsername: Rule<string> = matching(/^[a-z0-9._-]{3,64}$/);
export const teamPassword: Rule<string> = text(TEAM_PASSWORD_LIMITS.maximum, TEAM_PASSWORD_LIMITS.minimum);
const token = filled(512);
const ticket = filled(16_384);

const inviteTokenFields = record({ inviteToken: token });
export const parseInviteToken: Decoder<{ inviteToken: string }> = decoder(inviteTokenFields, 'Invalid invitation.');
const joining = record({ inviteToken: token, username: teamUsername, password: teamPassword });
export interface JoinRequest extends TypeOf<typeof joining> {}
export const parseJoin: Decoder<JoinRequest> = decoder<JoinRequest>(
  joining,
  'Invalid user name or password: the name takes 3 to 64 small letters, digits, dots and hyphens, the password 12 characters or more.',
);
const accountJoining = record({ inviteToken: token, accountTicket: ticket });
export interface AccountJoinRequest extends TypeOf<typeof accountJoining> {}
export const parseAccountJoin: Decoder<AccountJoinRequest> = decoder<AccountJoinRequest>(accountJoining, 'Invalid invitation.');

/** Unlike a new name and password, these are only compared. */
const login = record({ username: text(INPUT_LIMITS.email), password: text(TEAM_PASSWORD_LIMITS.maximum) });
export interface LoginRequest extends TypeOf<typeof login> {}
export const parseLogin: Decoder<LoginRequest> = decoder<LoginRequest>(login, 'Invalid sign-in.');
export const parseAccountLogin: Decoder<{ accountTicket: string }> = decoder(
  record({ accountTicket: ticket }),
  'Invalid sign-in.',
);
const passwordChange = record({ currentPassword: text(TEAM_PASSWORD_LIMITS.maximum), newPassword: teamPassword });
export interface PasswordChange extends TypeOf<typeof passwordChange> {}
export const parsePasswordChange: Decoder<PasswordChange> = decoder<PasswordChange>(
  passwordChange,
  'Invalid password: it takes 12 characters or more.',
);

const joined = record({ member: teamMember, sessionToken: token });
/** The token opens the session of a new member, or of one who signed in. */
export interface JoinResult {
  readonly member: TeamMember;
  readonly sessionToken: string;
}
export const decodeJoinResult: Decoder<JoinResult> = decoder<JoinResult>(joined, 'Invalid answer to the sign-in.');
