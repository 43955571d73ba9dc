/**
 * One row of a chat: the same record in the database, in snapshots, pages, search hits and events.
 * Whatever the host writes must pass `isConversationMessage`.
 */

import {
  anyText,
  either,
  filled,
  identifier,
  list,
  listing,
  literal,
  nullable,
  oneOf,
  optional,
  type Predicate,
  type Rule,
  record,
  spare,
  type TypeOf,
  text,
  time,
  uuid,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { type AttachmentSummary, attachmentSummary } from './ipc-attachments.ts';
import { agentExchangeSummary, conversationQuestionPrompt } from './prompts.ts';
import { agentTaskResult, conversationDelivery, deliveryFitsAuthor, messageSender, untrustedQuote } from './queue.ts';
import { conversationMemoryChange, conversationPlan, conversationSubagents, conversationTurnTrace } from './turn-records.ts';
import { conversationUiBlock } from './ui-block-state.ts';

export const MESSAGE_AUTHORS = ['user', 'assistant', 'agent', 'system'] as const;
export type MessageAuthor = (typeof MESSAGE_AUTHORS)[number];
export const MESSAGE_SOURCES = [...MESSAGE_AUTHORS, 'routine'] as const;
export const MESSAGE_STATUSES = ['streaming', 'completed', 'failed', 'interrupted'] as const;
export type MessageStatus = (typeof MESSAGE_STATUSES)[number];

const actor = either(record({ kind: literal('user') }), record({ kind: literal('agent'), agentId: identifier }));
export type ReactionActor = TypeOf<typeof actor>;
export const reactionActor: Rule<ReactionActor> = actor;
export const REACTION_LIMITS = { emoji: 32, reactions: 100 } as const;
const reaction = record({ emoji: filled(REACTION_LIMITS.emoji), actor: reactionActor });
/** In order: the person first, then agents by id. */
export interface MessageReaction extends TypeOf<typeof reaction> {}
export const messageReaction: Rule<MessageReaction> = reaction;

const routine = record({ routineId: identifier, runId: identifier, name: text(INPUT_LIMITS.routineName), scheduledFor: time });
export interface RoutineReference extends TypeOf<typeof routine> {}

const image = record({
  prompt: nullable(text(INPUT_LIMITS.messageText)),
  resolution: nullable(text(64)),
  aspectRatio: nullable(text(64)),
  error: nullable(text(2000)),
});
/** The picture itself is the message's first attachment. */
export interface ImageGeneration extends TypeOf<typeof image> {}

const message = record({
  id: identifier,
  /** The turn that wrote the message, or that it started. */
  turnId: optional(identifier),
  author: oneOf(MESSAGE_AUTHORS),
  source: optional(oneOf(MESSAGE_SOURCES)),
  /** Unbounded: streamed answers grow past the length of a sent message. */
  text: anyText,
  createdAt: time,
  status: oneOf(MESSAGE_STATUSES),
  itemType: optional(text(INPUT_LIMITS.identifier)),
  /** Set on every message between agents; on an outgoing one the chat's own agent. */
  senderAgentId: optional(identifier),
  /** Absent: the reader's own message, or one of this computer's person. */
  senderMember: optional(messageSender),
  replyToMessageId: optional(nullable(identifier)),
  attachments: optional(list(attachmentSummary, 100)),
  voiceRecording: optional(attachmentSummary),
  imageGeneration: optional(image as Rule<ImageGeneration>),
  delivery: optional(conversationDelivery),
  exchange: optional(agentExchangeSummary),
  /** The reader's own reaction. */
  reaction: optional(nullable(text(REACTION_LIMITS.emoji))),
  reactions: optional(list(messageReaction, REACTION_LIMITS.reactions)),
  routine: optional(routine as Rule<RoutineReference>),
  questionPrompt: optional(conversationQuestionPrompt),
  uiBlock: optional(conversationUiBlock),
  plan: spare(conversationPlan, 'plan of a message'),
  subagents: spare(conversationSubagents, 'subagents of a message'),
  memoryChanges: spare(listing(conversationMemoryChange, 'memory change', 50), 'memory changes of a message'),
  /** On one message of an ended turn. */
  trace: spare(conversationTurnTrace, 'trace of a message'),
  untrustedQuote: optional(untrustedQuote),
  taskResult: optional(agentTaskResult),
  /** The id that a window gave its send. */
  desktopSendId: optional(uuid),
});
export interface ConversationMessage extends TypeOf<typeof message> {
  attachments?: AttachmentSummary[];
}

const ONLY_FROM_PEOPLE = ['voiceRecording', 'untrustedQuote', 'desktopSendId'] as const;
export const conversationMessage: Rule<ConversationMessage> = where(
  message as Rule<ConversationMessage>,
  (row) =>
    (row.author === 'user' || ONLY_FROM_PEOPLE.every((key) => row[key] === undefined)) &&
    (row.delivery === undefined || deliveryFitsAuthor(row.delivery, row.author)) &&
    (row.uiBlock === undefined || row.questionPrompt !== undefined),
);
export const isConversationMessage: Predicate<ConversationMessage> = conversationMessage.is;
