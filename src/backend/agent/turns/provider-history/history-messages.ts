/** Makes chat messages of what a program remembers of a turn. */
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { isIdentifier } from '@tevu/contracts/ipc-bounded-values';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { markRegisteredSecrets } from '../../../core/logger.ts';
import type { ThreadItem } from '../../../providers/clients/contract.ts';
import type { PromptTexts, TeammatePrompt } from '../collaborators.ts';

export interface HistoryPlace {
  readonly agentId: string;
  readonly turnId: string;
  /** Milliseconds since the epoch. */
  readonly time: number;
  /** Of the item in its turn. */
  readonly index: number;
}

/** What is kept of a turn's items: the messages, without secrets that they repeat. */
export const spokenItems = (items: readonly ThreadItem[]): ThreadItem[] =>
  items.flatMap((item) => {
    if (item.type === 'userMessage') return item;
    if (item.type !== 'agentMessage') return [];
    return isString(item.text) ? { ...item, text: markRegisteredSecrets(item.text) } : item;
  });

const promptText = ({ content }: ThreadItem): string =>
  (Array.isArray(content) ? content : [])
    .flatMap((part) => (isDynamicRecord(part) && isString(part.text) ? part.text : []))
    .join('\n');

/** The message of another agent whose delivery is gone, as far as its prompt tells. */
const teammateMessage = (row: ConversationMessage, agentId: string, prompt: TeammatePrompt): ConversationMessage => {
  const { senderAgentId, messageId, replyToMessageId, expectsReply, text } = prompt;
  return {
    ...row,
    author: 'agent',
    source: 'agent',
    text,
    senderAgentId,
    replyToMessageId,
    exchange: {
      direction: 'incoming',
      messageId,
      senderAgentId,
      recipientAgentIds: [agentId],
      replyToMessageId,
      deliveries: [],
      ...(expectsReply ? {} : { expectsReply: false }),
    },
  };
};

/** Null for an item that is no message. */
export const historyMessage = (
  prompts: Pick<PromptTexts, 'currentTeammatePrompts'>,
  { agentId, turnId, time, index }: HistoryPlace,
  item: ThreadItem,
): ConversationMessage | null => {
  const row = {
    id: isIdentifier(item.id) ? item.id : `${turnId}:${index}`.slice(-INPUT_LIMITS.identifier),
    turnId,
    createdAt: new Date(time).toISOString(),
    status: 'completed' as const,
  };
  if (item.type === 'agentMessage') {
    if (!isString(item.text) || item.text.trim() === '') return null;
    const kind = item.phase === 'commentary' ? { itemType: 'commentary' } : {};
    return { ...row, ...kind, author: 'assistant', text: item.text };
  }
  const text = item.type === 'userMessage' ? promptText(item) : '';
  if (text.trim() === '') return null;
  const message: ConversationMessage = { ...row, author: 'user', source: 'user', text };
  const teammates = prompts.currentTeammatePrompts(text);
  return teammates?.length === 1 && teammates[0] ? teammateMessage(message, agentId, teammates[0]) : message;
};
