/** Invitations to a team's server, and the sign-ins that they led to. */
import {
  anyText,
  boolean,
  count,
  type Decoder,
  decoder,
  fieldDecoder,
  identifier,
  listing,
  nullable,
  oneOf,
  optional,
  record,
  type TypeOf,
  text,
  time,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';

/** Nobody is invited as an owner. */
export const INVITATION_ROLES = ['admin', 'member'] as const;

const inviteFields = {
  role: oneOf(INVITATION_ROLES),
  id: identifier,
  expiresAt: time,
  usedAt: nullable(time),
  /** Only this address may use the invitation. */
  email: nullable(text(INPUT_LIMITS.email)),
  /** It never expires, and serves many. */
  permanent: boolean,
  useCount: count,
};
const invite = record(inviteFields);
export interface TeamInvite extends TypeOf<typeof invite> {}
export const decodeTeamInvites: Decoder<TeamInvite[]> = decoder(
  listing<TeamInvite>(invite, 'team invitation'),
  'Invalid team invitation list.',
);

const created = record({
  ...inviteFields,
  inviteUrl: text(INPUT_LIMITS.inviteUrl),
  desktopInviteUrl: optional(text(INPUT_LIMITS.inviteUrl)),
});
/** The links are told once, to whoever made the invitation. */
export interface CreatedInvite extends TypeOf<typeof created> {}
export const decodeCreatedInvite: Decoder<CreatedInvite> = fieldDecoder<CreatedInvite>(created, 'Invalid team invitation.');

const preview = record({
  role: oneOf(INVITATION_ROLES),
  serverId: identifier,
  serverName: anyText,
  /** Where the server answers. */
  apiHostname: anyText,
  expiresAt: time,
  emailBound: boolean,
  permanent: boolean,
});
/** What an invitation leads to, before it is taken. */
export interface InvitePreview extends TypeOf<typeof preview> {}
export const decodeInvitePreview: Decoder<InvitePreview> = fieldDecoder<InvitePreview>(preview, 'Invalid invite preview.');

const session = record({
  id: identifier,
  memberId: identifier,
  username: text(INPUT_LIMITS.email),
  createdAt: time,
  expiresAt: time,
});
export interface TeamSession extends TypeOf<typeof session> {}
export const decodeTeamSessions: Decoder<TeamSession[]> = decoder(
  listing<TeamSession>(session, 'team session'),
  'Invalid team session list.',
);
