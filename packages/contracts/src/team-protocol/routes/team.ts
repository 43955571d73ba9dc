/*
 * Declares the rows for meeting a host, joining its team, signing in, and managing members,
 * invites and sessions. Open rows serve callers who have no session yet; the others demand at
 * least the member or the admin role. Rows with `released` name the body forms of the released
 * protocol versions, and the rest have one form for all. That field also sets the default status:
 * when it names no answer, the row answers 204, otherwise 200.
 */
import { type Decoder, decoder, identifier, nullable, optional, record, type TypeOf, text } from '../../decoder-kit.ts';
import { AVATAR_IMAGE_LIMITS, INPUT_LIMITS } from '../../input-limits.ts';
import {
  decodeJoinResult,
  decodeTeamIdentity,
  parseAccountJoin,
  parseAccountLogin,
  parseIdentityRequest,
  parseInviteToken,
  parseJoin,
  parseLogin,
  parsePasswordChange,
} from '../../team-identity.ts';
import {
  decodeCreatedInvite,
  decodeInvitationTerms,
  decodeTeamInvites,
  decodeTeamSessions,
  parseCreateTeamInvite,
  parseInviteReference,
  parseSessionReference,
} from '../../team-invitations.ts';
import {
  decodeTeamMember,
  decodeTeamMembers,
  decodeTeamPresenceSnapshot,
  parseMemberReference,
  parseUpdateTeamMember,
} from '../../team-members.ts';
import { decodeSupportAnswer } from '../support.ts';
import { done, download, noFields } from './bodies.ts';
import { admins, family, get, members, open, patch, post, queryFields, remove } from './route.ts';

/**
 * Spread into rows that give no value back. The empty `released` is needed although it names
 * nothing: it turns the default status from 200 to 204.
 */
const nothing = { answer: done, released: {} };

/** What a host tells strangers, so that they know with whom they speak and how. */
export const hostRoutes = family(
  { base: '/v1', space: false },
  {
    compatibility: get(open, { request: noFields, answer: decodeSupportAnswer }),
    identity: get(open, {
      request: parseIdentityRequest,
      answer: decodeTeamIdentity,
      query: queryFields({ challenge: 'challenge' }),
      released: { answer: 'identity' },
    }),
    me: get(members, { request: noFields, answer: decodeTeamMember, released: { answer: 'member' } }),
  },
);

/**
 * Base64 writes three bytes as four characters, so twice the stored size leaves room: 3,000 bytes
 * become 4,000 characters, under a bound of 6,000.
 */
const wireLogo = record({ mimeType: text(100), data: text(AVATAR_IMAGE_LIMITS.storedBytes * 2) });
/**
 * A request may change one field and leave out the other. For the logo, null is accepted as well
 * as a picture.
 */
const wireIdentity = record({ serverName: optional(text(INPUT_LIMITS.serverName)), logo: optional(nullable(wireLogo)) });
/** The picture as base64. */
const identityChange: Decoder<TypeOf<typeof wireIdentity>> = decoder(wireIdentity, 'Invalid server identity.');

/**
 * The host demands this capability and the member looks for it first, because `offeredWith` falls
 * back to it. Without `released` the status stays 200, even though the answer is `done`.
 */
export const hostAdminRoutes = family(
  { base: '/v1/admin/host', capability: 'host-admin-v1', unsupported: 'error.team.hostIdentityUnsupported', space: false },
  { identity: post(admins, { request: identityChange, answer: done }) },
);

/**
 * The empty path of `password` is not the same as a missing one: it puts the row at /v1/join
 * itself, where the default would give /v1/join/password. `account` has no path and so lands at
 * /v1/join/account.
 */
export const joinRoutes = family(
  { base: '/v1/join', space: false },
  {
    invitationPreview: post(
      open,
      {
        request: parseInviteToken,
        answer: decodeInvitationTerms,
        released: { request: 'invitationPreview', answer: 'invitePreview' },
      },
      { path: '/preview' },
    ),
    password: post(
      open,
      { request: parseJoin, answer: decodeJoinResult, released: { request: 'join', answer: 'joined' } },
      { path: '', status: 201 },
    ),
    account: post(
      open,
      { request: parseAccountJoin, answer: decodeJoinResult, released: { request: 'joinAccount', answer: 'joined' } },
      { status: 201 },
    ),
  },
);

/**
 * Only `logout` and `password` need a session. `password` names a released request but no released
 * answer, so it answers 204 just as `logout` does.
 */
export const authRoutes = family(
  { base: '/v1/auth', space: false },
  {
    login: post(open, { request: parseLogin, answer: decodeJoinResult, released: { request: 'login', answer: 'joined' } }),
    account: post(open, {
      request: parseAccountLogin,
      answer: decodeJoinResult,
      released: { request: 'loginAccount', answer: 'joined' },
    }),
    logout: post(members, { request: noFields, ...nothing }),
    password: post(members, { request: parsePasswordChange, answer: done, released: { request: 'changePassword' } }),
  },
);

/**
 * Checks the record that the query reader builds: `?v=abc` arrives as { version: 'abc' }. Without
 * `v` the field is missing and the request is refused.
 */
const logo: Decoder<{ version: string }> = decoder(record({ version: identifier }), 'Invalid logo version.');

/**
 * Two families share one base because options hold for a whole family, and only `leave` carries
 * `offeredWith`: the member asks only hosts that announce it, while the host demands nothing. The
 * spreads merge both into one object, so a key used twice would keep the later row. Rows may share
 * a path when their methods differ, as PATCH and DELETE do on /members/{memberId}. The names in
 * braces become fields of the request record, so they must match what its decoder reads.
 */
export const teamRoutes = {
  ...family(
    { base: '/v1/team', space: false },
    {
      logo: get(members, { request: logo, answer: download, query: queryFields({ version: 'v' }) }),
      presence: get(members, { request: noFields, answer: decodeTeamPresenceSnapshot, released: { answer: 'presence' } }),
      members: get(members, { request: noFields, answer: decodeTeamMembers, released: { answer: 'members' } }),
      updateMember: patch(
        admins,
        { request: parseUpdateTeamMember, answer: decodeTeamMember, released: { request: 'memberUpdate', answer: 'member' } },
        { path: '/members/{memberId}' },
      ),
      removeMember: remove(admins, { request: parseMemberReference, ...nothing }, { path: '/members/{memberId}' }),
      invites: get(admins, { request: noFields, answer: decodeTeamInvites, released: { answer: 'invites' } }),
      createInvite: post(
        admins,
        {
          request: parseCreateTeamInvite,
          answer: decodeCreatedInvite,
          released: { request: 'newInvite', answer: 'createdInvite' },
        },
        { path: '/invites', status: 201 },
      ),
      revokeInvite: remove(admins, { request: parseInviteReference, ...nothing }, { path: '/invites/{inviteId}' }),
      sessions: get(admins, { request: noFields, answer: decodeTeamSessions, released: { answer: 'sessions' } }),
      revokeSession: remove(admins, { request: parseSessionReference, ...nothing }, { path: '/sessions/{sessionId}' }),
    },
  ),
  ...family(
    { base: '/v1/team', space: false, offeredWith: 'member-leave-v1' },
    { leave: post(members, { request: noFields, ...nothing }) },
  ),
};
