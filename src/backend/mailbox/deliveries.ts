import type { ConversationDelivery, DeliveryStatus } from '@tevu/contracts/queue';
import type { MailboxState } from './mailbox-state.ts';
import { attemptId, isStarted, type Mail } from './records.ts';
import type { DeliveryContext, MailViews } from './views.ts';

/** Finds deliveries, ended ones too. */
export interface Deliveries {
  getDelivery(deliveryId: string): DeliveryContext | null;
  /** Everything that a turn of the agent reads. */
  findDeliveriesByTurn(agentId: string, turnId: string): DeliveryContext[];
  findDeliveryByTurn(turnId: string): DeliveryContext | null;
  /** A program's history names a message by its delivery, or a continued one by a turn that had it before. */
  deliveryForProviderMessage(agentId: string, messageId: string): DeliveryContext | null;
  /** What its row in the recipient's chat shows of a delivery. */
  conversationDelivery(deliveryId: string): { turnId: string | null; delivery: ConversationDelivery } | null;
  taskIdForDelivery(deliveryId: string): string | null;
  /** The last message in the agent's own chat whose delivery has ended, and the attempt at it. */
  lastEndedInChat(agentId: string): { readonly status: DeliveryStatus; readonly attemptId: string | null } | null;

  /** Started deliveries whose end is not known, oldest first. */
  unresolvedDeliveries(): DeliveryContext[];
  startingDeliveriesForAgent(agentId: string): DeliveryContext[];
  hasUnfinishedDelivery(agentId: string): boolean;
  hasUnfinishedDeliveryOutsideTasks(agentId: string): boolean;
  hasStartedDelivery(agentId: string): boolean;

  /** Unfinished requests whose answers go back to a chat platform. */
  pendingMessagingReturns(linkId: string): number;
  /** Unfinished messages from a chat platform. */
  unresolvedMessagingDeliveries(linkId: string): DeliveryContext[];
}

export const deliveries = (state: MailboxState, views: MailViews): Deliveries => {
  const openOf = (agentId: string): readonly Mail[] => state.open.of(agentId);
  const isWorkOf = (linkId: string) => (mail: Mail) => mail.message.messaging?.linkId === linkId;

  return {
    getDelivery: (deliveryId) => views.context(state.mail(deliveryId)),

    findDeliveriesByTurn: (agentId, turnId) => views.contexts(state.mailOfTurn(agentId, turnId)),

    findDeliveryByTurn: (turnId) =>
      views.context(state.mails('WHERE delivery.turn_id = ? ORDER BY delivery.rowid LIMIT 1', turnId)[0] ?? null),

    deliveryForProviderMessage: (agentId, messageId) => {
      const named = state.mail(messageId);
      if (named?.delivery.recipientAgentId === agentId) return views.context(named);
      const continued = state
        .resumedMail(agentId)
        .find(
          ({ delivery }) =>
            delivery.turnId === messageId || delivery.resumeAfterUsageLimit?.previousTurnIds.includes(messageId) === true,
        );
      return views.context(continued ?? null);
    },

    conversationDelivery: (deliveryId) => {
      const mail = state.mail(deliveryId);
      return mail && { turnId: attemptId(mail.delivery), delivery: views.conversationDelivery(mail) };
    },

    taskIdForDelivery: (deliveryId) => state.mail(deliveryId)?.message.taskId ?? null,

    lastEndedInChat: (agentId) => {
      const [last] = state.mails(
        `WHERE delivery.recipient_agent_id = ? AND delivery.in_chat = 1 AND delivery.status NOT IN ('queued', 'starting', 'running')
         ORDER BY delivery.created_at DESC, delivery.rowid DESC LIMIT 1`,
        agentId,
      );
      return last ? { status: last.delivery.status, attemptId: attemptId(last.delivery) } : null;
    },

    unresolvedDeliveries: () => views.contexts([...state.open.all()].filter(({ delivery }) => isStarted(delivery))),
    startingDeliveriesForAgent: (agentId) =>
      views.contexts(openOf(agentId).filter(({ delivery }) => delivery.status === 'starting')),
    hasUnfinishedDelivery: (agentId) => openOf(agentId).length > 0,
    hasUnfinishedDeliveryOutsideTasks: (agentId) => openOf(agentId).some(({ message }) => message.taskId === undefined),
    hasStartedDelivery: (agentId) => openOf(agentId).some(({ delivery }) => isStarted(delivery)),

    pendingMessagingReturns: (linkId) =>
      [...state.open.all()].filter(({ message }) => message.messagingReturn?.linkId === linkId).length,
    unresolvedMessagingDeliveries: (linkId) => {
      const agentIds = new Set([...state.open.all()].filter(isWorkOf(linkId)).map(({ delivery }) => delivery.recipientAgentId));
      return views.contexts([...agentIds].flatMap((agentId) => openOf(agentId).filter(isWorkOf(linkId))));
    },
  };
};
