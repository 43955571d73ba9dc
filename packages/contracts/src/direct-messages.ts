/** Messages between two members of a team's server. */
import { historyExtentFields } from './conversation-snapshot.ts';
import {
  boolean,
  count,
  type Decoder,
  decoder,
  identifier,
  listing,
  nullable,
  optional,
  type Predicate,
  type Rule,
  record,
  type TypeOf,
  text,
  time,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';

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
export const isBetweenTwo = ({ senderMemberId, recipientMemberId }: Pair): boolean => senderMemberId !== recipientMemberId;
export const directMessage: Rule<DirectMessage> = where<DirectMessage>(messageRecord, isBetweenTwo);
export const isDirectMessage: Predicate<DirectMessage> = directMessage.is;
export const decodeDirectMessage: Decoder<DirectMessage> = decoder(directMessage, 'Invalid direct message.');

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
const page = record({ ...conversationFields, pageInfo });
export interface DirectConversationPage extends TypeOf<typeof page> {}
export const decodeDirectConversationPage: Decoder<DirectConversationPage> = decoder<DirectConversationPage>(
  page,
  'Invalid direct conversation page.',
);
