/** What pages ask about chats: to read and search them, and to mark what stands in them. */
import { REACTION_LIMITS } from './conversation-message.ts';
import {
  type ConversationPage,
  type ConversationReadState,
  CURSOR_LIMIT,
  conversationPage,
  conversationReadState,
  type FileSearchPage,
  fileSearchPage,
  type MessagePin,
  type MessageSearchPage,
  messagePin,
  messageSearchPage,
  pageAnchor,
} from './conversation-snapshot.ts';
import {
  boolean,
  type Decoder,
  decoder,
  filled,
  identifier,
  listing,
  mapOf,
  nullable,
  optional,
  position,
  record,
  type TypeOf,
  text,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';

/** Without an anchor the newest messages; the host decides how many it sends at most. */
const pageRequest = record({ agentId: identifier, anchor: optional(pageAnchor), limit: optional(position) });
/**
 * The interface is derived from the rule, so the type and the check cannot drift apart. The other
 * requests below follow the same pattern.
 */
export interface ConversationPageRequest extends TypeOf<typeof pageRequest> {}
/**
 * Names beginning with `parse` check what a page asks, and those beginning with `decode` check
 * what it is answered. Each has its own error text, which tells the two sides apart.
 */
export const parseReadConversationPage: Decoder<ConversationPageRequest> = decoder<ConversationPageRequest>(
  pageRequest,
  'Invalid conversation page request.',
);
export const decodeConversationPage: Decoder<ConversationPage> = decoder(conversationPage, 'Invalid conversation page response.');

/**
 * Common to both searches. The cursor is checked as text within a limit and not interpreted, so
 * its format can change without touching these rules. It is optional because a first search has
 * none yet.
 */
const searchFields = { cursor: optional(text(CURSOR_LIMIT)), limit: optional(position) };
/**
 * Only this search can name an agent or say whether side threads count; the search for files has
 * neither field.
 */
const messageSearch = record({
  query: text(INPUT_LIMITS.messageText),
  ...searchFields,
  agentId: optional(identifier),
  includeSideThreads: optional(boolean),
});
export interface MessageSearchInput extends TypeOf<typeof messageSearch> {}
export const parseSearchConversationMessages: Decoder<MessageSearchInput> = decoder<MessageSearchInput>(
  messageSearch,
  'Invalid conversation search request.',
);
export const decodeMessageSearchPage: Decoder<MessageSearchPage> = decoder(
  messageSearchPage,
  'Invalid conversation search response.',
);

/** An empty query finds the newest files. */
const fileSearch = record({ query: text(INPUT_LIMITS.attachmentName), ...searchFields });
export interface FileSearchInput extends TypeOf<typeof fileSearch> {}
export const parseSearchConversationFiles: Decoder<FileSearchInput> = decoder<FileSearchInput>(
  fileSearch,
  'Invalid conversation file search request.',
);
export const decodeFileSearchPage: Decoder<FileSearchPage> = decoder(
  fileSearchPage,
  'Invalid conversation file search response.',
);

/**
 * Marks by message id, whereas a channel is marked by sequence number. `throughMessageId` may be
 * null but is not optional, so a request has to state it.
 */
const readMark = record({ agentId: identifier, throughMessageId: nullable(identifier) });
export interface ReadMark extends TypeOf<typeof readMark> {}
export const parseMarkConversationRead: Decoder<ReadMark> = decoder<ReadMark>(readMark, 'Invalid conversation read request.');
export const decodeReadState: Decoder<ConversationReadState> = decoder(conversationReadState, 'Invalid read state.');
/** By agent. */
export const decodeReadStates: Decoder<Record<string, ConversationReadState>> = decoder(
  mapOf(conversationReadState),
  'Invalid read states.',
);

/** A chat is named by its agent, its channel, or its agent and side task. */
const pinOwner = filled(400);
/**
 * Shares `pinOwner` with the change of a pin below, so an owner whose pins can be asked for is
 * also one whose pins can be changed. It is not an `identifier`, since an owner may be put
 * together from an agent and a side task.
 */
export const parsePinOwner: Decoder<string> = decoder(pinOwner, 'Invalid message pin request.');
/**
 * `pinned` gives the state that is wanted and does not toggle, so the same request sent twice asks
 * for the same thing.
 */
const pinChange = record({
  ownerId: pinOwner,
  messageId: identifier,
  pinned: boolean,
  preview: optional(text(INPUT_LIMITS.messageText)),
});
export interface MessagePinChange extends TypeOf<typeof pinChange> {}
export const parseMessagePin: Decoder<MessagePinChange> = decoder<MessagePinChange>(pinChange, 'Invalid message pin request.');
export const decodeMessagePins: Decoder<MessagePin[]> = decoder(listing(messagePin, 'message pin'), 'Invalid message pins.');

/**
 * The emoji is nullable, not optional: a request without one has to say null, and leaving the key
 * out is not the same.
 */
const reactionChange = record({ agentId: identifier, messageId: identifier, emoji: nullable(filled(REACTION_LIMITS.emoji)) });
export interface MessageReactionChange extends TypeOf<typeof reactionChange> {}
export const parseMessageReaction: Decoder<MessageReactionChange> = decoder<MessageReactionChange>(
  reactionChange,
  'Invalid message reaction request.',
);
