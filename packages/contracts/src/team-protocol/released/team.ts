/** The people of a team, as the released versions carry them. */
import { anyText, boolean, integer, list, nullable, oneOf, optional, record, text, where } from '../../decoder-kit.ts';
import { id, pageInfo, revision, timestamp, webAddress } from './values.ts';

/**
 * Rules for members, their presence, invitations, sessions and the direct messages between two
 * people. Shared field sets are spread into the longer and shorter forms of a record, so that, for
 * instance, an invitation looks the same in a list and when just made.
 */
const role = oneOf(['owner', 'admin', 'member']);
const avatarUrl = nullable(webAddress(2048));
const person = { id, username: text(254), email: nullable(text(254)), name: nullable(text(120)) };
export const member = record({ ...person, avatarUrl, role, createdAt: timestamp, disabled: boolean });
/**
 * Here avatarUrl may be missing as well as null, while member requires the field.
 */
export const presence = record({
  serverId: nullable(id),
  members: list(
    record({
      ...person,
      avatarUrl: optional(avatarUrl),
      role,
      createdAt: timestamp,
      disabled: boolean,
      online: boolean,
      typingBotId: nullable(id),
    }),
    100,
  ),
  updatedAt: timestamp,
});

/**
 * Leaves out owner, so no invitation can carry that role.
 */
const invited = oneOf(['admin', 'member']);
const inviteFields = {
  id,
  role: invited,
  expiresAt: timestamp,
  usedAt: nullable(timestamp),
  email: nullable(text(254)),
  permanent: optional(boolean),
  useCount: optional(integer(0)),
};
export const invite = record(inviteFields);
/**
 * The addresses stand in this form alone; the invite rule used for lists does not have them.
 */
export const createdInvite = record({ ...inviteFields, inviteUrl: text(8192), desktopInviteUrl: optional(text(8192)) });
export const invitePreview = record({ role: invited, expiresAt: timestamp, emailBound: boolean, permanent: boolean });
export const session = record({ id, memberId: id, username: text(254), createdAt: timestamp, expiresAt: timestamp });
export const joined = record({ member, sessionToken: text(512, 1) });

/**
 * challenge and signature are optional, so an identity without proof still passes; a caller that
 * needs the proof must check that both are there.
 */
export const identity = record({
  serverId: id,
  serverName: text(120),
  fingerprint: text(256),
  publicKey: text(8192),
  enabledOnLaunch: boolean,
  logoVersion: nullable(id),
  challenge: optional(text(256)),
  signature: optional(text(512)),
});

/**
 * A message to oneself is refused by the comparison of both ids, which the field rules cannot
 * express.
 */
export const directMessage = where(
  record({
    id,
    threadId: id,
    senderMemberId: id,
    recipientMemberId: id,
    text: text(20_000),
    createdAt: timestamp,
    sequence: integer(0),
  }),
  (one) => one.senderMemberId !== one.recipientMemberId,
);
export const directThread = record({
  threadId: id,
  otherMemberId: id,
  lastMessage: directMessage,
  unreadCount: integer(0),
  updatedAt: timestamp,
});
export const directReadState = record({
  unreadCount: integer(0),
  firstUnreadMessageId: nullable(id),
  throughSequence: integer(0),
});
/**
 * Shared by the whole conversation and the page, which differ by pageInfo alone.
 */
const directFields = {
  threadId: id,
  otherMemberId: id,
  messages: list(directMessage),
  revision,
  readState: optional(directReadState),
};
export const directConversation = record(directFields);
export const directConversationPage = record({ ...directFields, pageInfo });
/**
 * Bare fields for the events table, which adds the type.
 */
export const identityNews = { serverId: id, serverName: anyText, logoVersion: nullable(id) };
