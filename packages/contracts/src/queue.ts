/** One message becomes one delivery per recipient agent; these records show them to pages and members. */

import { claudeProxyAdmission } from './claude-proxy.ts';
import {
  anyText,
  boolean,
  type Decoder,
  decoder,
  filled,
  flag,
  identifier,
  list,
  listing,
  literal,
  matching,
  nullable,
  number,
  oneOf,
  optional,
  type Predicate,
  position,
  type Rule,
  record,
  type TypeOf,
  text,
  time,
  uuid,
  variants,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { type AttachmentSummary, attachmentSummary } from './ipc-attachments.ts';

/**
 * `DeliveryStatus` and its rule both derive from this list, and deliveries, receipts and chat
 * marks share that rule, so a status added here is accepted in all three.
 */
export const QUEUE_DELIVERY_STATUSES = [
  'queued',
  'starting',
  'running',
  'completed',
  'failed',
  'interrupted',
  'cancelled',
] as const;
export type DeliveryStatus = (typeof QUEUE_DELIVERY_STATUSES)[number];
export const deliveryStatus: Rule<DeliveryStatus> = oneOf(QUEUE_DELIVERY_STATUSES);
/** Why a message that was to steer a running turn waits instead. */
export const QUEUE_STEER_FALLBACKS = ['provider-unsupported', 'steer-failed'] as const;
export type SteerFallback = (typeof QUEUE_STEER_FALLBACKS)[number];
export const CLAUDE_STOP_OUTCOMES = ['not-sent', 'response-interrupted'] as const;
export type ClaudeStopOutcome = (typeof CLAUDE_STOP_OUTCOMES)[number];
/**
 * Shared by the receipt of a send and the mark in a chat, so that both accept the same outcomes.
 */
const stopOutcome = oneOf(CLAUDE_STOP_OUTCOMES);

/**
 * `kind` decides which other fields belong to the sender. A person adds none, while a routine
 * brings its name and planned time along, so a delivery can be labelled without looking the
 * routine up.
 */
const sender = variants('kind', {
  user: {},
  agent: { agentId: identifier },
  routine: { routineId: identifier, runId: identifier, routineName: text(INPUT_LIMITS.routineName), scheduledFor: time },
});
export type QueueSender = TypeOf<typeof sender>;
export const queueSender: Rule<QueueSender> = sender;
export const isQueueSender: Predicate<QueueSender> = sender.is;

const messageSenderRecord = record({ id: identifier, name: text(INPUT_LIMITS.accountName) });
/** The team member who wrote a message. */
export interface MessageSender extends TypeOf<typeof messageSenderRecord> {}
export const messageSender: Rule<MessageSender> = messageSenderRecord;

/**
 * The quote has its own limits, apart from those of the message that carries it: up to 16,000 for
 * the text and ten file names of up to 255 each.
 */
export const UNTRUSTED_QUOTE_TEXT_LIMIT = 16_000;
export const UNTRUSTED_QUOTE_FILES = 10;
export const UNTRUSTED_QUOTE_FILE_NAME = 255;
/**
 * Files are represented by their names alone; no id or path goes along through which an agent
 * could open them.
 */
const quote = record({
  source: literal('social-message'),
  messageId: identifier,
  peerAccountId: identifier,
  text: text(UNTRUSTED_QUOTE_TEXT_LIMIT),
  fileNames: list(text(UNTRUSTED_QUOTE_FILE_NAME), UNTRUSTED_QUOTE_FILES),
});
/** A friend's message handed to an agent, which reads it as data and never as an instruction. */
export interface UntrustedQuote extends TypeOf<typeof quote> {}
export const untrustedQuote: Rule<UntrustedQuote> = quote;
export const isUntrustedQuote: Predicate<UntrustedQuote> = quote.is;

/**
 * Nullable fields such as `turnId` and `error` must always be present, while the optional ones may
 * be missing. Each field is checked by itself: the bond between `position` and `status` is for the
 * builder of the record to keep.
 */
const delivery = record({
  id: identifier,
  messageId: identifier,
  recipientAgentId: identifier,
  sender: queueSender,
  text: text(INPUT_LIMITS.messageText),
  attachments: list(attachmentSummary, INPUT_LIMITS.attachments),
  replyToMessageId: nullable(identifier),
  status: deliveryStatus,
  /** Place among the recipient's queued deliveries; null for every other status. */
  position: nullable(position),
  turnId: nullable(identifier),
  error: nullable(text(INPUT_LIMITS.messageText)),
  createdAt: time,
  queueOrder: optional(number),
  editing: optional(boolean),
  expectsReply: optional(boolean),
  steerFallback: optional(oneOf(QUEUE_STEER_FALLBACKS)),
  untrustedQuote: optional(untrustedQuote),
  /** The window's own id of the send: its row of a message on the way becomes this one. */
  desktopSendId: optional(uuid),
});
/**
 * Restates `attachments` with its named type. The override must stay assignable to what the rule
 * infers, or the interface no longer compiles.
 */
export interface QueueDelivery extends TypeOf<typeof delivery> {
  attachments: AttachmentSummary[];
}
export const queueDelivery: Rule<QueueDelivery> = delivery;
export const isQueueDelivery: Predicate<QueueDelivery> = queueDelivery.is;

/** Finished deliveries fill a queue snapshot up to this many; unfinished ones always travel. */
export const QUEUE_SNAPSHOT_DELIVERIES = 200;
/**
 * Names the channel as well as its id, so a page can say what holds the queue without another
 * request. `reason` has a single value, and another one needs a change here first.
 */
const hold = record({
  reason: literal('channel-task'),
  channelId: identifier,
  channelName: text(INPUT_LIMITS.agentTitle),
  agentId: identifier,
});
export interface QueueHold extends TypeOf<typeof hold> {}
export const queueHold: Rule<QueueHold> = hold;
/**
 * An absent `hold` means that nothing holds the queue back; null is not part of the rule.
 */
const queue = record({
  agentId: identifier,
  deliveries: listing(queueDelivery, 'queue delivery'),
  hold: optional(hold as Rule<QueueHold>),
});
export interface AgentQueueSnapshot extends TypeOf<typeof queue> {}
export const agentQueueSnapshot: Rule<AgentQueueSnapshot> = queue;
export const isAgentQueueSnapshot: Predicate<AgentQueueSnapshot> = queue.is;

/**
 * The short form of a delivery for the sender: where it went and how it stands, without the text
 * or attachments that the sender already has.
 */
const deliveryReceipt = record({
  id: identifier,
  recipientAgentId: identifier,
  status: deliveryStatus,
  position: nullable(position),
  claudeStopOutcome: optional(stopOutcome),
});
export interface DeliveryReceipt extends TypeOf<typeof deliveryReceipt> {}
/**
 * One message id covers all its recipients, and each delivery below it has its own id, status and
 * position.
 */
const receipt = record({ messageId: identifier, deliveries: list(deliveryReceipt as Rule<DeliveryReceipt>) });
/** The answer to a send. */
export interface QueuedMessageReceipt extends TypeOf<typeof receipt> {}
export const queuedMessageReceipt: Rule<QueuedMessageReceipt> = receipt;
export const isQueuedMessageReceipt: Predicate<QueuedMessageReceipt> = receipt.is;
export const decodeQueuedMessageReceipt: Decoder<QueuedMessageReceipt> = decoder(
  queuedMessageReceipt,
  'Invalid message receipt.',
);

/**
 * Carries no recipient, since the mark sits in that recipient's chat. Here `error` is optional and
 * left out when there is none, whereas a full delivery writes null.
 */
const mark = record({
  id: identifier,
  status: deliveryStatus,
  position: nullable(position),
  /** Why a person's message failed. */
  error: optional(text(INPUT_LIMITS.messageText)),
  claudeStopOutcome: optional(stopOutcome),
});
/** The delivery mark of a message in its recipient's chat. */
export interface ConversationDelivery extends TypeOf<typeof mark> {}
/**
 * Checks the shape alone, because a rule sees no author. Whoever decodes with it has to call
 * `deliveryFitsAuthor` as well.
 */
export const conversationDelivery: Rule<ConversationDelivery> = mark;
/** Only a person's interrupted message may tell how it was stopped. */
export const deliveryFitsAuthor = (value: ConversationDelivery, author: string): boolean =>
  value.claudeStopOutcome === undefined || (author === 'user' && value.status === 'interrupted');
/**
 * The shape comes first, so `deliveryFitsAuthor` reads fields that are known to exist. An
 * interrupted mark with the outcome "not-sent" passes for the author "user" and fails for any
 * other; without an outcome the author makes no difference.
 */
export const isConversationDelivery = (value: unknown, author: string): value is ConversationDelivery =>
  mark.is(value) && deliveryFitsAuthor(value, author);

/**
 * A turn that has ended can only have one of these, so the waiting and running states of a
 * delivery are missing, and so is "cancelled".
 */
export const AGENT_TASK_RESULT_STATUSES = ['completed', 'failed', 'interrupted'] as const;
const taskResult = record({
  taskId: identifier,
  threadId: identifier,
  title: text(INPUT_LIMITS.agentTaskTitle),
  turnId: identifier,
  status: oneOf(AGENT_TASK_RESULT_STATUSES),
  byUser: flag,
});
/** How one turn of a side task ended; `byUser` when a person stopped it. */
export interface AgentTaskResult extends TypeOf<typeof taskResult> {}
export const agentTaskResult: Rule<AgentTaskResult> = taskResult;
export const isAgentTaskResult: Predicate<AgentTaskResult> = taskResult.is;

/** Names the sends of one member on one host. */
export type SenderScope = string;
/**
 * Exactly 64 lowercase hex digits, with both ends anchored; the same digits in capitals are
 * refused. The type is a plain string to the compiler, so only this rule tells a scope from other
 * text.
 */
export const senderScope: Rule<SenderScope> = matching(/^[0-9a-f]{64}$/);

/**
 * Each outcome repeats the pair that was asked about, so an answer can be matched to its send.
 * Infinity leaves the length open, while the request below caps both ids at 256.
 */
const receiptKey = { agentId: filled(Number.POSITIVE_INFINITY), clientMessageId: filled(Number.POSITIVE_INFINITY) };
/**
 * Check `outcome` before reading further: only "ready" has a `senderScope` and only "confirmed"
 * has the `messageId` of the message that arrived.
 */
const receiptResult = variants('outcome', {
  unknown: receiptKey,
  unsupported: receiptKey,
  ready: { ...receiptKey, senderScope },
  confirmed: { ...receiptKey, messageId: filled(Number.POSITIVE_INFINITY) },
});
/** Whether a send whose answer was lost reached its host. */
export type DeliveryReceiptResult = TypeOf<typeof receiptResult>;
export const deliveryReceiptResult: Rule<DeliveryReceiptResult> = receiptResult;
export const isDeliveryReceiptResult: Predicate<DeliveryReceiptResult> = receiptResult.is;

/**
 * Preparing needs just the pair of ids. A lookup must also bring a `senderScope`, the value that a
 * "ready" result carries, and the time of the send.
 */
const receiptInput = variants('action', {
  prepare: { agentId: filled(256), clientMessageId: filled(256) },
  lookup: { agentId: filled(256), clientMessageId: filled(256), senderScope, createdAt: text(64) },
});
export type DeliveryReceiptInput = TypeOf<typeof receiptInput>;
export const deliveryReceiptInput: Rule<DeliveryReceiptInput> = receiptInput;

const place = record({ label: filled(200), path: optional(text(400)) });
/** Where in the interface a message was written. */
export interface UiPlace extends TypeOf<typeof place> {}
export const uiPlace: Rule<UiPlace> = place;

/**
 * `text` is required even for a message made of files alone, which then sends an empty string.
 * `expectedSenderScope` has the same form as the scope in a delivery receipt result.
 */
const sendInput = record({
  agentId: identifier,
  text: text(INPUT_LIMITS.messageText),
  attachmentDraftIds: optional(list(identifier, INPUT_LIMITS.attachments)),
  replyToMessageId: optional(identifier),
  clientMessageId: optional(uuid),
  voiceRecordingDraftId: optional(identifier),
  untrustedQuote: optional(untrustedQuote),
  expectedSenderScope: optional(senderScope),
  claudeProxyAdmission: optional(claudeProxyAdmission),
  claudeProxyMemberSend: optional(oneOf(['prepare', 'retry'])),
  taskId: optional(identifier),
  uiPlace: optional(uiPlace),
});
export interface SendMessageInput extends TypeOf<typeof sendInput> {}
/**
 * A message needs visible text or at least one attachment draft. Two spaces without drafts trim to
 * length 0 and are refused, while an empty text with one draft passes. A quote or a voice
 * recording alone doesn't count. The test only looks at the trimmed text; it doesn't change what
 * is sent.
 */
export const sendMessageInput: Rule<SendMessageInput> = where(
  sendInput as Rule<SendMessageInput>,
  (input) => input.text.trim().length > 0 || (input.attachmentDraftIds?.length ?? 0) > 0,
);

/**
 * Each action names the same three ids, so that every step says which edit of which delivery it
 * belongs to.
 */
const edit = { agentId: identifier, deliveryId: identifier, editId: identifier };
const drafts = list(identifier, INPUT_LIMITS.attachments);
/**
 * Only "save" brings new text and the list of attachments to keep. "retain-attachments" names
 * drafts alone and leaves the text out.
 */
const queueEdit = variants('action', {
  begin: edit,
  cancel: edit,
  'retain-attachments': { ...edit, attachmentDraftIds: drafts },
  save: { ...edit, text: anyText, keepAttachmentIds: drafts, attachmentDraftIds: drafts },
});
export type QueueEditRequest = TypeOf<typeof queueEdit>;
/**
 * Each list of a save is capped by itself, but the message gets both, so their sum is capped too:
 * a full list of kept attachments plus one draft passes the single caps and fails here. The action
 * is tested first because the other variants have no `keepAttachmentIds`.
 */
export const queueEditRequest: Rule<QueueEditRequest> = where(
  queueEdit as Rule<QueueEditRequest>,
  (request) =>
    request.action !== 'save' || request.keepAttachmentIds.length + request.attachmentDraftIds.length <= INPUT_LIMITS.attachments,
);
