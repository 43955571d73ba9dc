import { conversationItemTypeRole } from '@tevu/contracts/conversation-item-types';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { BlockNode } from '@tevu/ui/features/message-text/markdown/message-nodes.ts';
import { parseMessage, plainText } from '@tevu/ui/features/message-text/markdown/parse.ts';
import { untrack } from 'solid-js';
import { useAgentEvents } from '../conversation/agent-events-context.tsx';
import { isOwnThread } from '../conversation/model/keys.ts';
import { cleanAgentMessageText } from '../conversation/model/message-projection.ts';
import { createKeyedStore } from '../conversation/model/stored-record.ts';
import type { ByKey } from '../conversation/turns.ts';
import { useAgents } from '../workspace/agents-context.tsx';

interface LatestAnswer {
  /** Its first words, on one line and without their looks. */
  readonly text: string;
  readonly createdAt: string;
}

/** More than a row shows. */
const PREVIEW = 240;

const wordsOf = (block: BlockNode): string => {
  if (block.type === 'paragraph' || block.type === 'heading') return plainText(block.children);
  if (block.type === 'quote') return firstWords(block.children);
  if (block.type === 'list') return firstWords(block.items.flatMap(({ children }) => children));
  return '';
};
const firstWords = (blocks: readonly BlockNode[]): string => {
  for (const block of blocks) {
    const words = wordsOf(block).replace(/\s+/g, ' ').trim();
    if (words !== '') return words;
  }
  return '';
};
const previewOf = (text: string): string => firstWords(parseMessage(cleanAgentMessageText(text.slice(0, PREVIEW)), true).blocks);

const isAnswer = ({ author, itemType, senderAgentId, status }: ConversationMessage): boolean =>
  (author === 'assistant' || author === 'agent') &&
  senderAgentId === undefined &&
  status !== 'streaming' &&
  conversationItemTypeRole(itemType).latest;

/** What each agent said last in its own chat, also where nobody has opened that yet. */
export const createLatestAnswers = (): ByKey<LatestAnswer> => {
  const { agentOf } = useAgents();
  const { onAgentEvent } = useAgentEvents();
  const answers = createKeyedStore<LatestAnswer>();
  const take = (agentId: string, { text, createdAt }: Pick<ConversationMessage, 'text' | 'createdAt'>): void => {
    const known = untrack(() => answers.values[agentId]);
    if (known && known.createdAt > createdAt) return;
    const preview = previewOf(text);
    if (preview !== '') answers.set(agentId, { text: preview, createdAt });
  };
  onAgentEvent('runtime-snapshot', ({ snapshot }) => {
    for (const message of snapshot.latestMessages) take(message.agentId, message);
  });
  const isOwnChat = (agentId: string, threadId: string | null): boolean =>
    isOwnThread(
      untrack(() => agentOf(agentId)),
      threadId,
    );
  onAgentEvent('conversation', ({ snapshot: { agentId, threadId, messages } }) => {
    const answer = messages.findLast(isAnswer);
    if (answer && isOwnChat(agentId, threadId)) take(agentId, answer);
  });
  onAgentEvent('conversation-changed', ({ agentId, threadId, messages, sameTexts }) => {
    const answers = messages.filter((message) => isAnswer(message) && !sameTexts.includes(message.id));
    if (answers.length > 0 && isOwnChat(agentId, threadId)) for (const answer of answers) take(agentId, answer);
  });
  return answers.values;
};
