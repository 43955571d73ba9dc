/** What each kind of chat message counts for; host and pages read the one table. */
import {
  CHANNEL_ROUTING_EVENT_ITEM_TYPE_PREFIX,
  HOSTED_SITE_EVENT_ITEM_TYPE_PREFIX,
  ROUTINE_EVENT_ITEM_TYPE_PREFIX,
  ROUTINE_RUN_EVENT_ITEM_TYPE_PREFIX,
  SKILL_EVENT_ITEM_TYPE_PREFIX,
} from './conversation-event-items.ts';

export const AGENT_SETUP_ITEM_TYPE = 'agent-setup';
/** An agent asked for something that no person could decide on. */
export const REQUEST_REFUSED_ITEM_TYPE = 'request-refused';
export const MARKETPLACE_SUGGESTION_ITEM_TYPE_PREFIX = 'marketplace-suggestion:';
export const VISUAL_REPLY_ITEM_TYPE_PREFIX = 'visual-reply:';
export const MODEL_SWITCH_ITEM_TYPE_PREFIX = 'model-switch:';
export const MCP_SIGN_IN_ITEM_TYPE_PREFIX = 'mcp-sign-in:';
/** Between the id of a streamed answer and the number of its continuation. */
export const FEED_TAIL_MARK = '~tail~';

interface ItemTypeRole {
  /** May make a chat unread. */
  readonly unread: boolean;
  /** May be an agent's latest answer in lists. */
  readonly latest: boolean;
  /** May hold the trace of its turn; "without-answer" when the turn has no answer. */
  readonly trace: boolean | 'without-answer';
}
const role = (unread: boolean, latest: boolean, trace: ItemTypeRole['trace']): ItemTypeRole => ({ unread, latest, trace });
const NOTHING = role(false, false, false);
const ANSWER = role(true, true, true);

const EXACT = new Map<string | undefined, ItemTypeRole>([
  [undefined, ANSWER],
  ['final_answer', ANSWER],
  ['agentMessage', ANSWER],
  ['commentary', role(false, false, 'without-answer')],
  ['plan', NOTHING],
  ['subagents', NOTHING],
  ['memory-changes', NOTHING],
  ['question_prompt', role(true, false, false)],
  ['image_generation', ANSWER],
  ['agent_attachment', role(false, false, true)],
  ['agent-exchange', NOTHING],
  ['routine_quiet_answer', role(false, false, true)],
  ['context-reset', NOTHING],
  [AGENT_SETUP_ITEM_TYPE, NOTHING],
  ['connector-send', role(true, false, false)],
  ['channel-change', NOTHING],
  ['vault-change', NOTHING],
  [REQUEST_REFUSED_ITEM_TYPE, role(true, false, false)],
]);
const PREFIXED: readonly (readonly [string, ItemTypeRole])[] = [
  [VISUAL_REPLY_ITEM_TYPE_PREFIX, role(false, false, true)],
  [ROUTINE_EVENT_ITEM_TYPE_PREFIX, NOTHING],
  [ROUTINE_RUN_EVENT_ITEM_TYPE_PREFIX, NOTHING],
  [HOSTED_SITE_EVENT_ITEM_TYPE_PREFIX, NOTHING],
  [SKILL_EVENT_ITEM_TYPE_PREFIX, NOTHING],
  [MARKETPLACE_SUGGESTION_ITEM_TYPE_PREFIX, NOTHING],
  [MODEL_SWITCH_ITEM_TYPE_PREFIX, NOTHING],
  [CHANNEL_ROUTING_EVENT_ITEM_TYPE_PREFIX, NOTHING],
  [MCP_SIGN_IN_ITEM_TYPE_PREFIX, role(true, false, false)],
];

/** A kind that this build does not know counts for nothing. */
export const conversationItemTypeRole = (itemType: string | undefined): ItemTypeRole =>
  EXACT.get(itemType) ?? PREFIXED.find(([prefix]) => itemType?.startsWith(prefix))?.[1] ?? NOTHING;

/** The kinds that may make a chat unread, or be a latest answer, for a database to search: whole types, and how others begin. */
export const itemTypesFor = (
  purpose: 'unread' | 'latest',
): { types: readonly (string | undefined)[]; prefixes: readonly string[] } => ({
  types: [...EXACT].filter(([, kind]) => kind[purpose]).map(([type]) => type),
  prefixes: PREFIXED.filter(([, kind]) => kind[purpose]).map(([prefix]) => prefix),
});
