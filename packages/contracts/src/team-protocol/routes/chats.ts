import {
  decodeFileSearchPage,
  decodeMessageSearchPage,
  parseSearchConversationFiles,
  parseSearchConversationMessages,
} from '../../chat-requests.ts';
import { decodeDeliveryReceiptResult, parseDeliveryReceiptInput } from '../../message-requests.ts';
import { decodeSideQuestionResponse, parseAskSideQuestion } from '../../side-questions.ts';
import { agentReference, done } from './bodies.ts';
import { family, get, members, onAgent, post, queryFields } from './route.ts';

export const messagesRoutes = family(
  { base: '/v1/messages', space: true },
  {
    search: get(members, {
      request: parseSearchConversationMessages,
      answer: decodeMessageSearchPage,
      query: queryFields({ query: 'q', agentId: 'botId', cursor: 'cursor' }, { limit: 'limit' }),
      released: { answer: 'messageSearch' },
    }),
  },
);

export const conversationFileSearchRoutes = family(
  {
    base: '/v1/conversation-files',
    capability: 'conversation-file-search-v1',
    unsupported: 'error.team.conversationFileSearchUnsupported',
    space: true,
  },
  { search: post(members, { request: parseSearchConversationFiles, answer: decodeFileSearchPage }) },
);

export const messageReceiptsRoutes = family(
  { base: '/v1/message-receipts', capability: 'message-receipts-v1', space: true },
  { check: post(onAgent('chat'), { request: parseDeliveryReceiptInput, answer: decodeDeliveryReceiptResult }) },
);

export const sideQuestionRoutes = family(
  {
    base: '/v1/side-questions',
    capability: 'side-question-v1',
    unsupported: 'error.team.sideQuestionUnsupported',
    space: true,
  },
  { ask: post(onAgent('chat'), { request: parseAskSideQuestion, answer: decodeSideQuestionResponse }) },
);

export const contextResetRoutes = family(
  {
    base: '/v1/agent-context',
    capability: 'context-reset-v1',
    unsupported: 'error.team.contextResetUnsupported',
    space: true,
  },
  { clear: post(onAgent('chat'), { request: agentReference, answer: done }) },
);
