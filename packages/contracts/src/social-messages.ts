/**
 * Messages between friends and in groups. What carries the message itself is refused whole when a field is wrong; a block
 * that only adds to it is left out, since the text still holds what the person wrote.
 */
import {
  anyText,
  boolean,
  count,
  cutList,
  type Decoder,
  decoder,
  fieldDecoder,
  filled,
  instant,
  list,
  listing,
  literal,
  matching,
  nullable,
  oneOf,
  optional,
  prepared,
  REFUSED,
  type Rule,
  record,
  spare,
  type TypeOf,
  text,
  variants,
  visible,
  when,
  where,
} from './decoder-kit.ts';
import { isDynamicRecord, isString } from './runtime-values.ts';
import { type SocialChat, shownName, socialChat, workRequestBlock } from './social-work.ts';

export const SOCIAL_TEXT_LIMIT = 16_000;
const shortId = text(80);

/** One emoji, and nothing else. */
export const isSocialReactionEmoji = (value: unknown): value is string => isString(value) && /^\p{RGI_Emoji}$/v.test(value);
const emoji: Rule<string> = when(isSocialReactionEmoji);

export const GROUP_EVENT_TYPES = ['created', 'added', 'removed', 'left', 'renamed'] as const;
const group = record({
  id: shortId,
  /** The message's id within the group, which reactions name. */
  mid: shortId,
  /** The group's revision when the message was written. */
  rev: count,
  /** Set on a notice of a change to the group: who did what to whom. */
  event: optional(record({ type: oneOf(GROUP_EVENT_TYPES), actor: shortId, targets: cutList(list(anyText), 20) })),
});
export interface SocialGroupBlock extends TypeOf<typeof group> {}

const file = record({ id: anyText, name: anyText, size: count, sha256: anyText });
export interface SocialFile extends TypeOf<typeof file> {}
export const socialFile: Rule<SocialFile> = file;
export const decodeSocialFile: Decoder<SocialFile> = fieldDecoder<SocialFile>(file, 'Invalid file.');

const reaction = record({ accountId: anyText, emoji });
export interface SocialReaction extends TypeOf<typeof reaction> {}

const agentName = visible(120);
const agentReply = record({
  /** The work request that the message answers; null for the answer to a call in the chat. */
  invocationId: nullable(filled(80)),
  /** By its public id, never by its id on the owner's computer. */
  agent: record({ ownerAccountId: agentName, agentPublicId: agentName, name: agentName }),
});
export interface SocialAgentReply extends TypeOf<typeof agentReply> {}

/** 32 random bytes that let one friend take one invitation. */
export const PROJECT_INVITE_GRANT_PATTERN = /^[A-Za-z0-9_-]{43}$/;
/** The server that an invitation link names. */
export const socialInviteLinkServer = (link: string): string | null =>
  URL.canParse(link) ? new URL(link).searchParams.get('server') : null;
const inviteName = shownName(120);
const projectInvite = where(
  record({
    inviteUrl: where(text(2048), (link) => link.startsWith('tevu://join?')),
    serverId: inviteName,
    projectId: inviteName,
    hostName: inviteName,
    projectName: inviteName,
    role: oneOf(['editor', 'viewer']),
    canRun: boolean,
    expiresAt: instant,
    grant: matching(PROJECT_INVITE_GRANT_PATTERN),
  }),
  (invite) => socialInviteLinkServer(invite.inviteUrl) === invite.serverId,
);
export interface SocialProjectInvite extends TypeOf<typeof projectInvite> {}

export const SOCIAL_FORMATS = ['plain', 'markdown'] as const;
const envelope = record({
  /** 1: between two friends. 2: in a group. */
  v: oneOf([1, 2]),
  group: optional<SocialGroupBlock>(group),
  id: anyText,
  text: text(SOCIAL_TEXT_LIMIT),
  files: list(socialFile),
  /** Null when the service names no sender. */
  senderAccountId: nullable(anyText),
  format: spare(oneOf(SOCIAL_FORMATS), 'format of a message'),
  replyToMessageId: spare(shortId, 'answered message'),
  reactions: spare(listing<SocialReaction>(reaction, 'reaction'), 'reactions of a message'),
  agentReply: spare<SocialAgentReply>(agentReply, 'agent reply of a message'),
  projectInvite: spare<SocialProjectInvite>(projectInvite, 'project invitation of a message'),
  workRequest: spare(workRequestBlock, 'work request of a message'),
});
export interface SocialEnvelope extends TypeOf<typeof envelope> {}
/** The service leaves an unknown sender out, and spells the answered message its own way. */
const asKept = (value: unknown): unknown =>
  isDynamicRecord(value)
    ? {
        ...value,
        senderAccountId: value.senderAccountId ?? null,
        replyToMessageId: value.replyToMessageId ?? value.reply_to_message_id,
      }
    : value;
export const socialEnvelope: Rule<SocialEnvelope> = prepared(
  where<SocialEnvelope>(envelope, (message) => message.v === 1 || message.group !== undefined),
  asKept,
);
export const decodeSocialEnvelope: Decoder<SocialEnvelope> = decoder(socialEnvelope, 'Invalid envelope.');

const reactionEvent = record({
  /** For a group message, its id within the group. */
  messageId: shortId,
  accountId: shortId,
  /** Null takes the reaction back. */
  emoji: nullable(emoji),
  updatedAt: text(40),
  groupId: optional(shortId),
});
export interface SocialReactionEvent extends TypeOf<typeof reactionEvent> {}
export const decodeSocialReactionEvent: Decoder<SocialReactionEvent> = fieldDecoder<SocialReactionEvent>(
  reactionEvent,
  'Invalid reaction event.',
);
const setReaction = record({ messageId: shortId, emoji: nullable(emoji), groupId: optional(shortId) });
export interface SocialSetReactionInput extends TypeOf<typeof setReaction> {}
export const decodeSocialSetReactionInput: Decoder<SocialSetReactionInput> = fieldDecoder<SocialSetReactionInput>(
  setReaction,
  'Invalid reaction.',
);

// The owner calls one of their agents into a chat.

export interface SocialAskAgentInput {
  chat: SocialChat;
  messageId: string;
  agentId: string;
}
export const decodeSocialAskAgentInput: Decoder<SocialAskAgentInput> = fieldDecoder(
  record({ chat: socialChat, messageId: shortId, agentId: text(120) }),
  'Invalid ask agent.',
);
/** A retry helps after "no-answer" and "usage-limit" only. */
export const ASK_AGENT_FAILURES = ['unsupported', 'no-answer', 'usage-limit', 'not-yours', 'agent-gone'] as const;
const results = { answered: { replyId: shortId }, failed: { reason: oneOf(ASK_AGENT_FAILURES) } };
const askResult = variants('status', results);
export type SocialAskAgentResult = TypeOf<typeof askResult>;
export const decodeSocialAskAgentResult: Decoder<SocialAskAgentResult> = decoder(askResult, 'Invalid ask agent result.');

const caller = { agentId: filled(120), name: filled(160) };
const guestCall = variants('status', {
  answering: caller,
  answered: { ...caller, ...results.answered },
  failed: { ...caller, ...results.failed },
});
/** What this device remembers of an own message that called an agent. It is never sent. */
export type SocialGuestCall = TypeOf<typeof guestCall>;
export const readSocialGuestCall = (value: unknown): SocialGuestCall | undefined => {
  const read = guestCall.read(value);
  return read === REFUSED ? undefined : read;
};

const sendResult = record({
  id: anyText,
  /** The recipients that the service took the message for, and how many of them were connected. */
  targets: count,
  live: optional(count),
  /** The service will tell when the message has arrived. */
  tracksDelivery: spare(literal(true), 'delivery mark'),
});
export interface SocialSendResult extends TypeOf<typeof sendResult> {}
export const decodeSocialSendResult: Decoder<SocialSendResult> = fieldDecoder<SocialSendResult>(
  sendResult,
  'Invalid send result.',
);

const delivered = record({ messageId: shortId, deliveredAt: text(40), groupMessageId: optional(shortId) });
/** A message of this account has arrived. */
export interface SocialDelivered extends TypeOf<typeof delivered> {}
export const decodeSocialDelivered: Decoder<SocialDelivered> = fieldDecoder<SocialDelivered>(delivered, 'Invalid delivered.');
