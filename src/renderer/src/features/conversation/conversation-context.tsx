import { createSimpleContext } from '../../simple-context.tsx';
import type { Conversations } from './conversations.ts';

const conversation = createSimpleContext({
  name: 'Conversation',
  init: (): Conversations => {
    throw new Error('Conversations are not there yet.');
  },
});
export const ConversationProvider = conversation.provider;
export const useConversation = conversation.use;
