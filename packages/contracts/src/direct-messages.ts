/** Messages between two members of a team's server. */
import { historyExtentFields, pageAnchor } from './conversation-snapshot.ts';
import {
  boolean,
  count,
  type Decoder,
  decoder,
  identifier,
  integer,
  listing,
  nullable,
  optional,
  type Predicate,
  prepared,
  type Rule,
  record,
  type TypeOf,
  text,
  time,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { isDynamicRecord } from './runtime-values.ts';

const messageRecord = record({
  id: identifier,
  threadId: identifier,
  senderMemberId: identifier,
  recipientMemberId: identifier,
  text: text(INPUT_LIMITS.directMessageText),
  createdAt: time,
  /** The message's place in its thread. */
  sequence: count,
});
export interface DirectMessage extends TypeOf<typeof messageRecord> {}
interface Pair {
  senderMemberId: string;
  recipientMemberId: string;
}
/**
 * Works as the extra condition of the rule below, so it runs only once both ids have passed as
 * identifiers. A message whose sender and recipient are the same id is refused.
 */
export const isBetweenTwo = ({ senderMemberId, recipientMemberId }: Pair): boolean => senderMemberId !== recipientMemberId;
export const directMessage: Rule<DirectMessage> = where<DirectMessage>(messageRecord, isBetweenTwo);
export const isDirectMessage: Predicate<DirectMessage> = directMessage.is;
export const decodeDirectMessage: Decoder<DirectMessage> = decoder(directMessage, 'Invalid direct message.');

/**
 * The last message must itself pass the direct message rule. One that does not fit refuses the
 * summary, since the field is neither optional nor spare.
 */
const thread = record({
  threadId: identifier,
  otherMemberId: identifier,
  lastMessage: directMessage,
  unreadCount: count,
  updatedAt: time,
});
export interface DirectThreadSummary extends TypeOf<typeof thread> {}
export const decodeDirectThreadSummary: Decoder<DirectThreadSummary> = decoder<DirectThreadSummary>(
  thread,
  'Invalid direct thread.',
);
/**
 * One bad summary does not cost the others: it is dropped and reported as "direct thread". The
 * decoder throws only when the value is no array, and an empty array gives an empty list.
 */
export const decodeDirectThreads: Decoder<DirectThreadSummary[]> = decoder(
  listing<DirectThreadSummary>(thread, 'direct thread'),
  'Invalid direct thread list.',
);

const readState = record({ unreadCount: count, firstUnreadMessageId: nullable(identifier), throughSequence: count });
export interface DirectReadState extends TypeOf<typeof readState> {}
export const decodeDirectConversationReadState: Decoder<DirectReadState> = decoder<DirectReadState>(
  readState,
  'Invalid direct read state.',
);
/**
 * Shared by the whole conversation and its pages, so both treat messages alike: bad ones are
 * dropped and reported, and the rest stay. A read state may be missing, but a malformed one
 * refuses the whole conversation.
 */
const conversationFields = {
  threadId: identifier,
  otherMemberId: identifier,
  messages: listing(directMessage, 'direct message'),
  revision: count,
  readState: optional<DirectReadState>(readState),
};
const conversation = record(conversationFields);
export interface DirectConversation extends TypeOf<typeof conversation> {}
export const decodeDirectConversation: Decoder<DirectConversation> = decoder<DirectConversation>(
  conversation,
  'Invalid direct conversation.',
);
const pageInfo = record({ hasOlder: boolean, olderCursor: nullable(text(2048)), ...historyExtentFields });
/**
 * Here the page details are required. The plain conversation decoder accepts the same value but
 * leaves them out of its copy, because a record reads only the keys it knows.
 */
const page = record({ ...conversationFields, pageInfo });
export interface DirectConversationPage extends TypeOf<typeof page> {}
export const decodeDirectConversationPage: Decoder<DirectConversationPage> = decoder<DirectConversationPage>(
  page,
  'Invalid direct conversation page.',
);

// Requests.

const reference = record({ memberId: identifier });
export const parseReadDirectConversation: Decoder<{ memberId: string }> = decoder(reference, 'Invalid direct-message request.');
/**
 * The defaults replace null, not a missing key: a record refuses a required key that is undefined
 * before its rule can prepare anything. A limit outside 1 to 100 is refused, not clamped, so 101
 * fails while null becomes 50.
 */
const pageRequest = record({
  memberId: identifier,
  anchor: prepared(pageAnchor, (value) => value ?? { type: 'latest' }),
  limit: prepared(integer(1, 100), (value) => value ?? 50),
});
export interface DirectPageRequest extends TypeOf<typeof pageRequest> {}
/**
 * Expects the anchor and limit keys to be there, which the parser below ensures by spreading the
 * request over nulls. A request with only a member id thus reads as the latest messages, 50 of
 * them.
 */
const readPageRequest = decoder<DirectPageRequest>(pageRequest, 'Invalid direct-message page request.');
/** Without an anchor the newest messages. */
export const parseReadDirectConversationPage: Decoder<DirectPageRequest> = (value) =>
  readPageRequest(isDynamicRecord(value) ? { anchor: null, limit: null, ...value } : value);
/**
 * The copy holds these three keys only, so a sender id that a caller adds does not come through.
 */
const sending = record({ memberId: identifier, text: text(INPUT_LIMITS.directMessageText), clientMessageId: identifier });
export interface DirectMessageRequest extends TypeOf<typeof sending> {}
export const parseSendDirectMessage: Decoder<DirectMessageRequest> = decoder<DirectMessageRequest>(
  sending,
  'Direct message details are required.',
);
const readMark = record({ memberId: identifier, throughSequence: count });
export interface DirectReadMark extends TypeOf<typeof readMark> {}
export const parseMarkDirectRead: Decoder<DirectReadMark> = decoder<DirectReadMark>(
  readMark,
  'Invalid direct-message read request.',
);
/**
 * The flag is required both ways: a notice without it is refused, not read as false.
 */
const typing = record({ memberId: identifier, typing: boolean });
export const parseDirectTyping: Decoder<TypeOf<typeof typing>> = decoder(typing, 'Invalid direct typing notice.');
