/** Groups of friends, what the person sends to friends and groups, and what the desktop may notify of. */
import {
  anyText,
  boolean,
  count,
  cutList,
  type Decoder,
  decoder,
  fieldDecoder,
  list,
  listing,
  mapOf,
  nullable,
  oneOf,
  optional,
  prepared,
  type Rule,
  record,
  spare,
  type TypeOf,
  text,
  visible,
  where,
} from './decoder-kit.ts';
import { isDynamicRecord } from './runtime-values.ts';
import { SOCIAL_FORMATS, SOCIAL_TEXT_LIMIT } from './social-messages.ts';
import { socialPhotoRef, socialProfile } from './social-profiles.ts';
import { sentWorkRequestBlock } from './social-work.ts';
import { friendSendKey } from './ui-block-state.ts';

const shortId = text(80);
const name = text(40);
const picture = text(2048);
/** People of a group, its owner included. */
export const SOCIAL_GROUP_MEMBERS = 20;
/**
 * One place is kept for the owner: with 20 people in a group, a list of the others holds at most
 * 19 ids.
 */
const others = list(anyText, SOCIAL_GROUP_MEMBERS - 1);

/**
 * A member list that is too long is cut to the limit instead of making the group unreadable: 25
 * members are read as the first 20.
 */
const group = record({
  id: shortId,
  name,
  avatar: nullable(picture),
  ownerId: shortId,
  /** A device keeps the copy with the higher one. */
  rev: count,
  createdAt: text(40),
  members: cutList(listing(socialProfile, 'group member'), SOCIAL_GROUP_MEMBERS),
  photo: spare(socialPhotoRef, 'photo of a group'),
});
export interface SocialGroup extends TypeOf<typeof group> {}
/**
 * Fills one key before a rule sees the value. Both a missing key and null take the fallback. The
 * input is copied, not changed, and anything that is not a record passes through for the rule
 * itself to refuse.
 */
const withDefaults =
  (key: string, fallback: unknown) =>
  (value: unknown): unknown =>
    isDynamicRecord(value) ? { ...value, [key]: value[key] ?? fallback } : value;
/**
 * A group that comes without an avatar is read as one whose avatar is null.
 */
export const socialGroup: Rule<SocialGroup> = prepared<SocialGroup>(group, withDefaults('avatar', null));
export const decodeSocialGroup: Decoder<SocialGroup> = decoder(socialGroup, 'Invalid group.');

const created = record({ name, avatar: spare(picture, 'group picture'), memberIds: others });
export interface SocialGroupCreateInput extends TypeOf<typeof created> {}
const readCreated = fieldDecoder<SocialGroupCreateInput>(created, 'Invalid group input.');
/**
 * The default goes in before the rule runs, so a group can be created without naming members. An
 * explicit null counts as an empty list too.
 */
export const decodeSocialGroupCreateInput: Decoder<SocialGroupCreateInput> = (value) =>
  readCreated(withDefaults('memberIds', [])(value));

const updated = record({ groupId: shortId, name: optional(name), avatar: optional(nullable(picture)) });
export interface SocialGroupUpdateInput extends TypeOf<typeof updated> {}
/**
 * At least one change is required. An avatar of null is a change, while undefined is none: a group
 * id with a null avatar passes, the group id alone does not.
 */
export const decodeSocialGroupUpdateInput: Decoder<SocialGroupUpdateInput> = decoder(
  where<SocialGroupUpdateInput>(updated, (input) => input.name !== undefined || input.avatar !== undefined),
  'Invalid group update.',
);

export interface SocialGroupMembersInput {
  groupId: string;
  accountIds: string[];
}
/**
 * Between 1 and 19 ids; unlike creation, an empty list is refused here.
 */
export const decodeSocialGroupMembersInput: Decoder<SocialGroupMembersInput> = fieldDecoder(
  record({ groupId: shortId, accountIds: where(others, (ids) => ids.length > 0) }),
  'Invalid group members.',
);

const targetId = visible(80);
const target = record({ ownerId: targetId, kind: oneOf(['friend', 'group']), id: targetId, messageId: targetId });
/** The chat that opens when the person clicks a notification. */
export interface SocialNotificationTarget extends TypeOf<typeof target> {}
export const decodeSocialNotificationTarget: Decoder<SocialNotificationTarget> = decoder<SocialNotificationTarget>(
  target,
  'Invalid friend notification target.',
);

/**
 * Bounds the muted list and the maps of names, separately for each of them.
 */
export const NOTIFICATION_STATE_LIMIT = 2000;
const names = mapOf(text(200), NOTIFICATION_STATE_LIMIT, shortId);
/**
 * A muted key may have 90 characters, enough for "friend:" with an id of 80, which makes 87. The
 * pattern looks at the prefix alone.
 */
const notifications = record({
  ownerId: shortId,
  enabled: boolean,
  showText: boolean,
  sound: optional(boolean),
  /** The kind of a chat, a colon and its id. */
  muted: list(
    where(text(90), (key) => /^(?:friend|group):/.test(key)),
    NOTIFICATION_STATE_LIMIT,
  ),
  unread: count,
  /** Open friend requests. */
  requests: count,
  /** Display names by account id, and names of groups by group id. */
  names,
  groups: names,
});
export interface SocialNotificationState extends TypeOf<typeof notifications> {}
export const decodeSocialNotificationState: Decoder<SocialNotificationState> = fieldDecoder<SocialNotificationState>(
  notifications,
  'Invalid friend notification state.',
);

/**
 * Spread into both the direct and the group message, so a field added here is accepted by both.
 */
const sendFields = {
  /** The account that the page believes is signed in. */
  expectedAccountId: optional(shortId),
  text: text(SOCIAL_TEXT_LIMIT),
  fileIds: optional(list(anyText, 10)),
  /** By which the service knows a repeated send. */
  clientKey: optional(friendSendKey),
  format: optional(oneOf(SOCIAL_FORMATS)),
  replyToMessageId: optional(shortId),
  workRequest: optional(sentWorkRequestBlock),
};
const direct = record({ accountId: shortId, ...sendFields });
export interface SocialSendInput extends TypeOf<typeof direct> {}
const readDirect = fieldDecoder<SocialSendInput>(direct, 'Invalid message input.');
/**
 * The field rules cannot compare two fields, so the recipient is checked after them. A work
 * request for ada in a message to bo throws, with the same words as a malformed request.
 */
export const decodeSocialSendInput: Decoder<SocialSendInput> = (value) => {
  const input = readDirect(value);
  if (input.workRequest && input.workRequest.targetAccountId !== input.accountId) throw new Error('Invalid workRequest.');
  return input;
};
const toGroup = record({ groupId: shortId, ...sendFields });
export interface SocialGroupSendInput extends TypeOf<typeof toGroup> {}
/**
 * A group message names no single recipient, so the target of its work request is not compared
 * with anything here.
 */
export const decodeSocialGroupSendInput: Decoder<SocialGroupSendInput> = fieldDecoder<SocialGroupSendInput>(
  toGroup,
  'Invalid group message.',
);

const fileName = text(200);
const fileAction = record({ fileId: shortId, name: fileName, action: oneOf(['open', 'reveal', 'save']) });
export interface SocialFileActionInput extends TypeOf<typeof fileAction> {}
export const decodeSocialFileActionInput: Decoder<SocialFileActionInput> = fieldDecoder<SocialFileActionInput>(
  fileAction,
  'Invalid file action.',
);

/**
 * Counts characters of base64, not bytes. Four characters carry three bytes, so the limit allows a
 * file of at most 10,500,000 bytes.
 */
export const SOCIAL_FILE_BASE64_LIMIT = 14_000_000;
const upload = record({
  expectedAccountId: optional(shortId),
  name: fileName,
  dataBase64: text(SOCIAL_FILE_BASE64_LIMIT),
});
export interface SocialUploadInput extends TypeOf<typeof upload> {}
export const decodeSocialUploadInput: Decoder<SocialUploadInput> = fieldDecoder<SocialUploadInput>(upload, 'Invalid upload.');
