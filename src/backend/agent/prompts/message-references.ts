import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import {
  type ChatTagReference,
  type ExpandOptions,
  expandAttachmentReferences,
  expandChatTagReferences,
} from '@tevu/contracts/message-markers';
import type { AgentNames } from '../turns/collaborators.ts';

/** A message with every marker in words, as an agent's program reads it. */
export const displayMessageReferences = (
  text: string,
  attachments: readonly Pick<AttachmentSummary, 'id' | 'name'>[],
  agentNames: AgentNames,
  { fileHeadings = true }: ExpandOptions = {},
): string => {
  const nameOf = ({ kind, id, name }: ChatTagReference): string | undefined => {
    if (kind === 'agent') return agentNames.get(id);
    return kind === 'friend' && fileHeadings ? `${name} (friend, account id ${id})` : undefined;
  };
  const files = new Map(attachments.map(({ id, name }) => [id, name]));
  return expandAttachmentReferences(expandChatTagReferences(text, nameOf, { fileHeadings }), (id) => files.get(id));
};

/** One message in the record of an earlier session. */
export const renderHandoffMessage = (message: ConversationMessage, agentNames: AgentNames): string => {
  const { createdAt, author, senderAgentId, text, attachments = [] } = message;
  const name = senderAgentId === undefined ? undefined : agentNames.get(senderAgentId);
  const sender = senderAgentId === undefined ? '' : ` agent:${name === undefined ? senderAgentId : `${name} (${senderAgentId})`}`;
  return [
    `[${createdAt}] ${author}${sender}:`,
    displayMessageReferences(text, attachments, agentNames),
    ...attachments.map((file) => `[attachment: ${file.name}; ${file.mimeType}; ${file.size} bytes]`),
  ]
    .filter((line) => line !== '')
    .join('\n');
};
