import { decodeAgentProfileDraft, parseGenerateAgentProfile, parseSaveAgentProfile } from '../../agent-profiles.ts';
import {
  decodeAgentModels,
  decodeAgentSummary,
  decodeAgents,
  decodePlacedAgent,
  parseCreateAgent,
  parseUpdateAgent,
} from '../../agent-requests.ts';
import { decodeAnalyticsReport, decodeHostAnalytics, parseAnalyticsRange, parseHostAnalyticsInput } from '../../analytics.ts';
import {
  decodeConversationPage,
  decodeReadState,
  decodeReadStates,
  parseMarkConversationRead,
  parseMessageReaction,
  parseReadConversationPage,
} from '../../chat-requests.ts';
import { type Decoder, decoder, identifier, record, uuid } from '../../decoder-kit.ts';
import {
  decodeEditedQueue,
  decodeQueue,
  parseEditQueuedMessage,
  parseQueuedMessage,
  parseReorderQueue,
  parseSendMessage,
  parseSteerQueuedMessage,
  parseTurnReference,
  parseUpdateQueuedMessage,
} from '../../message-requests.ts';
import { decodeAccountUsage, decodeAgentStatus } from '../../provider-status.ts';
import { decodeQueuedMessageReceipt } from '../../queue.ts';
import { decodeSidebarLayout, parseSidebarLayoutAction } from '../../sidebar-layout.ts';
import { agentReference, done, download, noFields, pageFields } from './bodies.ts';
import { admins, family, get, members, onAgent, patch, post, putFile, queryFields, remove } from './route.ts';

const analyticsQuery = queryFields({ startDate: 'startDate', endDate: 'endDate', timeZone: 'timeZone' });
const duplication: Decoder<{ agentId: string; operationId: string }> = decoder(
  record({ agentId: identifier, operationId: uuid }),
  'Invalid duplicate-agent request.',
);
const agentAnalytics: Decoder<ReturnType<typeof parseAnalyticsRange> & { agentId: string }> = (value) => ({
  ...parseAnalyticsRange(value),
  ...agentReference(value),
});

/** What concerns the agents of a host as a whole. */
export const agentsRoutes = {
  ...family(
    { base: '/v1/agents', space: true },
    {
      all: get(members, { request: noFields, answer: decodeAgents, released: { answer: 'agents' } }, { path: '' }),
      conversationReads: get(members, { request: noFields, answer: decodeReadStates, released: { answer: 'readStates' } }),
      create: post(
        members,
        { request: parseCreateAgent, answer: decodeAgentSummary, released: { request: 'newAgent', answer: 'agent' } },
        { path: '', status: 201 },
      ),
    },
  ),
  ...family(
    { base: '/v1/agents', space: false },
    {
      status: get(members, { request: noFields, answer: decodeAgentStatus, released: { answer: 'status' } }),
      usage: get(members, { request: noFields, answer: decodeAccountUsage, released: { answer: 'usage' } }),
      models: get(members, { request: noFields, answer: decodeAgentModels, released: { answer: 'models' } }),
    },
  ),
  ...family(
    { base: '/v1/analytics', space: false },
    {
      analytics: get(
        members,
        {
          request: parseHostAnalyticsInput,
          answer: decodeHostAnalytics,
          query: analyticsQuery,
          released: { answer: 'hostAnalytics' },
        },
        { path: '' },
      ),
    },
  ),
};

/** Making an agent with the help of a model. Whoever names an agent needs the right to change it. */
export const profileRoutes = family(
  { base: '/v1/agents/profile', space: true, offeredWith: 'agent-profile-generation' },
  {
    generate: post(members, {
      request: parseGenerateAgentProfile,
      answer: decodeAgentProfileDraft,
      released: { request: 'profileGeneration', answer: 'profileDraft' },
    }),
    save: post(members, {
      request: parseSaveAgentProfile,
      answer: decodePlacedAgent,
      released: { request: 'profileSave', answer: 'placedAgent' },
    }),
  },
);

const ofAgent = { base: '/v1/agents/{agentId}', space: true } as const;

/** One agent and its chat. */
export const agentRoutes = {
  ...family(ofAgent, {
    one: patch(
      onAgent('manage'),
      { request: parseUpdateAgent, answer: decodeAgentSummary, released: { request: 'agentUpdate', answer: 'agent' } },
      { path: '' },
    ),
    delete: remove(admins, { request: agentReference, answer: done, released: {} }, { path: '' }),
    avatar: get(onAgent('view'), { request: agentReference, answer: download }),
    setAvatar: putFile(
      onAgent('manage'),
      { request: agentReference, answer: decodeAgentSummary, released: { answer: 'agent' } },
      { path: '/avatar' },
    ),
    removeAvatar: remove(
      onAgent('manage'),
      { request: agentReference, answer: decodeAgentSummary, released: { answer: 'agent' } },
      { path: '/avatar' },
    ),
    conversationPage: get(onAgent('view'), {
      request: parseReadConversationPage,
      answer: decodeConversationPage,
      query: pageFields,
      released: { answer: 'conversationPage' },
    }),
    queue: get(onAgent('view'), { request: agentReference, answer: decodeQueue, released: { answer: 'queue' } }),
    usage: get(onAgent('view'), { request: agentReference, answer: decodeAccountUsage, released: { answer: 'usage' } }),
    analytics: get(onAgent('view'), {
      request: agentAnalytics,
      answer: decodeAnalyticsReport,
      query: analyticsQuery,
      released: { answer: 'agentAnalytics' },
    }),
    messages: post(
      onAgent('chat'),
      { request: parseSendMessage, answer: decodeQueuedMessageReceipt, released: { request: 'message', answer: 'receipt' } },
      { status: 202 },
    ),
    interrupt: post(onAgent('chat'), { request: parseTurnReference, answer: done, released: { request: 'turn' } }),
    reaction: post(onAgent('chat'), { request: parseMessageReaction, answer: done, released: { request: 'reaction' } }),
    acknowledgeFailure: post(onAgent('chat'), { request: parseTurnReference, answer: done, released: { request: 'turn' } }),
  }),
  ...family(
    { ...ofAgent, offeredWith: 'agent-duplication' },
    {
      duplicate: post(
        onAgent('manage'),
        { request: duplication, answer: decodePlacedAgent, released: { request: 'duplication', answer: 'placedAgent' } },
        { status: 201 },
      ),
    },
  ),
};

export const conversationRoutes = family(
  { base: '/v1/agents/{agentId}/conversation', space: true },
  {
    read: post(onAgent('view'), {
      request: parseMarkConversationRead,
      answer: decodeReadState,
      released: { request: 'conversationRead', answer: 'readState' },
    }),
    unread: post(onAgent('view'), { request: agentReference, answer: decodeReadState, released: { answer: 'readState' } }),
  },
);

/** Messages that wait for their turn. */
export const queueRoutes = family(
  { base: '/v1/agents/{agentId}/queue', space: true },
  {
    cancel: post(onAgent('chat'), { request: parseQueuedMessage, answer: done, released: { request: 'queuedMessage' } }),
    steer: post(onAgent('chat'), { request: parseSteerQueuedMessage, answer: done, released: { request: 'steering' } }),
    update: post(onAgent('chat'), { request: parseUpdateQueuedMessage, answer: done, released: { request: 'queueUpdate' } }),
    reorder: post(onAgent('chat'), { request: parseReorderQueue, answer: done, released: { request: 'queueOrder' } }),
    edit: post(onAgent('chat'), {
      request: parseEditQueuedMessage,
      answer: decodeEditedQueue,
      released: { request: 'queueEdit', answer: 'queue' },
    }),
  },
);

/** The sidebar as the caller arranged it. */
export const sidebarLayoutRoutes = family(
  { base: '/v1/sidebar-layout', space: true, offeredWith: 'sidebar-layout' },
  {
    read: get(members, { request: noFields, answer: decodeSidebarLayout, released: { answer: 'sidebarLayout' } }, { path: '' }),
    mutate: post(
      members,
      {
        request: parseSidebarLayoutAction,
        answer: decodeSidebarLayout,
        released: { request: 'sidebarAction', answer: 'sidebarLayout' },
      },
      { path: '' },
    ),
  },
);
