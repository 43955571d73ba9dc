import type { MailboxState } from './mailbox-state.ts';
import {
  answeredMessageId,
  isExecutionWork,
  isHeldForEdit,
  isStarted,
  type Mail,
  type StoredMessage,
  senderAgentId,
} from './records.ts';
import type { DeliveryContext, MailViews } from './views.ts';

/**
 * What an agent works on next. A lane runs one turn at a time: the agent's own chat is one, together with its work for
 * channels and chat platforms, and each of its side tasks is another.
 */
export interface StartingOrder {
  /** What starts the next turn of the lane. The first message that waits holds up all behind it. */
  nextQueued(agentId: string, taskId?: string | null): DeliveryContext | null;
  /** The teammates' answers that the same turn reads. */
  repliesToStartWith(deliveryId: string): DeliveryContext[];
  /** The person's messages right behind this one that the same turn reads. */
  userMessagesToStartWith(deliveryId: string): DeliveryContext[];
  /** Whether a queued message may go into the turn that runs in its recipient's chat. */
  steersChatTurn(deliveryId: string): boolean;
  /** Whether a delivery of the lane has started and not ended. */
  laneActive(agentId: string, taskId: string | null): boolean;
}

const laneOf = ({ message }: Mail): string | null => message.taskId ?? null;
const isQueued = ({ delivery }: Mail): boolean => delivery.status === 'queued';
const mayStart = (mail: Mail): boolean => isQueued(mail) && !isHeldForEdit(mail.delivery);
const isPersonsChatMessage = ({ message, delivery }: Mail): boolean =>
  message.sender.kind === 'user' &&
  message.setup !== true &&
  message.channelId === undefined &&
  message.messaging === undefined &&
  delivery.protectedClaude === undefined;

export const startingOrder = (state: MailboxState, views: MailViews): StartingOrder => {
  const queueOf = (agentId: string, lane: string | null): Mail[] =>
    state.open.of(agentId).filter((mail) => isQueued(mail) && laneOf(mail) === lane);

  /** An answer waits until every teammate who got the same request is done, so that one turn reads them all. */
  const isHeldAnswer = ({ delivery, message }: Mail): boolean => {
    const requestId = answeredMessageId(message);
    if (requestId === null) return false;
    return state.open
      .ofMessage(requestId)
      .some(
        (request) =>
          senderAgentId(request.message) === delivery.recipientAgentId &&
          request.message.expectsReply !== false &&
          request.delivery.recipientAgentId !== senderAgentId(message),
      );
  };

  const laneActive = (agentId: string, taskId: string | null): boolean =>
    state.open.of(agentId).some((mail) => isStarted(mail.delivery) && laneOf(mail) === taskId);

  const haveOneSender = (one: StoredMessage, other: StoredMessage): boolean => one.senderMember?.id === other.senderMember?.id;

  return {
    laneActive,

    nextQueued: (agentId, taskId = null) => {
      if (laneActive(agentId, taskId)) return null;
      const first = queueOf(agentId, taskId).find((mail) => !isHeldAnswer(mail));
      return first !== undefined && mayStart(first) ? views.context(first) : null;
    },

    repliesToStartWith: (deliveryId) => {
      const first = state.mail(deliveryId);
      if (first === null) return [];
      const requestId = answeredMessageId(first.message);
      if (requestId === null && first.message.sender.kind !== 'user') return [];
      const candidates = queueOf(first.delivery.recipientAgentId, laneOf(first)).filter(
        (mail) => mail.delivery.id !== deliveryId && mayStart(mail),
      );
      return views.contexts(
        // A person who writes before all answers are in gets those that are.
        candidates.filter((mail) => (requestId === null ? isHeldAnswer(mail) : answeredMessageId(mail.message) === requestId)),
      );
    },

    userMessagesToStartWith: (deliveryId) => {
      const first = state.open.get(deliveryId);
      if (first === undefined || !isPersonsChatMessage(first)) return [];
      const queue = queueOf(first.delivery.recipientAgentId, laneOf(first)).filter((mail) => !isHeldAnswer(mail));
      const place = queue.findIndex(({ delivery }) => delivery.id === deliveryId);
      if (place === -1) return [];
      const behind = queue.slice(place + 1);
      const end = behind.findIndex(
        (mail) =>
          !mayStart(mail) ||
          mail.delivery.resumeAfterUsageLimit?.turnId !== first.delivery.resumeAfterUsageLimit?.turnId ||
          !isPersonsChatMessage(mail) ||
          !haveOneSender(mail.message, first.message),
      );
      return views.contexts(end === -1 ? behind : behind.slice(0, end));
    },

    steersChatTurn: (deliveryId) => {
      const mail = state.open.get(deliveryId);
      if (mail === undefined || !isQueued(mail) || isExecutionWork(mail.message)) return false;
      const requestId = answeredMessageId(mail.message);
      return requestId === null || state.mailOf(requestId).length < 2;
    },
  };
};
