import { expandAttachmentReferences, expandChatTagReferences } from '@tevu/contracts/message-markers';
import type { QueueDelivery } from '@tevu/contracts/queue';

interface ShownDeliveriesInput {
  readonly deliveries: readonly QueueDelivery[];
  /** The turn that runs in the agent's chat. */
  readonly activeTurnId: string | undefined;
  /** Whether the chat draws the message already. */
  readonly isInChat: (deliveryId: string) => boolean;
}

/** An agent's answer to the agent that waits for it: the chat shows it with its question. */
const isAgentAnswer = ({ sender, replyToMessageId }: QueueDelivery): boolean =>
  sender.kind === 'agent' && replyToMessageId !== null;

/** What waits, in the order in which it will start, and behind it what joins the running turn. */
export const shownDeliveries = ({ deliveries, activeTurnId, isInChat }: ShownDeliveriesInput): QueueDelivery[] => {
  const others = deliveries.filter(({ id }) => !isInChat(id));
  const isOfTurn = ({ turnId }: QueueDelivery): boolean => activeTurnId !== undefined && turnId === activeTurnId;
  const waiting = others
    .filter((delivery) => delivery.status === 'queued' && !isOfTurn(delivery) && !isAgentAnswer(delivery))
    .sort((one, other) => (one.position ?? 0) - (other.position ?? 0));
  return [...waiting, ...others.filter((delivery) => delivery.status === 'starting' && isOfTurn(delivery))];
};

/** The whole queue in its new order, when the panel shows only a part of it: what it does not show keeps its place. */
export const wholeOrder = (deliveries: readonly QueueDelivery[], shown: readonly string[]): string[] => {
  const queued = deliveries
    .filter(({ status }) => status === 'queued')
    .sort((one, other) => (one.position ?? 0) - (other.position ?? 0))
    .map(({ id }) => id);
  const known = new Set(queued);
  const next = shown.filter((id) => known.has(id)).values();
  const moved = new Set(shown);
  return queued.map((id) => (moved.has(id) ? (next.next().value ?? id) : id));
};

/** One line that tells one message from the next. */
export const messagePreview = (
  { text, attachments }: Pick<QueueDelivery, 'text' | 'attachments'>,
  nameOf: (kind: string, id: string) => string | undefined,
  fallback: string,
): string => {
  const words = expandChatTagReferences(text, ({ kind, id, name }) => (kind === 'quote' ? `“${name}”` : nameOf(kind, id)));
  return (
    expandAttachmentReferences(words).replace(/\s+/g, ' ').trim() || attachments.map(({ name }) => name).join(', ') || fallback
  );
};
