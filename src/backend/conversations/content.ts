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
  if (Array.isArray(one) && Array.isArray(other)) {
    return (
      one.length === other.length && one.every((entry, index) => entry === other[index] || isSameContent(entry, other[index]))
    );
  }
  if (!isObject(one) || !isObject(other) || Array.isArray(one) !== Array.isArray(other)) return false;
  // All messages of a chat are compared with each change of it: no lists of keys are made for that.
  for (const key in one) if (one[key] !== other[key] && !isSameContent(one[key], other[key])) return false;
  for (const key in other) if (other[key] !== undefined && one[key] === undefined) return false;
  return true;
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
