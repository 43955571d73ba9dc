/** Chats and queues, as the released versions carry them. Agents are called bots there. */
import {
  anyText,
  boolean,
  either,
  integer,
  list,
  literal,
  mapOf,
  nullable,
  number,
  oneOf,
  optional,
  record,
  text,
  variants,
  where,
} from '../../decoder-kit.ts';
import { deliveryStatus, id, pageInfo, queuePosition, revision, timeText, waitingId } from './values.ts';

/**
 * Rules for the messages of a chat with an agent, for the questions asked in them and for the
 * queue of deliveries to agents. Small rules build up to message, which whole conversations, pages
 * and search results share. A delivery stands apart: it describes a message on its way to one
 * recipient, and its status and position also appear in short form in a message and in a receipt.
 */
export const attachment = record({
  id,
  name: text(255),
  size: where(number, (value) => value >= 0),
  kind: oneOf(['image', 'file']),
  mimeType: text(255),
  previewKind: oneOf(['image', 'pdf', 'text', 'none']),
  previewUrl: nullable(text(2048)),
});
const attachments = list(attachment, 100);

const option = record({ label: text(120), description: text(2000) });
export const question = record({
  id: text(128),
  header: text(120),
  question: text(2000),
  isSecret: boolean,
  options: nullable(list(option, 5)),
});
/**
 * An answered response may lack answers, so status, not the presence of answers, tells it from a
 * skipped one.
 */
const response = either(
  record({ status: literal('skipped') }),
  record({ status: literal('answered'), answers: optional(list(anyText)) }),
);
/**
 * The status picks the fields: only answered has responses, a map without a size limit whose keys
 * may be any text.
 */
const resolution = variants('status', {
  cancelled: {},
  expired: {},
  answered: { responses: mapOf(response, Number.POSITIVE_INFINITY, anyText) },
});
/**
 * A null resolution means that none of the three endings is recorded.
 */
const questionPrompt = record({ requestId: waitingId, questions: list(question, 32), resolution: nullable(resolution) });

/**
 * One message may go to as many as 100 recipients, so status, position and error are kept for each
 * delivery rather than for the exchange.
 */
const exchange = record({
  direction: oneOf(['incoming', 'outgoing']),
  messageId: id,
  senderBotId: id,
  recipientBotIds: list(id, 100),
  replyToMessageId: nullable(id),
  deliveries: list(
    record({ id, recipientBotId: id, status: deliveryStatus, position: queuePosition, error: nullable(text(100_000)) }),
    100,
  ),
});
const actor = either(record({ kind: literal('user') }), record({ kind: literal('bot'), botId: id }));

/**
 * The text has no length limit, unlike the 100,000 characters of a delivery. Much else is
 * optional, so readers must expect, for example, a message without turnId or attachments.
 */
export const message = record({
  id,
  turnId: optional(id),
  author: oneOf(['user', 'assistant', 'agent', 'system']),
  text: anyText,
  createdAt: timeText,
  status: oneOf(['streaming', 'completed', 'failed', 'interrupted']),
  itemType: optional(text(128)),
  source: optional(oneOf(['user', 'assistant', 'agent', 'system', 'routine'])),
  senderBotId: optional(id),
  replyToMessageId: optional(nullable(id)),
  attachments: optional(attachments),
  imageGeneration: optional(
    record({
      prompt: nullable(text(100_000)),
      resolution: nullable(text(64)),
      aspectRatio: nullable(text(64)),
      error: nullable(text(2000)),
    }),
  ),
  delivery: optional(record({ id, status: deliveryStatus, position: queuePosition })),
  exchange: optional(exchange),
  reaction: optional(nullable(text(32))),
  reactions: optional(list(record({ emoji: text(32, 1), actor }), 100)),
  routine: optional(record({ routineId: id, runId: id, name: text(80), scheduledFor: timeText })),
  questionPrompt: optional(questionPrompt),
});

export const readState = record({
  unreadCount: integer(0),
  firstUnreadMessageId: nullable(id),
  throughMessageId: nullable(id),
});
/**
 * Both the thread and the active turn may be null, so a chat can be described with no thread and
 * with no turn running.
 */
const place = { botId: id, threadId: nullable(id), activeTurnId: nullable(id), revision };
export const conversation = record({ ...place, messages: list(message) });
/**
 * At most 100 messages come in a page; references is a separate map of full messages, without that
 * limit.
 */
export const conversationPage = record({
  ...place,
  messages: list(message, 100),
  references: mapOf(message, Number.POSITIVE_INFINITY, anyText),
  pageInfo,
  readState: optional(readState),
});
/**
 * Bare fields, since the events table spreads them beside the type. delta is a piece of text, not
 * the whole message.
 */
export const conversationDelta = {
  botId: id,
  threadId: id,
  turnId: id,
  messageId: id,
  delta: anyText,
  createdAt: timeText,
  revision,
};

export const messageSearch = record({
  results: list(record({ botId: id, message })),
  total: integer(0),
  nextCursor: nullable(text(512)),
});

/**
 * The kind decides which ids exist: a user has none, a bot has botId, a routine has its own id and
 * that of its run.
 */
const sender = variants('kind', {
  user: {},
  bot: { botId: id },
  routine: { routineId: id, runId: id, routineName: text(80), scheduledFor: timeText },
});
const delivery = record({
  id,
  messageId: id,
  recipientBotId: id,
  sender,
  text: text(100_000),
  attachments,
  replyToMessageId: nullable(id),
  status: deliveryStatus,
  position: queuePosition,
  turnId: nullable(id),
  error: nullable(text(100_000)),
  createdAt: timeText,
});
export const queue = record({ botId: id, deliveries: list(delivery) });
/**
 * Short form of the deliveries of one message: no text, sender or error, just where each stands.
 */
export const receipt = record({
  messageId: id,
  deliveries: list(record({ id, recipientBotId: id, status: deliveryStatus, position: queuePosition })),
});
