/** System messages that a chat draws as small marks: their item types, built and read in one place. */
import { identifier, nullable, type Predicate, type Rule, record, type TypeOf, text, where } from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { isBoundedString, isIdentifier } from './ipc-bounded-values.ts';
import { isOneOf } from './runtime-values.ts';

/**
 * The closing colon belongs to each prefix. `partsAfter` cuts off exactly the prefix, so without
 * the colon the first part would be empty and no action or status would be recognised. Item types
 * that were built with an older prefix are no longer read once it changes.
 */
export const ROUTINE_EVENT_ITEM_TYPE_PREFIX = 'routine-event:';
export const ROUTINE_RUN_EVENT_ITEM_TYPE_PREFIX = 'routine-run-event:';
export const HOSTED_SITE_EVENT_ITEM_TYPE_PREFIX = 'hosted-site-event:';
export const CHANNEL_ROUTING_EVENT_ITEM_TYPE_PREFIX = 'channel-routing-event:';
export const SKILL_EVENT_ITEM_TYPE_PREFIX = 'skill-event:';

export const ROUTINE_EVENT_ACTIONS = ['created', 'updated', 'deleted'] as const;
export type RoutineEventAction = (typeof ROUTINE_EVENT_ACTIONS)[number];
export const ROUTINE_RUN_EVENT_STATUSES = [
  'running',
  'needs-attention',
  'succeeded',
  'failed',
  'interrupted',
  'cancelled',
] as const;
export type RoutineRunEventStatus = (typeof ROUTINE_RUN_EVENT_STATUSES)[number];
export const HOSTED_SITE_EVENT_ACTIONS = ['publish', 'replace', 'delete'] as const;
export const HOSTED_SITE_EVENT_STATUSES = ['running', 'succeeded', 'failed', 'interrupted', 'cancelled'] as const;
export const CHANNEL_ROUTING_EVENT_ACTIONS = ['assigned', 'continued'] as const;
export type ChannelRoutingEventAction = (typeof CHANNEL_ROUTING_EVENT_ACTIONS)[number];
export const SKILL_EVENT_ACTIONS = ['created', 'revised', 'installed'] as const;
export type SkillEventAction = (typeof SKILL_EVENT_ACTIONS)[number];

/**
 * The parts can each be within bounds and still be too long together, above all with two ids. It
 * throws rather than shortens, as a shortened id would point to something else.
 */
const built = (itemType: string, event: string): string => {
  if (itemType.length > INPUT_LIMITS.identifier) throw new Error(`The ${event} event item type is too long.`);
  return itemType;
};
const requireId = (id: string, name: string): void => {
  if (!isIdentifier(id)) throw new Error(`A valid ${name} id is required.`);
};

export const routineConversationEventItemType = (action: RoutineEventAction, routineId: string): string => {
  requireId(routineId, 'routine');
  return built(`${ROUTINE_EVENT_ITEM_TYPE_PREFIX}${action}:${routineId}`, 'routine');
};
/**
 * The order of status, routine and run must stay the same as in
 * `parseRoutineRunConversationEventItemType`, which tells the parts by position alone.
 */
export const routineRunConversationEventItemType = (status: RoutineRunEventStatus, routineId: string, runId: string): string => {
  requireId(routineId, 'routine');
  requireId(runId, 'routine run');
  return built(`${ROUTINE_RUN_EVENT_ITEM_TYPE_PREFIX}${status}:${routineId}:${runId}`, 'routine run');
};
export const channelRoutingConversationEventItemType = (action: ChannelRoutingEventAction, agentId: string): string => {
  requireId(agentId, 'agent');
  return built(`${CHANNEL_ROUTING_EVENT_ITEM_TYPE_PREFIX}${action}:${agentId}`, 'channel routing');
};
export const skillConversationEventItemType = (event: {
  action: SkillEventAction;
  skillId: string;
  revision: number;
}): string => {
  // Revisions count from 1 and must be whole: 0, 1.5 and numbers beyond the exact integer range
  // are refused. Revision 3 of skill "s1" gives "skill-event:revised:s1:3".
  if (!isIdentifier(event.skillId) || !Number.isSafeInteger(event.revision) || event.revision < 1) {
    throw new Error('A valid skill id and revision are required.');
  }
  return built(`${SKILL_EVENT_ITEM_TYPE_PREFIX}${event.action}:${event.skillId}:${event.revision}`, 'skill');
};

/**
 * Splits what follows the prefix and demands the exact number of parts. With length 3,
 * "routine-run-event:failed:r1:x7" gives "failed", "r1" and "x7". An id that contained a colon
 * would yield one part too many, and the whole would read as null.
 */
const partsAfter = (itemType: string | undefined, prefix: string, length: number): string[] | null => {
  if (!itemType?.startsWith(prefix)) return null;
  const parts = itemType.slice(prefix.length).split(':');
  // The first part is an action or a status and is left to the caller, which holds it against its
  // own list. The others must be valid identifiers.
  return parts.length === length && parts.slice(1).every(isIdentifier) ? parts : null;
};

export const parseRoutineRunConversationEventItemType = (
  itemType: string | undefined,
): { status: RoutineRunEventStatus; routineId: string; runId: string } | null => {
  // When the parts are null, the empty list leaves `status` undefined, which is in no list, so the
  // result is null. The empty defaults satisfy the types and never reach a result.
  const [status, routineId = '', runId = ''] = partsAfter(itemType, ROUTINE_RUN_EVENT_ITEM_TYPE_PREFIX, 3) ?? [];
  return isOneOf(status, ROUTINE_RUN_EVENT_STATUSES) ? { status, routineId, runId } : null;
};
export const parseChannelRoutingConversationEventItemType = (
  itemType: string | undefined,
): { action: ChannelRoutingEventAction; agentId: string } | null => {
  const [action, agentId = ''] = partsAfter(itemType, CHANNEL_ROUTING_EVENT_ITEM_TYPE_PREFIX, 2) ?? [];
  return isOneOf(action, CHANNEL_ROUTING_EVENT_ACTIONS) ? { action, agentId } : null;
};

export interface HostedSiteOperation {
  action: (typeof HOSTED_SITE_EVENT_ACTIONS)[number];
  status: (typeof HOSTED_SITE_EVENT_STATUSES)[number];
  operationId: string;
}
/**
 * Action and status are two separate words here, and both must be known: "publish:running:o1"
 * after the prefix is read, "publish:done:o1" is not.
 */
export const parseHostedSiteConversationEventItemType = (itemType: string | undefined): HostedSiteOperation | null => {
  const parts = partsAfter(itemType, HOSTED_SITE_EVENT_ITEM_TYPE_PREFIX, 3);
  if (!parts) return null;
  const [action, status, operationId = ''] = parts;
  return isOneOf(action, HOSTED_SITE_EVENT_ACTIONS) && isOneOf(status, HOSTED_SITE_EVENT_STATUSES)
    ? { action, status, operationId }
    : null;
};

const parsed = (address: string): URL | null => (URL.canParse(address) ? new URL(address) : null);
/**
 * The parser gives an address without a path the path "/", so it makes no difference whether the
 * slash was written. The port is left out, because the callers have different rules for it.
 */
const isBare = (url: URL): boolean =>
  url.pathname === '/' && url.search === '' && url.hash === '' && url.username === '' && url.password === '';

export const isHostedSiteHostname = (hostname: unknown): hostname is string => {
  if (!isBoundedString(hostname, INPUT_LIMITS.hostname) || hostname === '' || hostname !== hostname.toLowerCase()) return false;
  const url = parsed(`https://${hostname}`);
  // The name must come back from the parser unchanged. "shop:8080" comes back as "shop" and
  // "shop/a" as "shop" too, so neither passes as a mere host name.
  return url !== null && url.hostname === hostname && url.port === '' && isBare(url);
};
export const isHostedSiteConversationEventUrl = (address: unknown, hostname: string): address is string => {
  if (!isHostedSiteHostname(hostname) || !isBoundedString(address, INPUT_LIMITS.browserUrl)) return false;
  const url = parsed(address);
  if (!url || !isBare(url) || url.hostname !== hostname) return false;
  // An https address must use the default port, which the parser reports as an empty text. Over
  // http a port from 1024 on has to be written: without one, `Number('')` is 0 and the address is
  // refused, and so is port 80, which the parser also reports as empty.
  return url.protocol === 'https:' ? url.port === '' : url.protocol === 'http:' && Number(url.port) >= 1024;
};

const details = record({
  siteId: nullable(identifier),
  title: where(text(INPUT_LIMITS.agentTitle), (title) => title.trim() !== ''),
  hostname: nullable(where(text(INPUT_LIMITS.hostname), isHostedSiteHostname)),
  url: nullable(text(INPUT_LIMITS.browserUrl)),
});
export interface HostedSiteConversationEventDetails extends TypeOf<typeof details> {}
/**
 * An address needs the host name that it belongs to, and the two must agree. A host name without
 * an address is accepted.
 */
const checkedDetails: Rule<HostedSiteConversationEventDetails> = where(
  details as Rule<HostedSiteConversationEventDetails>,
  ({ url, hostname }) => url === null || (hostname !== null && isHostedSiteConversationEventUrl(url, hostname)),
);
export const isHostedSiteConversationEventDetails: Predicate<HostedSiteConversationEventDetails> = checkedDetails.is;

/** A published site has an address; a deleted one has none left. */
const detailsFit = ({ action, status }: HostedSiteOperation, { url }: HostedSiteConversationEventDetails): boolean =>
  status !== 'succeeded' || (action === 'delete' ? url === null : url !== null);

interface SystemMessage {
  author: string;
  source?: string;
  status: string;
  itemType?: string;
  text: string;
}
/**
 * Reads a hosted site event out of a message, or answers null if any step fails. The item type
 * supplies the operation and the text supplies the details as JSON.
 */
export const hostedSiteConversationEvent = (
  message: SystemMessage,
): (HostedSiteOperation & HostedSiteConversationEventDetails) | null => {
  // The text counts as an event only if author and source are both the system; a missing source is
  // not enough. This `status` is that of the message: a completed message can well tell of an
  // operation that is still running.
  if (message.author !== 'system' || message.source !== 'system' || message.status !== 'completed') return null;
  const operation = parseHostedSiteConversationEventItemType(message.itemType);
  if (!operation) return null;
  try {
    const value: unknown = JSON.parse(message.text);
    // The shape is checked before `detailsFit` reads the address. A "publish" that succeeded with
    // a null address gives null, while the same details with "failed" are accepted.
    return checkedDetails.is(value) && detailsFit(operation, value) ? { ...operation, ...value } : null;
  } catch {
    // Text that is not JSON makes `JSON.parse` throw; the message is then simply no event, and the
    // caller needs no handling of its own.
    return null;
  }
};
