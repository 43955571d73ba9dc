/** What pages ask about messages on their way to agents: to send, hold back, move and stop them. */
import {
  anyText,
  type Decoder,
  decoder,
  either,
  filled,
  identifier,
  list,
  nullable,
  record,
  type TypeOf,
} from './decoder-kit.ts';
import { type DelegationTree, delegationTree } from './delegation-tree.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import {
  type AgentQueueSnapshot,
  agentQueueSnapshot,
  type DeliveryReceiptInput,
  type DeliveryReceiptResult,
  deliveryReceiptInput,
  deliveryReceiptResult,
  type QueueEditRequest,
  queueEditRequest,
  type SendMessageInput,
  sendMessageInput,
} from './queue.ts';

/** A handoff that waits for a person has a longer id, made of that of its approval. */
const DELIVERY_OR_APPROVAL = 256;

export const parseSendMessage: Decoder<SendMessageInput> = decoder(sendMessageInput, 'Invalid message.');
export const parseDeliveryReceiptInput: Decoder<DeliveryReceiptInput> = decoder(
  deliveryReceiptInput,
  'Invalid message receipt request.',
);
export const decodeDeliveryReceiptResult: Decoder<DeliveryReceiptResult> = decoder(
  deliveryReceiptResult,
  'Invalid message receipt.',
);

const retry = record({ agentId: identifier, threadId: identifier, deliveryId: identifier, failedAttemptId: identifier });
/** `failedAttemptId` is the turn that failed, or the try that came to none. */
export interface FailedMessageRetry extends TypeOf<typeof retry> {}
export const parseRetryFailedMessage: Decoder<FailedMessageRetry> = decoder<FailedMessageRetry>(
  retry,
  'Invalid failed message retry.',
);

const turn = record({ agentId: identifier, turnId: identifier });
export interface TurnReference extends TypeOf<typeof turn> {}
export const parseTurnReference: Decoder<TurnReference> = decoder<TurnReference>(turn, 'Invalid turn.');

const queued = { agentId: identifier, deliveryId: identifier };
const queuedMessage = record(queued);
export interface QueuedMessageReference extends TypeOf<typeof queuedMessage> {}
export const parseQueuedMessage: Decoder<QueuedMessageReference> = decoder<QueuedMessageReference>(
  queuedMessage,
  'Invalid queued message request.',
);

/** `expectedTurnId` is the turn that the person saw. */
const steering = record({ ...queued, expectedTurnId: identifier });
export interface SteerRequest extends TypeOf<typeof steering> {}
export const parseSteerQueuedMessage: Decoder<SteerRequest> = decoder<SteerRequest>(
  steering,
  'Invalid message steering request.',
);

const attachmentIds = list(identifier, INPUT_LIMITS.attachments, { distinct: (id) => id });
const change = record({ ...queued, text: anyText, keepAttachmentIds: attachmentIds, attachmentDraftIds: attachmentIds });
export interface QueuedMessageUpdate extends TypeOf<typeof change> {}
export const parseUpdateQueuedMessage: Decoder<QueuedMessageUpdate> = decoder<QueuedMessageUpdate>(
  change,
  'Invalid queued message update request.',
);
export const parseEditQueuedMessage: Decoder<QueueEditRequest> = decoder(queueEditRequest, 'Invalid message edit request.');

const order = record({ agentId: identifier, deliveryIds: list(identifier) });
export interface QueueOrder extends TypeOf<typeof order> {}
export const parseReorderQueue: Decoder<QueueOrder> = decoder<QueueOrder>(order, 'Invalid queue order.');

export const decodeQueue: Decoder<AgentQueueSnapshot> = decoder(agentQueueSnapshot, 'Invalid queue response.');
/** Null when an edit only ended. */
export const decodeEditedQueue: Decoder<AgentQueueSnapshot | null> = decoder(
  nullable(agentQueueSnapshot),
  'Invalid queue response.',
);

// Work that agents hand on.

const treeOf = either(
  record({ channelTaskId: identifier }),
  record({ rootMessageId: identifier }),
  record({ deliveryId: filled(DELIVERY_OR_APPROVAL) }),
);
/** The request of a channel, the message of a person, or any delivery below one. */
export type DelegationReference = TypeOf<typeof treeOf>;
export const parseGetDelegationTree: Decoder<DelegationReference> = decoder(treeOf, 'Invalid delegation tree request.');
export const decodeDelegationTree: Decoder<DelegationTree | null> = decoder(nullable(delegationTree), 'Invalid delegation tree.');

const stop = record({ deliveryId: filled(DELIVERY_OR_APPROVAL) });
export interface DelegationStop extends TypeOf<typeof stop> {}
export const parseStopDelegation: Decoder<DelegationStop> = decoder<DelegationStop>(stop, 'Invalid delegation stop request.');
