import type { ConversationMessage } from '@tevu/contracts/conversation-message';

/** JSON values, in which a key without a value counts as missing. */
const isObject = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null;

/** A copy that shares nothing that can change. Texts are shared, so long answers cost nothing. */
export const copyOf = <Value>(value: Value): Value => {
  if (Array.isArray(value)) return value.map(copyOf) as Value;
  if (!isObject(value)) return value;
  const copy: Record<string, unknown> = {};
  for (const key of Object.keys(value)) if (value[key] !== undefined) copy[key] = copyOf(value[key]);
  return copy as Value;
};

export const isSameContent = (one: unknown, other: unknown): boolean => {
  if (one === other) return true;
  if (!isObject(one) || !isObject(other) || Array.isArray(one) !== Array.isArray(other)) return false;
  for (const key of Object.keys(one)) if (!isSameContent(one[key], other[key])) return false;
  return Object.keys(other).every((key) => other[key] === undefined || one[key] !== undefined);
};

/**
 * The form in which a message is compared with its stored one. Readers ask the mailbox for current places in the queue, so a
 * move in the queue alone is no change to store.
 */
const withoutQueuePositions = (message: ConversationMessage): ConversationMessage => {
  const { delivery, exchange } = message;
  if (delivery === undefined && exchange === undefined) return message;
  return {
    ...message,
    ...(delivery && { delivery: { ...delivery, position: null } }),
    ...(exchange && { exchange: { ...exchange, deliveries: exchange.deliveries.map((one) => ({ ...one, position: null })) } }),
  };
};

export const isStoredAlike = (one: ConversationMessage, other: ConversationMessage): boolean =>
  one === other || isSameContent(withoutQueuePositions(one), withoutQueuePositions(other));
