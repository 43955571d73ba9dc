/**
 * The records that the mailbox stores. A message goes to one or more agents; each of them gets one delivery, which the
 * drain turns into a turn. Records are never changed in place: every change stores a new one.
 */

import { claudeProxyAdmission } from '@tevu/contracts/claude-proxy';
import {
  anyText,
  count,
  finite,
  flag,
  identifier,
  instant,
  integer,
  list,
  literal,
  mapOf,
  nullable,
  number,
  oneOf,
  optional,
  type Rule,
  record,
  type TypeOf,
  uuid,
  variants,
  where,
} from '@tevu/contracts/decoder-kit';
import { DELEGATION_DEPTH_LIMIT } from '@tevu/contracts/ipc-approvals';
import { ATTACHMENT_PREVIEW_KINDS } from '@tevu/contracts/ipc-attachments';
import {
  agentTaskResult,
  type DeliveryStatus,
  deliveryStatus,
  messageSender,
  QUEUE_STEER_FALLBACKS,
  queueSender,
  uiPlace,
  untrustedQuote,
} from '@tevu/contracts/queue';

const attachmentFields = {
  id: identifier,
  name: anyText,
  size: number,
  kind: oneOf(['image', 'file']),
  mimeType: anyText,
  previewKind: oneOf(ATTACHMENT_PREVIEW_KINDS),
  previewUrl: optional(anyText),
  /** The file on this computer. Several records can share one. */
  path: anyText,
  sha256: anyText,
  /** When the person deleted the file; its record stays. */
  deletedAt: optional(anyText),
};
const attachment = record(attachmentFields);
export interface StoredAttachment extends Readonly<TypeOf<typeof attachment>> {}
export const storedAttachment: Rule<StoredAttachment> = attachment;

const draft = record({
  ...attachmentFields,
  /** The queue edit that will save it with its message. */
  ownerEditId: optional(identifier),
  /** The team member who sent it; absent for the person at this computer. */
  ownerMemberId: optional(identifier),
});
/** A file prepared for a message that is not sent yet. */
export interface StoredDraft extends Readonly<TypeOf<typeof draft>> {}
export const storedDraft: Rule<StoredDraft> = draft;

const generated = record({
  ...attachmentFields,
  ownerAgentId: optional(identifier),
  ownerThreadId: optional(nullable(identifier)),
});
/** A file that an agent made, shown in its chat. */
export interface StoredGeneratedAttachment extends Readonly<TypeOf<typeof generated>> {}
export const storedGeneratedAttachment: Rule<StoredGeneratedAttachment> = generated;

const origin = record({
  linkId: anyText,
  authorId: anyText,
  authorName: anyText,
  platformMessageId: anyText,
  replyTo: optional(record({ authorName: anyText, text: anyText, sentAt: anyText })),
});
/** The conversation on a chat platform that a message came from. */
export interface MessagingOrigin extends Readonly<TypeOf<typeof origin>> {}

const position = record({
  /** The request at the root of the tree of handoffs. */
  rootMessageId: identifier,
  parentMessageId: identifier,
  /** 1 for what the root's own turn handed on. */
  depth: integer(1, DELEGATION_DEPTH_LIMIT),
});
export interface MessageDelegation extends Readonly<TypeOf<typeof position>> {}

const message = record({
  id: identifier,
  sender: queueSender,
  text: anyText,
  attachments: list(attachment as Rule<StoredAttachment>),
  replyToMessageId: nullable(identifier),
  createdAt: anyText,
  senderMember: optional(messageSender),
  /** A person typed it in a chat window of this computer. */
  typedInWindow: flag,
  /** The id that the window gave its send. */
  desktopSendId: optional(uuid),
  voiceRecording: optional(attachment as Rule<StoredAttachment>),
  untrustedQuote: optional(untrustedQuote),
  taskResult: optional(agentTaskResult),
  uiPlace: optional(uiPlace),
  expectsReply: optional(literal(false)),
  /** The prompt with which the application sets up a new agent. */
  setup: flag,
  channelId: optional(identifier),
  messaging: optional(origin as Rule<MessagingOrigin>),
  /** The side task in which the message runs. */
  taskId: optional(identifier),
  /** Where an answer to this request goes back to. */
  messagingReturn: optional(origin as Rule<MessagingOrigin>),
  senderTaskId: optional(identifier),
  /** The turn in which an agent sent it. */
  sourceTurnId: optional(identifier),
  /** That turn ran outside the agent's own chat, which then does not show the message. */
  sentOutsideChat: flag,
  delegation: optional(position as Rule<MessageDelegation>),
  /** Tells an agent what became of a handoff that a person had to allow. */
  delegationApprovalResult: optional(record({ requestId: identifier, rootMessageId: identifier })),
});
export interface StoredMessage extends Readonly<TypeOf<typeof message>> {}
export const storedMessage: Rule<StoredMessage> = where(
  message as Rule<StoredMessage>,
  ({ desktopSendId, sender, typedInWindow }) => desktopSendId === undefined || (sender.kind === 'user' && typedInWindow === true),
);

const route = record({ accountId: anyText, revision: count });
export interface ClaudeRoute extends Readonly<TypeOf<typeof route>> {}

const protectedSend = record({ admission: claudeProxyAdmission, hostRunId: anyText, handedToSdk: flag });
/** The admission of a send to a protected Claude account; `handedToSdk` once it was used. */
export interface ProtectedClaudeSend extends Readonly<TypeOf<typeof protectedSend>> {}

const continuation = record({ turnId: identifier, workSteps: anyText, previousTurnIds: list(identifier) });
/** What a turn had done when a usage limit stopped it. */
export interface UsageLimitContinuation extends Readonly<TypeOf<typeof continuation>> {}

const editOutcome = variants('action', { cancel: {}, save: { saveHash: anyText } });
export type QueueEditOutcome = TypeOf<typeof editOutcome>;

const delivery = record({
  id: identifier,
  messageId: identifier,
  recipientAgentId: identifier,
  status: deliveryStatus,
  turnId: nullable(identifier),
  error: nullable(anyText),
  createdAt: anyText,
  /** Smaller starts first. */
  queueOrder: finite,
  /** The edit that holds the message, and when it last showed that it is alive. */
  editId: optional(identifier),
  editSeenAt: optional(instant),
  finishedEditOutcomes: optional(mapOf(editOutcome)),
  /** The agent's program may have it: without proof that it did not arrive, it must not be sent again. */
  handedOver: flag,
  steeredAt: optional(instant),
  steerFallback: optional(oneOf(QUEUE_STEER_FALLBACKS)),
  /** A turn that may hold this input, although the message went back to the queue. */
  uncertainSteerTurnId: optional(identifier),
  /** Its turn also took input that the owner did not type. */
  mixedTurn: flag,
  /** The attempt that failed before there was a turn. */
  preTurnFailureId: optional(identifier),
  retryOf: optional(record({ threadId: identifier, turnId: identifier })),
  protectedClaude: optional(protectedSend as Rule<ProtectedClaudeSend>),
  /** The recipient's Claude route when the message was queued; null when it could not be read. */
  claudeRoute: optional(nullable(route as Rule<ClaudeRoute>)),
  resumeAfterUsageLimit: optional(continuation as Rule<UsageLimitContinuation>),
});
export interface StoredDelivery extends Readonly<TypeOf<typeof delivery>> {}
export const storedDelivery: Rule<StoredDelivery> = delivery;

/** One delivery with the message that it carries. */
export interface Mail {
  readonly delivery: StoredDelivery;
  readonly message: StoredMessage;
}

const OPEN_STATUSES: readonly DeliveryStatus[] = ['queued', 'starting', 'running'];
export const isOpen = ({ status }: StoredDelivery): boolean => OPEN_STATUSES.includes(status);
export const isStarted = ({ status }: StoredDelivery): boolean => status === 'starting' || status === 'running';

/** An editor says every minute that it is still there; one that was closed must not block the chat for long. */
export const EDIT_HOLD_MS = 10 * 60_000;
export const isHeldForEdit = ({ editId, editSeenAt = '' }: StoredDelivery): boolean =>
  editId !== undefined && Date.now() - Date.parse(editSeenAt) < EDIT_HOLD_MS;

/** Work of a channel, a chat platform or a side task: the person does not see it in the agent's queue. */
export const isExecutionWork = ({ channelId, messaging, taskId }: StoredMessage): boolean =>
  channelId !== undefined || messaging !== undefined || taskId !== undefined;

/** What a retry names: the turn that failed, or the attempt when there was none. */
export const attemptId = ({ turnId, preTurnFailureId }: StoredDelivery): string | null => turnId ?? preTurnFailureId ?? null;

export const senderAgentId = ({ sender }: StoredMessage): string | null => (sender.kind === 'agent' ? sender.agentId : null);

/** The message that an agent's message answers. */
export const answeredMessageId = (message: StoredMessage): string | null =>
  message.sender.kind === 'agent' ? message.replyToMessageId : null;
