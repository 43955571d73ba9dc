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

const creation = record({
  role: oneOf(INVITATION_ROLES),
  email: optional(nullable(text(INPUT_LIMITS.email))),
  permanent: optional(boolean),
});
export interface TeamInviteRequest {
  readonly role: (typeof INVITATION_ROLES)[number];
  /** Only this address may use the invitation. */
  readonly email?: string;
  readonly permanent?: true;
}
const readCreation = decoder(creation, 'Invitation details are required.');
export const parseCreateTeamInvite: Decoder<TeamInviteRequest> = (value) => {
  const { role, email, permanent } = readCreation(value);
  const address = email?.trim();
  return { role, ...(address && { email: address }), ...(permanent && { permanent }) };
};
export const parseInviteId: Decoder<string> = decoder(identifier, 'Invalid team invitation.');
export const parseInviteReference: Decoder<{ inviteId: string }> = decoder(
  record({ inviteId: identifier }),
  'Invalid team invitation.',
);

const created = record({
  ...inviteFields,
  inviteUrl: text(INPUT_LIMITS.inviteUrl),
  desktopInviteUrl: optional(text(INPUT_LIMITS.inviteUrl)),
});
/** The links are told once, to whoever made the invitation. */
export interface CreatedInvite extends TypeOf<typeof created> {}
export const decodeCreatedInvite: Decoder<CreatedInvite> = fieldDecoder<CreatedInvite>(created, 'Invalid team invitation.');

const termsFields = { role: oneOf(INVITATION_ROLES), expiresAt: time, emailBound: boolean, permanent: boolean };
const terms = record(termsFields);
/** What the host says of an invitation, before it is taken. */
export interface InvitationTerms extends TypeOf<typeof terms> {}
export const decodeInvitationTerms: Decoder<InvitationTerms> = decoder<InvitationTerms>(terms, 'Invalid invitation.');

const preview = record({
  ...termsFields,
  serverId: identifier,
  serverName: anyText,
  /** Where the server answers. */
  apiHostname: anyText,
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
export const parseSessionId: Decoder<string> = decoder(identifier, 'Invalid team session.');
export const parseSessionReference: Decoder<{ sessionId: string }> = decoder(
  record({ sessionId: identifier }),
  'Invalid team session.',
);
export const decodeTeamSessions: Decoder<TeamSession[]> = decoder(
  listing<TeamSession>(session, 'team session'),
  'Invalid team session list.',
);
