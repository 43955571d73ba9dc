/** Turns the host's messages into the rows of a chat. Everything here is a pure function of what it is given. */
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { AgentExchangeSummary } from '@tevu/contracts/prompts';
import type { DeliveryStatus } from '@tevu/contracts/queue';
import { parseConversationPlanText } from '@tevu/contracts/turn-records';
import type { Format } from '@tevu/i18n/format';
import { currentText } from '@tevu/ui/text.tsx';
import type { AgentMessageMarker, AggregateDeliveryStatus } from './action-marker.ts';
import type { AgentMessage, MessagePlan } from './agent-message.ts';
import { systemMarker } from './event-markers.ts';

/** Marks between which agent programs name their sources, for programs to read. */
// biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what is taken out
const CONTROL_MARKS = /\ue200[^\ue200\ue201]*(?:\ue201|$)|[\0-\x08\x0b\x0c\x0e-\x1f\x7f\ue200-\ue2ff]/g;
/** The display text of an agent's raw text. */
export const cleanAgentMessageText = (text: string): string => text.replace(CONTROL_MARKS, '');

const HOUR: Intl.DateTimeFormatOptions = { hour: 'numeric', minute: '2-digit' };
/** Empty for a time that cannot be read. */
export const formatMessageTime = (createdAt: string, format: Format = currentText().format): string =>
  format.date(Date.parse(createdAt), HOUR);
/** With its day. */
export const formatChatTimestamp = (date: Date | number, format: Format = currentText().format): string =>
  format.date(date, { ...HOUR, year: 'numeric', month: 'short', day: 'numeric' });

const AGGREGATES: Readonly<Record<DeliveryStatus, AggregateDeliveryStatus>> = {
  queued: 'queued',
  starting: 'in-progress',
  running: 'in-progress',
  completed: 'completed',
  failed: 'failed',
  interrupted: 'interrupted',
  cancelled: 'cancelled',
};
export const aggregateDeliveryStatus = (statuses: readonly DeliveryStatus[]): AggregateDeliveryStatus => {
  const kinds = new Set(statuses.map((status) => AGGREGATES[status]));
  const [only = 'unavailable'] = kinds;
  if (kinds.size < 2) return only;
  return kinds.has('queued') || kinds.has('in-progress') ? 'in-progress' : 'partial';
};

/** Null for a message that is no plan, and for one without steps. */
export const messagePlan = ({ author, itemType, plan, text, status }: ConversationMessage): MessagePlan | null => {
  if (author !== 'assistant' || itemType !== 'plan') return null;
  const written = plan ?? parseConversationPlanText(text);
  if (!written || written.steps.length === 0) return null;
  return { ...written, stopped: status === 'interrupted' || status === 'failed' };
};

const exchangeMarker = (exchange: AgentExchangeSummary, timestamp: string): AgentMessageMarker => ({
  kind: 'agent-message',
  timestamp,
  direction: exchange.direction,
  messageId: exchange.messageId,
  sourceAgentId: exchange.senderAgentId,
  targetDeliveries: exchange.deliveries.map(({ id, recipientAgentId, status }) => ({ id, agentId: recipientAgentId, status })),
  status: aggregateDeliveryStatus(exchange.deliveries.map(({ status }) => status)),
});

/** What a row draws in place of a plain bubble. */
const drawnAs = (message: ConversationMessage): Pick<AgentMessage, 'kind' | 'plan' | 'actionMarker'> => {
  const { author, itemType, exchange, createdAt, taskResult } = message;
  if (taskResult) return { kind: 'task-result' };
  if (exchange) return { kind: 'action-marker', actionMarker: exchangeMarker(exchange, createdAt) };
  if (author === 'assistant') {
    const plan = messagePlan(message);
    if (plan) return { kind: 'plan', plan };
    return { kind: message.subagents ? 'subagents' : 'text' };
  }
  if (author !== 'system') return { kind: 'text' };
  if (itemType === 'memory-changes') return { kind: 'memory-changes' };
  const marker = systemMarker(message);
  if (marker) return { kind: 'action-marker', actionMarker: marker };
  // A kind of mark that this build does not know. A plain system line is read as text.
  return itemType === undefined
    ? { kind: 'text' }
    : { kind: 'action-marker', actionMarker: { kind: 'unavailable', timestamp: createdAt } };
};

const CARRIED = [
  'turnId',
  'itemType',
  'desktopSendId',
  'senderAgentId',
  'senderMember',
  'replyToMessageId',
  'reaction',
  'reactions',
  'attachments',
  'voiceRecording',
  'imageGeneration',
  'questionPrompt',
  'uiBlock',
  'exchange',
  'routine',
  'subagents',
  'memoryChanges',
  'trace',
  'untrustedQuote',
  'taskResult',
] as const satisfies readonly (keyof AgentMessage & keyof ConversationMessage)[];

const ending = ({ status, delivery }: ConversationMessage): 'failed' | 'interrupted' | undefined =>
  [status, delivery?.status].find((one) => one === 'failed' || one === 'interrupted');

export const toAgentMessage = (message: ConversationMessage): AgentMessage => {
  const { id, author, source, text, createdAt, delivery } = message;
  const byPerson = author === 'user' && source !== 'routine';
  const status = ending(message);
  return {
    ...Object.fromEntries(CARRIED.filter((key) => message[key] !== undefined).map((key) => [key, message[key]])),
    ...drawnAs(message),
    id,
    author: byPerson ? 'you' : 'agent',
    body: author === 'user' ? text : cleanAgentMessageText(text),
    createdAt,
    ...(message.status === 'streaming' && { streaming: true }),
    ...(status && { status }),
    ...(delivery?.error && { failure: delivery.error }),
    ...(delivery?.claudeStopOutcome && { claudeStopOutcome: delivery.claudeStopOutcome }),
  };
};

export const isThought = ({ author, itemType }: ConversationMessage): boolean =>
  author === 'assistant' && itemType === 'commentary';
/** The row in which a thought stands. */
export const thinkingRowId = ({ id, turnId }: ConversationMessage): string => `thinking:${turnId ?? id}`;

/** A message that waits for its turn, or was cancelled before it, is no part of the chat yet. */
export const isTranscriptMessage = ({ delivery, routine }: ConversationMessage): boolean =>
  routine !== undefined || (delivery?.status !== 'queued' && delivery?.status !== 'cancelled');

/** The thoughts of one turn, oldest first, as one row. */
export const toThinkingRow = (thoughts: readonly [ConversationMessage, ...ConversationMessage[]]): AgentMessage => {
  const [first] = thoughts;
  const trace = thoughts.findLast((thought) => thought.trace)?.trace;
  return {
    id: thinkingRowId(first),
    ...(first.turnId !== undefined && { turnId: first.turnId }),
    author: 'agent',
    body: '',
    createdAt: first.createdAt,
    itemType: 'commentary',
    kind: 'thinking',
    items: thoughts.map(({ text }) => cleanAgentMessageText(text)),
    itemIds: thoughts.map(({ id }) => id),
    itemCreatedAt: thoughts.map(({ createdAt }) => createdAt),
    ...(thoughts.some(({ status }) => status === 'streaming') && { streaming: true }),
    ...(trace && { trace }),
  };
};

type Convert = (message: ConversationMessage) => AgentMessage;
/**
 * The rows of a chat, in the order of its messages. The thoughts of a turn are one row, which stands where the first of them
 * does. A caller that keeps rows gives its own `convert`.
 */
export const toAgentMessages = (messages: readonly ConversationMessage[], convert: Convert = toAgentMessage): AgentMessage[] => {
  const thoughts = new Map<string, [ConversationMessage, ...ConversationMessage[]]>();
  const places: (() => AgentMessage)[] = [];
  for (const message of messages) {
    if (!isTranscriptMessage(message)) continue;
    if (!isThought(message)) {
      places.push(() => convert(message));
      continue;
    }
    const others = thoughts.get(thinkingRowId(message));
    if (others) {
      others.push(message);
      continue;
    }
    const own: [ConversationMessage] = [message];
    thoughts.set(thinkingRowId(message), own);
    places.push(() => toThinkingRow(own));
  }
  return places.map((row) => row());
};
