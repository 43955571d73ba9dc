/** Reads the marks that the host writes into a chat as system messages. What does not have its form exactly is no mark. */
import {
  hostedSiteConversationEvent,
  parseChannelRoutingConversationEventItemType,
  parseRoutineRunConversationEventItemType,
  ROUTINE_EVENT_ACTIONS,
  ROUTINE_EVENT_ITEM_TYPE_PREFIX,
  SKILL_EVENT_ACTIONS,
  SKILL_EVENT_ITEM_TYPE_PREFIX,
} from '@tevu/contracts/conversation-event-items';
import {
  MARKETPLACE_SUGGESTION_ITEM_TYPE_PREFIX,
  MCP_SIGN_IN_ITEM_TYPE_PREFIX,
  MODEL_SWITCH_ITEM_TYPE_PREFIX,
  REQUEST_REFUSED_ITEM_TYPE,
} from '@tevu/contracts/conversation-item-types';
import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { isIdentifier } from '@tevu/contracts/ipc-bounded-values';
import { isDynamicRecord, isOneOf, isString } from '@tevu/contracts/runtime-values';
import { type ActionMarker, CONNECTOR_SEND_DELIVERIES, MODEL_SWITCH_REASONS } from './action-marker.ts';

/**
 * Counted after trimming; a longer name costs the message its mark and is not cut.
 */
const SKILL_NAME_LIMIT = 1000;
const DESTINATION_LIMIT = 128;
/**
 * One day in seconds. A longer delay is lowered to this, not refused.
 */
const LONGEST_RETRY_DELAY = 86_400;

/** Without its time, which is the message's. */
type Read = ActionMarker extends infer One ? (One extends ActionMarker ? Omit<One, 'timestamp'> : never) : never;
/**
 * `rest` is what follows the matched prefix in the item type. Null refuses the message as a mark.
 */
type Reader = (message: ConversationMessage, rest: string) => Read | null;

/**
 * Null for text that is blank or too long once trimmed, so callers must test for null before they
 * build a mark.
 */
const nameWithin = (text: string, limit: number): string | null => {
  const name = text.trim();
  return name !== '' && name.length <= limit ? name : null;
};

/**
 * Splits at the first colon only: "x:a:b" gives action "x" and id "a:b". Without a colon, indexOf
 * gives -1, and Math.max keeps slice from reading that as "all but the last character"; the action
 * is then empty.
 */
const routine: Reader = ({ text }, rest) => {
  const colon = rest.indexOf(':');
  const [action, routineId] = [rest.slice(0, Math.max(colon, 0)), rest.slice(colon + 1)];
  const routineName = nameWithin(text, INPUT_LIMITS.routineName);
  if (!isOneOf(action, ROUTINE_EVENT_ACTIONS) || !isIdentifier(routineId) || routineName === null) return null;
  return { kind: 'routine', action, routineId, routineName };
};

/**
 * Parses the whole item type itself, so it has no use for `rest`; the name comes from the message
 * text.
 */
const routineRun: Reader = ({ itemType, text }) => {
  const run = parseRoutineRunConversationEventItemType(itemType);
  const routineName = nameWithin(text, INPUT_LIMITS.routineName);
  return run && routineName !== null ? { kind: 'routine-run', ...run, routineName } : null;
};

const hostedSite: Reader = (message) => {
  const event = hostedSiteConversationEvent(message);
  return event && { kind: 'hosted-site', ...event };
};

const channelRouting: Reader = ({ itemType }) => {
  const event = parseChannelRoutingConversationEventItemType(itemType);
  return event && { kind: 'channel-routing', ...event };
};

const skill: Reader = ({ text }, rest) => {
  const [action, skillId, revisionText = '', ...more] = rest.split(':');
  const revision = Number(revisionText);
  const skillName = nameWithin(text, SKILL_NAME_LIMIT);
  // The round trip through String admits one spelling per number: "7" passes, while "07", "7.0"
  // and "1e3" do not. A missing revision reads as 0 and fails the lower bound.
  const isRevision = Number.isSafeInteger(revision) && revision >= 1 && String(revision) === revisionText;
  if (!isOneOf(action, SKILL_EVENT_ACTIONS) || !isIdentifier(skillId) || !isRevision || more.length > 0) return null;
  return skillName === null ? null : { kind: 'skill-lifecycle', action, skillId, revision, skillName };
};

const modelSwitch: Reader = (_message, reason) =>
  isOneOf(reason, MODEL_SWITCH_REASONS) ? { kind: 'model-switch', reason } : null;

const mcpSignIn: Reader = (_message, mcpServerId) => (isIdentifier(mcpServerId) ? { kind: 'mcp-sign-in', mcpServerId } : null);

const marketplaceSuggestion: Reader = ({ text }, listingId) =>
  isIdentifier(listingId) ? { kind: 'marketplace-suggestion', listingId, name: text.trim() } : null;

/**
 * Text that is no JSON gives null instead of throwing, since an exception here would stop the rows
 * of the whole chat from being made.
 */
const jsonOf = (text: string): unknown => {
  try {
    return JSON.parse(text);
  } catch {
    return null;
  }
};
/** Never tells what was sent. */
const connectorSend: Reader = ({ text }) => {
  const event = jsonOf(text);
  if (!isDynamicRecord(event)) return null;
  const { platform, destinationId, delivery, code, retryAfterSeconds: delay } = event;
  if (!isIdentifier(platform) || !isString(destinationId) || destinationId.length > DESTINATION_LIMIT) return null;
  if (!isOneOf(delivery, CONNECTOR_SEND_DELIVERIES)) return null;
  // The fields checked above decide whether there is a mark at all; code and delay are extras that
  // are left out when they do not fit. A delay is rounded and then bounded: 12.6 becomes 13, -5
  // becomes 0 and 100000 becomes 86400.
  return {
    kind: 'connector-send',
    platform,
    destinationId,
    delivery,
    ...(isString(code) && /^[a-z_]{1,40}$/.test(code) && { code }),
    ...(typeof delay === 'number' &&
      Number.isFinite(delay) && { retryAfterSeconds: Math.min(Math.max(0, Math.round(delay)), LONGEST_RETRY_DELAY) }),
  };
};

/**
 * For marks that carry nothing but their kind. The item type must end where the prefix does, so
 * "context-reset-x" is refused.
 */
const plain =
  (kind: 'context-reset' | 'channel-change' | 'vault-change' | 'request-refused'): Reader =>
  (_message, rest) =>
    rest === '' ? { kind } : null;

/**
 * The first prefix that matches decides alone: if its reader answers null, no later entry is
 * tried. An entry whose prefix begins with another entry's prefix must therefore stand before it.
 */
const READERS: readonly (readonly [itemType: string, Reader])[] = [
  [ROUTINE_EVENT_ITEM_TYPE_PREFIX, routine],
  ['routine-run-event:', routineRun],
  ['hosted-site-event:', hostedSite],
  ['channel-routing-event:', channelRouting],
  [SKILL_EVENT_ITEM_TYPE_PREFIX, skill],
  [MODEL_SWITCH_ITEM_TYPE_PREFIX, modelSwitch],
  [MCP_SIGN_IN_ITEM_TYPE_PREFIX, mcpSignIn],
  [MARKETPLACE_SUGGESTION_ITEM_TYPE_PREFIX, marketplaceSuggestion],
  ['connector-send', (message, rest) => (rest === '' ? connectorSend(message, rest) : null)],
  ['context-reset', plain('context-reset')],
  ['channel-change', plain('channel-change')],
  ['vault-change', plain('vault-change')],
  [REQUEST_REFUSED_ITEM_TYPE, plain('request-refused')],
];

/**
 * On null, the caller draws a system message without an item type as text, and one with an item
 * type as an unavailable mark.
 */
export const systemMarker = (message: ConversationMessage): ActionMarker | null => {
  const { author, source, status, itemType = '', createdAt: timestamp } = message;
  if (author !== 'system' || source !== 'system' || status !== 'completed') return null;
  const found = READERS.find(([prefix]) => itemType.startsWith(prefix));
  // The prefix is cut off before reading: "routine-run-event:abc" leaves "abc". Without a matching
  // entry the marker is undefined, which ends as null below.
  const marker = found?.[1](message, itemType.slice(found[0].length));
  return marker ? { ...marker, timestamp } : null;
};
