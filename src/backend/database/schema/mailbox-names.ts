import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';

const UUID_4 = /^[0-9a-f]{8}-[0-9a-f]{4}-4[0-9a-f]{3}-[89ab][0-9a-f]{3}-[0-9a-f]{12}$/i;

/** Agents were called bots: in the names of keys, and in what a `kind` says. */
export const withAgentNames = (value: unknown, key = ''): unknown => {
  if (key === 'kind' && value === 'bot') return 'agent';
  if (Array.isArray(value)) return value.map((element) => withAgentNames(element));
  if (!isDynamicRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([name, part]) => [
      name.replace(/^bot(?=Ids?$)/, 'agent').replace(/Bot(?=Ids?$)/, 'Agent'),
      withAgentNames(part, name),
    ]),
  );
};

/** A stored message of an older build as this one writes it. What no longer fits is left out, never the message. */
export const toCurrentMailboxMessage = (stored: unknown): DynamicRecord | null => {
  const message = withAgentNames(stored);
  if (!isDynamicRecord(message)) return null;
  const { sender, senderMember, desktopSendId, typedInWindow, replyToMessageId } = message;
  const isTypedByPerson = isDynamicRecord(sender) && sender.kind === 'user' && typedInWindow === true;
  const isMember = isDynamicRecord(senderMember) && isString(senderMember.id) && isString(senderMember.name);
  return {
    ...message,
    senderMember: isMember ? senderMember : undefined,
    desktopSendId: isTypedByPerson && isString(desktopSendId) && UUID_4.test(desktopSendId) ? desktopSendId : undefined,
    replyToMessageId: replyToMessageId === '' ? null : replyToMessageId,
  };
};
