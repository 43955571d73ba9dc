/*
 * Builds one size-limited picture of all agents: who has an active turn, the newest answer of
 * each, open work and what waits for the person. For each agent the loaded conversation is asked
 * first, and storage is read only when that yields no answer. The assembled snapshot then passes
 * through the cuts below, one after another, until its JSON fits RUNTIME_SNAPSHOT_BYTES. Nothing
 * is written: the sources are only read, and each cut makes a new object.
 */
import type { AgentSummary } from '@tevu/contracts/agents';
import { cutText } from '@tevu/contracts/clip-text';
import { conversationItemTypeRole } from '@tevu/contracts/conversation-item-types';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import {
  type AgentBackgroundWork,
  type AgentRuntimeSnapshot,
  RUNTIME_SNAPSHOT_BYTES,
  RUNTIME_TEXT,
  type RuntimeApproval,
  type RuntimePrompt,
} from '@tevu/contracts/runtime-snapshot';
import type { ConversationQueries } from '../../conversations/conversation-queries.ts';
import type { ConversationRuntime } from '../../conversations/conversation-runtime.ts';
import type { MailboxStore } from '../../mailbox/mailbox-store.ts';

/**
 * Spread into the snapshot as they come. When too little room is left, fitting shortens or drops
 * entries of these lists and sets attentionComplete to false for dropped ones.
 */
type Attention = Pick<
  AgentRuntimeSnapshot,
  'attentionComplete' | 'pendingPrompts' | 'pendingApprovals' | 'pendingBrowserTakeovers'
>;
/**
 * The four inherited fields are handed through under their own names; the others are read,
 * shortened or converted first.
 */
export interface RuntimeSnapshotSources
  extends Pick<AgentRuntimeSnapshot, 'usageLimits' | 'usageLimitedModels' | 'contextStates' | 'threadContextStates'> {
  /**
   * Their order is also the order of activeTurns and latestMessages.
   */
  readonly agents: readonly AgentSummary[];
  readonly conversations: {
    readonly runtime: Pick<ConversationRuntime, 'loadedSnapshot'>;
    readonly queries: Pick<ConversationQueries, 'readConversationRuntime'>;
  };
  readonly mailbox: Pick<MailboxStore, 'listRuntimeWork' | 'delegationBudgetRequests'>;
  /** The failed turn of each agent that has one, by agent. */
  readonly failedTurns: ReadonlyMap<string, string>;
  readonly attention: Attention;
  readonly backgroundWork: readonly AgentBackgroundWork[];
}

/**
 * A message that carries a senderAgentId came from another agent, so it does not count as this
 * agent's own answer, even with author 'agent'. The item type must also have the `latest` role.
 */
const isAnswer = ({ author, itemType, senderAgentId }: ConversationMessage): boolean =>
  (author === 'assistant' || author === 'agent') && senderAgentId === undefined && conversationItemTypeRole(itemType).latest;

/** What all agents do right now, in the little that a page needs before it opens a chat. */
export const buildRuntimeSnapshot = (sources: RuntimeSnapshotSources): AgentRuntimeSnapshot => {
  // Whatever is not named here lands in `states` and is spread into the snapshot at the end. A new
  // source that should stay out of it has to be taken out here.
  const { agents, conversations, mailbox, failedTurns, attention, backgroundWork, ...states } = sources;
  const activeTurns: AgentRuntimeSnapshot['activeTurns'] = [];
  const latestMessages: AgentRuntimeSnapshot['latestMessages'] = [];
  for (const { id: agentId, threadId } of agents) {
    const loaded = conversations.runtime.loadedSnapshot(agentId);
    const loadedAnswer = loaded?.messages.findLast(isAnswer);
    // A conversation that is loaded but holds no answer still needs this read for its latest
    // message.
    const stored = loadedAnswer === undefined ? conversations.queries.readConversationRuntime(agentId, threadId) : null;
    // Once a conversation is loaded, its turn counts even when it is empty. If storage names turn
    // t1 and the loaded state names none, the agent is shown without an active turn.
    const turnId = loaded === null ? stored?.activeTurnId : loaded.activeTurnId;
    const latest = loadedAnswer ?? stored?.latestMessage;
    // A turn is listed only together with its thread, so an agent without a thread gets no entry.
    if (turnId && threadId !== null) activeTurns.push({ agentId, threadId, turnId });
    if (latest) {
      latestMessages.push({ agentId, id: latest.id, text: cutText(latest.text, RUNTIME_TEXT), createdAt: latest.createdAt });
    }
  }
  return fitRuntimeSnapshot({
    agents: agents.map(({ id, name, notifications, preview, updatedAt, avatarSeed, avatarHue, avatarUrl }) => ({
      id,
      name,
      notifications,
      preview: cutText(preview, RUNTIME_TEXT),
      updatedAt,
      avatarSeed,
      avatarHue,
      avatarUrl,
    })),
    activeTurns,
    work: mailbox.listRuntimeWork(
      agents.map(({ id }) => id),
      failedTurns,
    ),
    latestMessages,
    ...attention,
    pendingDelegationApprovals: mailbox
      .delegationBudgetRequests()
      .filter(({ status }) => status === 'pending' || status === 'committing')
      .flatMap(({ requestId, agentId, threadId, turnId }) => (threadId === null ? [] : { requestId, agentId, threadId, turnId })),
    backgroundWork: [...backgroundWork],
    failedTurns: Array.from(failedTurns, ([agentId, turnId]) => ({ agentId, turnId })),
    ...states,
  });
};

/**
 * Measures bytes and not characters, since the two differ outside ASCII: "é" is one character but
 * two bytes in UTF-8. Each call serializes the whole snapshot again.
 */
const isTooLarge = (snapshot: AgentRuntimeSnapshot): boolean =>
  Buffer.byteLength(JSON.stringify(snapshot)) > RUNTIME_SNAPSHOT_BYTES;

const short = (text: string): string => cutText(text, 80);
/**
 * Null stays null and an empty text stays empty; only real text is cut.
 */
const shortOrNull = (text: string | null): string | null => text && short(text);

/**
 * Keeps every question and the full label of every option, so the choices stay recognizable.
 * Option descriptions are emptied, and missing options become null.
 */
const shortPrompt = (prompt: RuntimePrompt): RuntimePrompt => ({
  ...prompt,
  questions: prompt.questions.map(({ header, question, options, ...rest }) => ({
    ...rest,
    header: cutText(header, 40),
    question: short(question),
    options: options?.map(({ label }) => ({ label, description: '' })) ?? null,
  })),
});
/**
 * `truncated` is set even if all texts were short enough. Permissions that are null stay null;
 * otherwise the network part survives while both file lists are emptied.
 */
const shortApproval = ({ permissions, ...approval }: RuntimeApproval): RuntimeApproval => ({
  ...approval,
  truncated: true,
  command: shortOrNull(approval.command),
  cwd: shortOrNull(approval.cwd),
  reason: shortOrNull(approval.reason),
  grantRoot: shortOrNull(approval.grantRoot),
  permissions: permissions && { fileSystem: { read: [], write: [] }, network: permissions.network },
});
/**
 * Keeps the first three items: of five, the last two are dropped without a mark.
 */
const shortWork = ({ items, ...work }: AgentBackgroundWork): AgentBackgroundWork => ({
  ...work,
  items: items.slice(0, 3).map((item) => ({ ...item, title: short(item.title) })),
});

/** What a page can do without, the least of it first. What waits for the person goes after everything that only informs. */
const CUTS: readonly ((snapshot: AgentRuntimeSnapshot) => Partial<AgentRuntimeSnapshot>)[] = [
  () => ({ threadContextStates: [] }),
  () => ({ contextStates: [] }),
  ({ backgroundWork = [] }) => ({ backgroundWork: backgroundWork.map(shortWork) }),
  ({ agents }) => ({ agents: agents.map((agent) => ({ ...agent, preview: '', avatarUrl: null })) }),
  () => ({ work: [] }),
  ({ latestMessages }) => ({ latestMessages: latestMessages.map((message) => ({ ...message, text: '' })) }),
  () => ({ backgroundWork: [] }),
  ({ pendingPrompts, pendingApprovals }) => ({
    pendingPrompts: pendingPrompts.map(shortPrompt),
    pendingApprovals: pendingApprovals.map(shortApproval),
  }),
  ({ agents }) => ({ agents: agents.map((agent) => ({ ...agent, name: cutText(agent.name, 40), avatarSeed: agent.id })) }),
];

/**
 * The order in which waiting entries are given up: prompts are touched only when the three other
 * lists are empty.
 */
const WAITING = ['pendingDelegationApprovals', 'pendingBrowserTakeovers', 'pendingApprovals', 'pendingPrompts'] as const;

/**
 * Returns the same object when it already fits. Otherwise it applies the cuts in order and stops
 * at the first size that fits, so a snapshot that is only slightly too large loses just its
 * threadContextStates.
 */
const fitRuntimeSnapshot = (whole: AgentRuntimeSnapshot): AgentRuntimeSnapshot => {
  let snapshot = whole;
  for (const cut of CUTS) {
    if (!isTooLarge(snapshot)) return snapshot;
    // Each cut sees the result of those before it and returns only the fields it changes.
    snapshot = { ...snapshot, ...cut(snapshot) };
  }
  // Reached when every cut was applied; this also measures the result of the last one. Entries
  // then go one at a time from the end of a list. With two delegation approvals and three prompts,
  // both approvals go before the third prompt does.
  while (isTooLarge(snapshot)) {
    const kind = WAITING.find((name) => snapshot[name]?.length);
    // With all four lists empty nothing is left to drop, and without this exit the loop would
    // never end.
    if (kind === undefined) break;
    snapshot = { ...snapshot, attentionComplete: false, [kind]: snapshot[kind]?.slice(0, -1) };
  }
  return snapshot;
};
