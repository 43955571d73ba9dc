import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import type {
  AgentTaskResult,
  ClaudeStopOutcome,
  ConversationDelivery,
  DeliveryReceipt,
  QueueDelivery,
  QueuedMessageReceipt,
  UiPlace,
} from '@tevu/contracts/queue';
import type { MailboxState } from './mailbox-state.ts';
import {
  attemptId,
  type ClaudeRoute,
  isHeldForEdit,
  type Mail,
  type MessagingOrigin,
  type ProtectedClaudeSend,
  type StoredAttachment,
  type StoredDelivery,
  type UsageLimitContinuation,
} from './records.ts';

/** What the drain, the turns and the tools need to know about one delivery. */
export interface DeliveryContext {
  readonly delivery: QueueDelivery;
  readonly claudeRoute?: ClaudeRoute | null;
  readonly protectedClaude?: ProtectedClaudeSend;
  readonly senderMemberId?: string;
  readonly resumeAfterUsageLimit?: UsageLimitContinuation;
  readonly delegationApprovalResult?: { readonly requestId: string; readonly rootMessageId: string };
  readonly channelId?: string;
  readonly messaging?: MessagingOrigin;
  readonly taskId?: string;
  readonly setup?: true;
  readonly uiPlace?: UiPlace;
  readonly taskResult?: AgentTaskResult;
  /** Absent on an explicit retry, which grants nothing that needs a person at the keyboard. */
  readonly typedInWindow?: true;
  readonly explicitRetry?: true;
  readonly mixedTurn?: true;
  /** The agent's program may have it. */
  readonly handedOver?: true;
  readonly managedAttachments: readonly ManagedAttachment[];
}
export interface ManagedAttachment extends AttachmentSummary {
  readonly path: string;
}

/** The owner typed it in a window of this computer, and it never shared a turn with other input. */
export const isOwnerTyped = (context: DeliveryContext | null): boolean =>
  context !== null &&
  context.mixedTurn !== true &&
  context.delivery.sender.kind === 'user' &&
  context.typedInWindow === true &&
  context.channelId === undefined &&
  context.setup !== true;

export const attachmentSummaryOf = (attachment: StoredAttachment): AttachmentSummary => {
  const { id, name, size, kind, mimeType, previewKind, previewUrl } = attachment;
  return { id, name, size, kind, mimeType, previewKind, previewUrl: previewUrl ?? null };
};

const stopOutcomeOf = ({ status, protectedClaude }: StoredDelivery): ClaudeStopOutcome | undefined => {
  if (status !== 'interrupted' || protectedClaude === undefined) return undefined;
  return protectedClaude.handedToSdk === true ? 'response-interrupted' : 'not-sent';
};

/** Shows mail as others see it. */
export class MailViews {
  readonly #state: MailboxState;

  constructor(state: MailboxState) {
    this.#state = state;
  }

  /** From 1 among all that waits for the recipient, held messages and work outside the chat included. */
  positionsOf(agentId: string): Map<string, number> {
    const queued = this.#state.open.of(agentId).filter(({ delivery }) => delivery.status === 'queued');
    return new Map(queued.map(({ delivery }, index) => [delivery.id, index + 1]));
  }

  queueRows(mail: readonly Mail[]): QueueDelivery[] {
    const positionOf = this.#positions();
    return mail.map((one) => queueRowOf(one, positionOf(one.delivery)));
  }

  contexts(mail: readonly Mail[]): DeliveryContext[] {
    const positionOf = this.#positions();
    return mail.map((one) => contextOf(one, positionOf(one.delivery)));
  }

  context(mail: Mail | null): DeliveryContext | null {
    return mail === null ? null : contextOf(mail, this.#positions()(mail.delivery));
  }

  receiptOf(messageId: string): QueuedMessageReceipt {
    const positionOf = this.#positions();
    const deliveries = this.#state.mailOf(messageId).map(({ delivery }) => deliveryReceiptOf(delivery, positionOf(delivery)));
    return { messageId, deliveries };
  }

  /** The mark that the message's row carries in the recipient's chat. */
  conversationDelivery({ delivery, message }: Mail): ConversationDelivery {
    const { recipientAgentId, claudeStopOutcome, ...mark } = deliveryReceiptOf(delivery, this.#positions()(delivery));
    if (message.sender.kind !== 'user') return mark;
    const error = delivery.status === 'failed' ? delivery.error : null;
    return { ...mark, ...(error && { error }), ...(claudeStopOutcome !== undefined && { claudeStopOutcome }) };
  }

  /** Counts each recipient's queue once, and only when it is asked for. */
  #positions(): (delivery: StoredDelivery) => number | null {
    const byAgent = new Map<string, Map<string, number>>();
    return ({ id, status, recipientAgentId }) => {
      if (status !== 'queued') return null;
      const positions = byAgent.get(recipientAgentId) ?? this.positionsOf(recipientAgentId);
      byAgent.set(recipientAgentId, positions);
      return positions.get(id) ?? null;
    };
  }
}

const deliveryReceiptOf = (delivery: StoredDelivery, position: number | null): DeliveryReceipt => {
  const { id, recipientAgentId, status } = delivery;
  const claudeStopOutcome = stopOutcomeOf(delivery);
  return { id, recipientAgentId, status, position, ...(claudeStopOutcome !== undefined && { claudeStopOutcome }) };
};

const queueRowOf = ({ delivery, message }: Mail, position: number | null): QueueDelivery => {
  const { id, messageId, recipientAgentId, status, error, createdAt, queueOrder, steerFallback } = delivery;
  return {
    id,
    messageId,
    recipientAgentId,
    sender: message.sender,
    text: message.text,
    attachments: message.attachments.map(attachmentSummaryOf),
    replyToMessageId: message.replyToMessageId,
    status,
    position,
    turnId: attemptId(delivery),
    error,
    createdAt,
    queueOrder,
    ...(isHeldForEdit(delivery) && { editing: true }),
    ...(message.expectsReply === false && { expectsReply: false }),
    ...(steerFallback !== undefined && status === 'queued' && { steerFallback }),
    ...(message.untrustedQuote !== undefined && { untrustedQuote: message.untrustedQuote }),
    ...(message.desktopSendId !== undefined && { desktopSendId: message.desktopSendId }),
  };
};

const contextOf = ({ delivery, message }: Mail, position: number | null): DeliveryContext => ({
  delivery: queueRowOf({ delivery, message }, position),
  claudeRoute: delivery.claudeRoute,
  protectedClaude: delivery.protectedClaude,
  senderMemberId: message.senderMember?.id,
  resumeAfterUsageLimit: delivery.resumeAfterUsageLimit,
  delegationApprovalResult: message.delegationApprovalResult,
  channelId: message.channelId,
  messaging: message.messaging,
  taskId: message.taskId,
  setup: message.setup,
  uiPlace: message.uiPlace,
  taskResult: message.taskResult,
  typedInWindow: delivery.retryOf === undefined ? message.typedInWindow : undefined,
  explicitRetry: delivery.retryOf === undefined ? undefined : true,
  mixedTurn: delivery.mixedTurn,
  handedOver: delivery.handedOver,
  managedAttachments: message.attachments.map((file) => ({ ...attachmentSummaryOf(file), path: file.path })),
});
