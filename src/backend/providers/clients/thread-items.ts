/** Steps and answers of a turn, in the one form that all clients emit and read back. */
import { decodeRecord, requiredString } from '@tevu/contracts/decoder-kit';
import { isString } from '@tevu/contracts/runtime-values';
import type { ThreadItem } from './contract.ts';

const paragraphs = (parts: unknown): string => (Array.isArray(parts) ? parts.filter(isString).join('\n\n') : '');

/** Thinking is an answer of the phase "commentary", whatever a program calls it. */
const thinkingAsMessage = ({ id, text, summary, content }: ThreadItem): ThreadItem => ({
  type: 'agentMessage',
  id,
  phase: 'commentary',
  text: isString(text) ? text : paragraphs(summary) || paragraphs(content),
});

export const decodeThreadItem = (value: unknown): ThreadItem => {
  const record = decodeRecord(value, 'thread item');
  const item: ThreadItem = { ...record, type: requiredString(record, 'type'), id: requiredString(record, 'id') };
  return item.type === 'reasoning' ? thinkingAsMessage(item) : item;
};

/** An item as the database keeps it. */
export const decodeStoredThreadItem = decodeThreadItem;
