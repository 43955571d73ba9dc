/** The bodies of the released requests and answers, and the released events. Routes name them. */
// TODO(browser): tabs, agents' control of tabs, previews and view sessions.
// TODO(remote-desktop): what the host's screen offers, its sessions and its setup.
// TODO(routines): routines of agents, with the schedules that are released, and their runs.
// TODO(memories): the memories of agents.
import {
  anyText,
  boolean,
  finite,
  integer,
  list,
  mapOf,
  nullable,
  oneOf,
  optional,
  type Rule,
  record,
  text,
  uuid,
} from '../../decoder-kit.ts';
import { type AgentRecords, agentRecords, type ProviderProfile, sidebarAction, sidebarLayout, usage } from './agents.ts';
import { approval, runtimeSnapshot, takeover } from './attention.ts';
import {
  attachment,
  conversation,
  conversationDelta,
  conversationPage,
  messageSearch,
  question,
  queue,
  readState,
  receipt,
} from './conversations.ts';
import {
  createdInvite,
  directConversation,
  directConversationPage,
  directMessage,
  directReadState,
  directThread,
  identity,
  identityNews,
  invite,
  invitePreview,
  joined,
  member,
  presence,
  session,
} from './team.ts';
import { clipped, effort, hue, id, revision, seed, waitingId } from './values.ts';

/**
 * Collects the rules for requests, answers and events under the names by which they are looked up.
 * releasedBodies is the way in: it builds the agent records for one provider profile, hands them
 * to the builders requests, answers and events, and merges the two plain tables into the first
 * two. The plain tables need no profile and stay separate constants, because hasPlainRequest and
 * hasPlainAnswer read them to tell which bodies already use the application's names for agents.
 */
const ids = list(id, 10);
const decision = oneOf(['accept', 'decline']);
/**
 * Spread into profileGeneration and profileSave. These are free texts rather than the profile's
 * provider rule or effort, which lets the plain table exist without a profile.
 */
const profileModel = { provider: optional(text(160)), model: optional(text(160)), reasoningEffort: optional(text(160)) };
/**
 * One rule serves three places: the optional draft of a generation, the required draft of a save,
 * and the answer of the same name. A change here alters both directions.
 */
const profileDraft = record({
  name: text(80),
  title: text(120),
  description: text(2000),
  avatarSeed: seed,
  avatarHue: nullable(hue),
  sectionId: nullable(id),
  starterPrompts: optional(list(text(200, 1), 6)),
});

/**
 * Of these, agentUpdate alone depends on the profile. promptAnswer follows the limits of a prompt:
 * up to 32 entries, with keys up to 128 characters like the id of a question. newAgent and message
 * have no model or time zone; newAgentModel and messageOrigin describe those separately.
 */
const requests = ({ update }: AgentRecords) => ({
  invitationPreview: record({ inviteToken: text(512, 1) }),
  join: record({ inviteToken: text(512, 1), username: text(254), password: text(256) }),
  joinAccount: record({ inviteToken: text(512, 1), accountTicket: text(16_384, 1) }),
  login: record({ username: text(254), password: text(256) }),
  loginAccount: record({ accountTicket: text(16_384, 1) }),
  changePassword: record({ currentPassword: text(256), newPassword: text(256) }),
  memberUpdate: record({ role: optional(oneOf(['admin', 'member'])), disabled: optional(boolean) }),
  newInvite: record({ role: oneOf(['admin', 'member']), email: optional(nullable(text(254))), permanent: optional(boolean) }),
  directMessage: record({ memberId: id, text: text(20_000), clientMessageId: id }),
  directRead: record({ throughSequence: integer(0) }),
  newAgent: record({
    name: text(80),
    description: text(2000),
    avatarSeed: seed,
    avatarHue: nullable(hue),
    initialMessage: text(100_000),
  }),
  agentUpdate: update,
  message: record({ text: text(100_000), attachmentDraftIds: optional(ids), replyToMessageId: optional(nullable(id)) }),
  conversationRead: record({ throughMessageId: nullable(id) }),
  turn: record({ turnId: id }),
  reaction: record({ messageId: id, emoji: nullable(text(32)) }),
  queuedMessage: record({ deliveryId: id }),
  steering: record({ deliveryId: id, expectedTurnId: id }),
  queueUpdate: record({ deliveryId: id, text: text(100_000), keepAttachmentIds: ids, attachmentDraftIds: ids }),
  queueOrder: record({ deliveryIds: list(id) }),
  promptAnswer: record({ requestId: waitingId, answers: mapOf(list(text(100_000), 32), 32, text(128)) }),
  approvalAnswer: record({ requestId: waitingId, decision }),
  duplication: record({ operationId: uuid }),
});

/** Requests and answers that name agents as the application does. */
const plainRequests = {
  sidebarAction,
  queueEdit: record({
    action: oneOf(['begin', 'cancel', 'retain-attachments', 'save']),
    agentId: id,
    deliveryId: id,
    editId: id,
    text: optional(text(100_000)),
    keepAttachmentIds: optional(ids),
    attachmentDraftIds: optional(ids),
  }),
  profileGeneration: record({
    prompt: text(100_000),
    agentId: optional(id),
    draft: optional(profileDraft),
    ...profileModel,
    locked: optional(list(anyText)),
  }),
  profileSave: record({
    operationId: uuid,
    agentId: optional(id),
    draft: profileDraft,
    initialMessage: optional(text(100_000)),
    ...profileModel,
  }),
};

/**
 * Null is allowed, so code that adds up token counts or costs must handle it; processedTokens and
 * the counts below it in totals are plain numbers.
 */
const tokens = nullable(finite);
/**
 * Kept as bare fields, not a record, so that it can be spread into the rows by day, model and
 * agent as well as stand alone under totals. A field added here appears in all four.
 */
const totals = {
  uncachedInput: tokens,
  cachedInput: tokens,
  cacheCreation: tokens,
  output: tokens,
  estimatedCostUsd: tokens,
  processedTokens: finite,
  sessions: finite,
  userMessages: finite,
  assistantMessages: finite,
  turns: finite,
  missingUsageTurns: finite,
  unpricedRecords: finite,
  incompleteRecords: finite,
};
/**
 * Shared by the analytics of one agent and of the host. Dates and times are taken as any text
 * here, so a reader that parses them has to cope with text that is no date.
 */
const analyticsFields = {
  startDate: anyText,
  endDate: anyText,
  timeZone: anyText,
  collectionStartedAt: anyText,
  updatedAt: nullable(anyText),
  totals: record(totals),
  daily: list(record({ ...totals, date: anyText })),
  models: list(record({ ...totals, provider: anyText, model: anyText, share: finite })),
};
/**
 * agentId is required for one agent's analytics but optional for the host's, which adds the rows
 * by agent and by provider and day.
 */
const plainAnswers = {
  profileDraft,
  agentAnalytics: record({ agentId: anyText, ...analyticsFields }),
  hostAnalytics: record({
    agentId: optional(anyText),
    ...analyticsFields,
    agents: list(record({ ...totals, agentId: anyText, share: finite })),
    providerDaily: list(record({ date: anyText, provider: anyText, processedTokens: finite, estimatedCostUsd: tokens })),
  }),
};

/**
 * Only agent, modelOption and status come from the profile; the other rules are the same objects
 * for whatever profile is given. An agent therefore has one form whether it comes alone, in agents
 * or as the bot of placedAgent.
 */
const answers = ({ agent, modelOption, status }: AgentRecords) => ({
  identity,
  invitePreview,
  joined,
  member,
  members: list(member),
  presence,
  invites: list(invite),
  createdInvite,
  sessions: list(session),
  directThreads: list(directThread),
  directMessage,
  directConversation,
  directConversationPage,
  directReadState,
  agent,
  agents: list(agent),
  attachment,
  placedAgent: record({ bot: agent, layout: sidebarLayout }),
  status,
  usage,
  models: list(modelOption),
  sidebarLayout,
  conversation,
  conversationPage,
  readState,
  readStates: mapOf(readState),
  queue,
  receipt,
  messageSearch,
});

/**
 * Unlike the place of a conversation, the thread and turn may not be null here, since these events
 * speak of a turn that exists.
 */
const turnPlace = { botId: id, threadId: id, turnId: id };
const origin = oneOf(['user', 'agent', 'routine', 'unknown']);
/**
 * Gives bare fields, not rules: releasedBodies adds the type from the key. That is why
 * conversationDelta and identityNews are exported as plain objects; wrapping them in record would
 * break the spread.
 */
const events = ({ agent, status }: AgentRecords) => ({
  conversation: { snapshot: conversation },
  'conversation-delta': conversationDelta,
  'conversation-page': { page: conversationPage },
  'conversation-invalidated': { botId: id, revision },
  'queue-changed': { snapshot: queue },
  'queue-invalidated': { botId: id },
  'turn-started': { ...turnPlace, origin },
  'turn-completed': { ...turnPlace, status: oneOf(['completed', 'failed', 'interrupted']), origin },
  approval: { approval },
  prompt: { requestId: waitingId, ...turnPlace, questions: list(question, 32) },
  'agent-input-resolved': { kind: oneOf(['prompt', 'approval']), requestId: waitingId, botId: id },
  'browser-takeover-requested': { request: takeover },
  'browser-takeover-resolved': { requestId: waitingId, botId: id },
  'runtime-snapshot': { snapshot: runtimeSnapshot },
  status: { status },
  'usage-changed': { usage },
  error: { botId: optional(id), code: text(128), message: clipped(100_000) },
  'agents-changed': { bots: list(agent) },
  'routines-changed': { botId: id },
  'memories-changed': { botId: id },
  'sidebar-layout-changed': { layout: sidebarLayout },
  'team-identity': identityNews,
  'team-presence': { snapshot: presence },
  'team-direct-message': { message: directMessage, memberIds: list(id, 2) },
  'team-direct-typing': { senderMemberId: id, recipientMemberId: id, typing: boolean },
});

/**
 * Derived from the keys of both tables, so a new entry in either extends the names without a
 * second list to maintain.
 */
export type ReleasedRequest = keyof ReturnType<typeof requests> | keyof typeof plainRequests;
export type ReleasedAnswer = keyof ReturnType<typeof answers> | keyof typeof plainAnswers;
/**
 * The type of a decoded body is given up here: a lookup by name yields a Rule<unknown>, and the
 * caller must narrow the result itself.
 */
type Rules<Name extends string> = Readonly<Record<Name, Rule<unknown>>>;

export interface ReleasedBodies {
  /**
   * Has an entry for each name in ReleasedRequest, so a lookup by a typed name needs no check for
   * undefined.
   */
  readonly requests: Rules<ReleasedRequest>;
  readonly answers: Rules<ReleasedAnswer>;
  /**
   * A map keyed by arbitrary text, so get gives undefined for an event type that is not in it, and
   * callers must handle that.
   */
  readonly events: ReadonlyMap<string, Rule<unknown>>;
}
/**
 * Builds new records and a new map at each call, so a caller that decodes often should keep the
 * result for its profile.
 */
export const releasedBodies = (profile: ProviderProfile): ReleasedBodies => {
  const records = agentRecords(profile);
  // The plain tables are spread last and would win if a name stood in both; at present none does.
  // For events, the entry 'queue-invalidated' with { botId: id } becomes a record of type, which
  // must be that very text, and botId. A field called type would replace that check, so event
  // fields must not use the name.
  return {
    requests: { ...requests(records), ...plainRequests },
    answers: { ...answers(records), ...plainAnswers },
    events: new Map(Object.entries(events(records)).map(([type, fields]) => [type, record({ type: oneOf([type]), ...fields })])),
  };
};

/**
 * Looks at the table's own keys, so an inherited name such as toString does not count. 'queueEdit'
 * gives true, 'queueUpdate' gives false.
 */
export const hasPlainRequest = (name: ReleasedRequest): boolean => Object.hasOwn(plainRequests, name);
/**
 * 'hostAnalytics' gives true, 'agent' gives false. Moving an entry between answers and
 * plainAnswers changes this result though the body stays the same.
 */
export const hasPlainAnswer = (name: ReleasedAnswer): boolean => Object.hasOwn(plainAnswers, name);
/** What a request to make an agent, or to write to one, carries beside its released body. */
export const newAgentModel = record({
  provider: optional(text(64)),
  model: optional(text(160)),
  reasoningEffort: optional(effort),
});
/**
 * Both fields may be missing. clientMessageId must be a uuid here, whereas directMessage among the
 * requests checks it with the id rule.
 */
export const messageOrigin = record({ timezone: optional(text(128)), clientMessageId: optional(uuid) });
