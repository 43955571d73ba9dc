import { expect, test } from 'vitest';
import type { AgentEvent } from '../agent-events.ts';
import type { AgentSummary } from '../agents.ts';
import type { ConversationMessage } from '../conversation-message.ts';
import type { ConversationPage } from '../conversation-snapshot.ts';
import { isDynamicRecord } from '../runtime-values.ts';
import { decodeAnswer, decodeEvent, decodeRequest, encodeAnswer, encodeEvent, encodeRequest, type TeamEvent } from './codec.ts';
import type { ReleasedAnswer } from './released/bodies.ts';
import { eventVersion, type TeamProtocolVersion } from './versions.ts';

const ALL: ReadonlySet<string> = new Set([
  'semantic-tags-v1',
  'history-extent-v1',
  'ui-blocks-v1',
  'subagents-v1',
  'prompt-multi-select-v1',
  'context-usage-v1',
  'link-recovery-v1',
  'agent-create-model',
]);
const VERSIONS = [1, 2, 3, 4, 5, 6, 7, 8] as const;
const NOW = '2026-12-26T10:00:00.000Z';
const turn = { agentId: 'ada', threadId: 'thread', turnId: 'turn' };

const ada: AgentSummary = {
  id: 'ada',
  provider: 'codex',
  name: 'Ada',
  title: 'Engineer',
  description: 'Builds things.',
  notifications: true,
  model: 'gpt-5',
  reasoningEffort: 'high',
  threadId: 'thread',
  workspacePath: '/home/ann/Tevu/Agents/ada',
  preview: 'Done, @[Ben](agent:ben).',
  updatedAt: NOW,
  avatarSeed: 'fox',
  avatarHue: 30,
  avatarUrl: null,
  marketplaceSource: { listingId: 'listing', versionId: 'one', version: 1, skillIds: ['skill'], routineIds: [] },
};

const message: ConversationMessage = {
  id: 'message',
  turnId: 'turn',
  author: 'assistant',
  text: 'Ask @[Ben](agent:ben).',
  createdAt: NOW,
  status: 'completed',
};
const messages: ConversationMessage[] = [
  { ...message, id: 'asked', author: 'user', senderMember: { id: 'ann', name: 'Ann' }, reaction: null },
  {
    ...message,
    id: 'plan',
    itemType: 'plan',
    plan: { explanation: null, steps: [{ id: 'one', text: 'Look', status: 'completed' }] },
    reactions: [{ emoji: '👍', actor: { kind: 'agent', agentId: 'ben' } }],
  },
  {
    ...message,
    id: 'exchange',
    author: 'agent',
    senderAgentId: 'ada',
    exchange: {
      direction: 'outgoing',
      messageId: 'sent',
      senderAgentId: 'ada',
      recipientAgentIds: ['ben'],
      replyToMessageId: null,
      deliveries: [{ id: 'delivery', recipientAgentId: 'ben', status: 'queued', position: 1, error: null }],
      expectsReply: false,
    },
  },
  {
    ...message,
    id: 'question',
    itemType: 'question_prompt',
    questionPrompt: {
      requestId: 'request',
      questions: [
        {
          id: 'colour',
          header: 'Colour',
          question: 'Which one?',
          isSecret: false,
          multiSelect: true,
          options: [{ label: 'Red', description: 'Like a fox' }],
        },
      ],
      resolution: { status: 'answered', responses: { colour: { status: 'answered', answers: ['Red'] } } },
    },
  },
];
const page: ConversationPage = {
  agentId: 'ada',
  threadId: 'thread',
  activeTurnId: null,
  revision: 7,
  messages,
  references: { earlier: { ...message, id: 'earlier' } },
  pageInfo: { hasOlder: true, olderCursor: 'cursor', olderCount: 3, oldestAt: NOW },
  readState: { unreadCount: 0, firstUnreadMessageId: null, throughMessageId: 'question' },
};
const { references, pageInfo, readState, ...snapshot } = page;

const events: TeamEvent[] = [
  { type: 'conversation', snapshot },
  { type: 'conversation-page', page },
  { type: 'conversation-delta', ...turn, messageId: 'message', delta: 'Hello', createdAt: NOW, revision: 8 },
  { type: 'turn-started', ...turn, origin: 'user' },
  { type: 'turn-completed', ...turn, status: 'completed', origin: 'user' },
  { type: 'turn-completed', ...turn, status: 'completed', origin: 'routine', quiet: true },
  {
    type: 'turn-progress',
    ...turn,
    detail: 'Reads',
    step: { itemId: 'item', action: 'read', toolName: 'read', recipientAgentIds: ['ben'], completed: true },
  },
  {
    type: 'queue-changed',
    snapshot: {
      agentId: 'ada',
      deliveries: [
        {
          id: 'delivery',
          messageId: 'sent',
          recipientAgentId: 'ada',
          sender: { kind: 'agent', agentId: 'ben' },
          text: 'Please',
          attachments: [],
          replyToMessageId: null,
          status: 'queued',
          position: 1,
          turnId: null,
          error: null,
          createdAt: NOW,
          editing: true,
        },
      ],
    },
  },
  {
    type: 'approval',
    approval: {
      requestId: 'request',
      ...turn,
      kind: 'command',
      command: 'make',
      cwd: '/',
      reason: null,
      grantRoot: null,
      permissions: null,
    },
  },
  {
    type: 'runtime-snapshot',
    snapshot: {
      agents: [
        {
          id: 'ada',
          name: 'Ada',
          notifications: true,
          preview: '',
          updatedAt: null,
          avatarSeed: 'fox',
          avatarHue: null,
          avatarUrl: null,
        },
      ],
      activeTurns: [turn],
      work: [],
      latestMessages: [],
      attentionComplete: true,
      pendingPrompts: [],
      pendingApprovals: [],
      pendingBrowserTakeovers: [],
      failedTurns: [],
      contextStates: [
        {
          agentId: 'ada',
          threadId: 'thread',
          usage: { usedTokens: 10, windowTokens: 100, nativeManaged: false, autoCompactAt: 0.8 },
          compaction: null,
        },
      ],
    },
  },
  { type: 'agents-changed', agents: [ada] },
  { type: 'hidden-agents-changed', agents: [{ agentId: 'ada', hiddenAt: NOW }] },
  {
    type: 'status',
    status: {
      phase: 'ready',
      cliVersion: '1.2.3',
      auth: { kind: 'apiKey', email: null },
      capabilities: { chat: 'ready', browser: 'unavailable', computerUse: 'unavailable' },
      providers: [{ id: 'codex', state: 'available', displayName: 'Codex', version: '1.2.3', message: null }],
      message: null,
      fullAccess: true,
    },
  },
  { type: 'team-direct-typing', senderMemberId: 'ann', recipientMemberId: 'ben', typing: true },
  { type: 'queue-invalidated', agentId: 'ada' },
];
const answers: Partial<Record<ReleasedAnswer, unknown>> = {
  agents: [ada],
  conversationPage: page,
  receipt: { messageId: 'sent', deliveries: [{ id: 'delivery', recipientAgentId: 'ada', status: 'queued', position: 1 }] },
  readStates: { ada: readState },
  sidebarLayout: {
    revision: 1,
    sections: [{ id: 'one', name: 'Work' }],
    order: ['people', 'one', 'unassigned'],
    agentAssignments: { ada: 'one' },
    agentOrder: ['ada'],
  },
};

/** The value as a later build may have it: every record has learned something. */
const MAPS = ['references', 'responses', 'agentAssignments'];
const grown = (value: unknown, key = ''): unknown => {
  if (Array.isArray(value)) return value.map((element) => grown(element));
  if (!isDynamicRecord(value)) return value;
  const parts = Object.entries(value).map(([name, part]) => [name, grown(part, name)]);
  return Object.fromEntries(MAPS.includes(key) ? parts : [['addedLater', { agentId: 'ben' }], ...parts]);
};

const sentTo = (version: TeamProtocolVersion, grow: (value: unknown) => unknown): string => {
  const peer = { version, capabilities: version === 8 ? ALL : new Set<string>() };
  const lines = [
    ...events.map((event) => `${event.type} ${encodeEvent(grow(event) as TeamEvent, peer)}`),
    ...Object.entries(answers).map(([name, value]) => {
      const given = name === 'readStates' ? value : grow(value);
      return `${name} ${JSON.stringify(encodeAnswer(name as ReleasedAnswer, given, peer))}`;
    }),
  ];
  return `${lines.join('\n')}\n`;
};

test.each(VERSIONS)('what a member of version %i gets is what such members have always got', async (version) => {
  await expect(sentTo(version, (value) => value)).toMatchFileSnapshot(`wire-samples/version-${version}.txt`);
  expect(sentTo(version, grown)).toBe(sentTo(version, (value) => value));
});

test('a member of this build gets events as the host has them', () => {
  const peer = { version: 8, capabilities: ALL } as const;
  for (const event of events) {
    const decoded = decodeEvent(JSON.parse(encodeEvent(event, peer)!), 8);
    expect(decoded).toEqual({ kind: 'known', event });
  }
  for (const [name, value] of Object.entries(answers) as [ReleasedAnswer, unknown][]) {
    expect(decodeAnswer(name, JSON.parse(JSON.stringify(encodeAnswer(name, value, peer))), 8)).toEqual(value);
  }
});

test('an older member gets no agent of a provider that its version does not know, and no event that it cannot read', () => {
  const peer = { version: 3, capabilities: new Set<string>() } as const;
  const changed: TeamEvent = { type: 'agents-changed', agents: [{ ...ada, provider: 'cursor' }] };
  expect(encodeEvent(changed, peer)).toBeNull();
  expect(encodeEvent(changed, { ...peer, version: 6 })).toContain('cursor');
  expect(encodeEvent({ type: 'delegation-changed', rootMessageId: 'one' }, peer)).toBeNull();
  expect(() => encodeAnswer('agents', [{ ...ada, provider: 'cursor' }], peer)).toThrow('Invalid team response.');
});

test('events that do not decode tell whether they are newer or broken', () => {
  expect(decodeEvent(7, 8)).toEqual({ kind: 'invalid', type: null });
  expect(decodeEvent({ type: 'from-the-future' }, 8)).toEqual({ kind: 'unknown', type: 'from-the-future' });
  expect(decodeEvent({ type: 'conversation', snapshot: {} }, 8)).toEqual({ kind: 'invalid', type: 'conversation' });
  expect(decodeEvent({ type: 'agent-access-changed', revision: -1 }, 8)).toEqual({
    kind: 'invalid',
    type: 'agent-access-changed',
  });
});

test('a request keeps the keys of its version, and what the member may say beside them', () => {
  const words = { text: 'Hello @[Ben](agent:ben)', clientMessageId: '2c4f6f3e-5a55-4a4e-8d67-111111111111' };
  const peer = { version: 8, capabilities: new Set(['semantic-tags-v1']) } as const;
  const body = encodeRequest('message', { agentId: 'ada', ...words, uiPlace: { label: 'Here' } }, peer);
  expect(body).toEqual(words);
  expect(decodeRequest('message', body, peer)).toEqual(words);
  expect(decodeRequest('message', body, { version: 4, capabilities: new Set() })).toEqual({ text: 'Hello @Ben' });
  expect(() => decodeRequest('message', { text: 5 }, peer)).toThrow('Invalid team request.');
  const action = { type: 'assign', agentId: 'ada', sectionId: null };
  expect(decodeRequest('sidebarAction', encodeRequest('sidebarAction', action, peer), peer)).toEqual(action);
});

test('cards and subagents share a budget, of which the newest messages are served first', () => {
  const long = (id: string, length: number): ConversationMessage => ({
    ...message,
    id,
    subagents: [
      {
        id,
        title: '',
        agentType: null,
        prompt: null,
        status: 'running',
        startedAt: NOW,
        endedAt: null,
        error: null,
        steps: Array.from({ length }, (_, index) => ({ id: String(index), kind: 'text' as const, text: 'x'.repeat(500) })),
      },
    ],
  });
  const many = Array.from({ length: 20 }, (_, index) => long(`message ${index}`, index === 0 ? 1 : 40));
  const event: AgentEvent = { type: 'conversation', snapshot: { ...snapshot, messages: many } };
  const sent = JSON.parse(encodeEvent(event, { version: 8, capabilities: ALL })!);
  const served = sent.snapshot.messages
    .filter((one: ConversationMessage) => one.subagents)
    .map(({ id }: ConversationMessage) => id);
  expect(served).toContain('message 19');
  expect(served).toContain('message 0');
  expect(served).not.toContain('message 1');
});

test.each([
  [['open-providers-v1', 'opencode'], 8],
  [['local-providers-v2'], 6],
  [[], 1],
])('the events of a member that announces %j come in version %i', (capabilities, version) => {
  expect(eventVersion(new Set(capabilities))).toBe(version);
});
