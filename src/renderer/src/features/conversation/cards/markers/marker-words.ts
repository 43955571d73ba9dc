/*
 * Turns the data of a chat marker into translated words: the visible label, the fuller sentence
 * for screen readers, and smaller pieces such as a counterpart, a failure reason or the end of a
 * time range. The functions keep no state; the caller passes in the translator, the known agents
 * and the formatter. `markerLabel` comes first, because `markerAccessibleLabel` takes a finished
 * label and adds the name or status that belongs to the kind of marker. Both choose by
 * `marker.kind` and have a fallback for kinds without a case of their own.
 */
import type { RoutineRunEventStatus } from '@tevu/contracts/conversation-event-items';
import type { Format } from '@tevu/i18n/format';
import type { TextValue } from '@tevu/ui/text.tsx';
import type {
  ActionMarker,
  AgentMessageMarker,
  AggregateDeliveryStatus,
  ConnectorSendMarker,
  HostedSiteMarker,
} from '../../model/action-marker.ts';
import { formatChatTimestamp, formatMessageTime } from '../../model/message-projection.ts';

type Translate = TextValue['t'];
interface NamedAgent {
  readonly id: string;
  readonly name: string;
}

/**
 * `satisfies` makes a status without a text a type error, while `as const` keeps the exact keys
 * that `t` is called with.
 */
export const STATUS_LABELS = {
  unavailable: 'chat.marker.status.unavailable',
  queued: 'chat.marker.status.queued',
  'in-progress': 'chat.marker.status.in-progress',
  completed: 'chat.marker.status.completed',
  failed: 'chat.marker.status.failed',
  interrupted: 'chat.marker.status.interrupted',
  cancelled: 'chat.marker.status.cancelled',
  partial: 'chat.marker.status.partial',
} as const satisfies Record<AggregateDeliveryStatus, string>;

/** Who is at the other end of a message between agents. */
export const counterpartIds = ({ direction, sourceAgentId, targetDeliveries }: AgentMessageMarker): readonly string[] =>
  direction === 'incoming' ? [sourceAgentId] : targetDeliveries.map(({ agentId }) => agentId);
/**
 * Gives a name only when there is exactly one id. Otherwise it gives a count, so no targets read
 * as "0 agents" and two as "2 agents". Ids are not made unique: two deliveries to the same agent
 * count as 2.
 */
export const counterpartName = (marker: AgentMessageMarker, agents: readonly NamedAgent[], t: Translate): string => {
  const ids = counterpartIds(marker);
  if (ids.length !== 1) return t('chat.marker.agentCount', { count: ids.length });
  return agents.find(({ id }) => id === ids[0])?.name ?? t('chat.marker.unavailableAgent');
};

/**
 * The small table is needed because the text key is `notSent` while the delivery is `not_sent`;
 * the other three are spelled alike.
 */
export const connectorSendLead = ({ delivery }: ConnectorSendMarker, t: Translate): string =>
  t(
    `chat.marker.connectorSend.${({ waiting: 'waiting', sent: 'sent', not_sent: 'notSent', unknown: 'unknown' } as const)[delivery]}`,
  );
/**
 * Maps a failure code to the last part of a text key. `timeout` and `offline` share one text. A
 * code that is not listed here gets the general `provider` text.
 */
const REASONS = {
  approval_denied: 'denied',
  approval_required: 'expired',
  approval_invalid: 'cancelled',
  destination_denied: 'destination',
  auth_required: 'token',
  offline: 'offline',
  timeout: 'offline',
  busy: 'busy',
} as const;
/** Why a message did not leave. */
export const connectorSendReason = ({ code = '', retryAfterSeconds: seconds }: ConnectorSendMarker, t: Translate): string => {
  // Handled ahead of the table because it has two texts. Only a missing wait picks the one without
  // a time: a wait of 0 would still be named.
  if (code === 'rate_limited') {
    return seconds === undefined
      ? t('chat.marker.connectorSend.reason.rateLimitedNoWait')
      : t('chat.marker.connectorSend.reason.rateLimited', { seconds });
  }
  // The code may be any string, so only own keys count. With a plain lookup, `constructor` would
  // find an inherited function and end up in the text key. The empty default for a missing code is
  // not a key either.
  const reason = Object.hasOwn(REASONS, code) ? REASONS[code as keyof typeof REASONS] : 'provider';
  return t(`chat.marker.connectorSend.reason.${reason}`);
};
const PLATFORMS: ReadonlyMap<string, string> = new Map([
  ['telegram', 'Telegram'],
  ['discord', 'Discord'],
  ['slack', 'Slack'],
]);
/**
 * A platform that is not in the map is shown by its raw id instead of failing.
 */
export const connectorPlatformName = (platform: string): string => PLATFORMS.get(platform) ?? platform;

const siteLabel = ({ action, status }: HostedSiteMarker, t: Translate): string => {
  // Only two statuses have a text of their own; whatever else the marker carries is told as
  // failed.
  const outcome = status === 'running' || status === 'succeeded' ? status : 'failed';
  return t(`chat.marker.label.site.${action}.${outcome}`);
};

/** What happened, before the thing that it happened to. `body`: what the host wrote for those that are only a line of text. */
export const markerLabel = (
  marker: ActionMarker,
  body: string,
  { t, sourceText }: Pick<TextValue, 't' | 'sourceText'>,
): string => {
  // Each case builds its key from fields that only its own kind has, so the switch on `kind` must
  // come before they are read.
  switch (marker.kind) {
    case 'agent-message':
      return t(`chat.marker.label.agentMessage.${marker.direction}`);
    case 'agent-message-group':
      return t('chat.marker.label.agentMessages', { count: marker.messages.length });
    case 'routine':
      return t(`chat.marker.label.routine.${marker.action}`);
    case 'routine-run':
      return t(`chat.marker.label.run.${marker.status}`);
    case 'routine-run-group':
      return t('chat.marker.label.runs', { count: marker.runs.length });
    // A group gets the same label as a single marker, with no count, unlike the groups of messages
    // and runs.
    case 'skill-lifecycle':
    case 'skill-lifecycle-group':
      return t(`chat.marker.label.skill.${marker.action}`);
    case 'hosted-site':
      return siteLabel(marker, t);
    case 'channel-routing':
      return t(`chat.marker.label.routing.${marker.action}`);
    case 'connector-send':
      return connectorSendLead(marker, t);
    case 'model-switch':
      return t(`chat.marker.label.model.${marker.reason}`);
    case 'mcp-sign-in':
      return t('chat.marker.label.mcpSignIn');
    case 'marketplace-suggestion':
      return t('chat.marker.label.suggestion');
    case 'unavailable':
      return t('chat.marker.label.unavailable');
    // Kinds without a case show the host's own line, and this is the only place where `body` is
    // used.
    default:
      return sourceText(body);
  }
};

/** What screen readers hear of the whole line. */
export const markerAccessibleLabel = (
  marker: ActionMarker,
  label: string,
  agents: readonly NamedAgent[],
  t: Translate,
): string => {
  // Joins the label with one name; most cases below differ only in where that name comes from.
  const named = (name: string): string => t('chat.marker.accessible.named', { label, name });
  switch (marker.kind) {
    case 'agent-message': {
      const status = t(STATUS_LABELS[marker.status]);
      return t('chat.marker.accessible.message', { label, agent: counterpartName(marker, agents, t), status });
    }
    case 'channel-routing': {
      // The agent may have been removed since the marker was written, so a failed lookup needs its
      // own text.
      const agent = agents.find(({ id }) => id === marker.agentId)?.name ?? t('chat.marker.unavailableAgent');
      return t('chat.marker.accessible.routing', { label, agent });
    }
    case 'connector-send': {
      const name = `${connectorPlatformName(marker.platform)} ${marker.destinationId}`;
      // The code is read out only when the message was not sent. With any other delivery it is
      // left out, even if the marker has one.
      return marker.code !== undefined && marker.delivery === 'not_sent'
        ? t('chat.marker.accessible.connectorSendCode', { label, name, code: marker.code })
        : named(name);
    }
    case 'skill-lifecycle':
    case 'skill-lifecycle-group':
      return named(marker.skillName);
    case 'hosted-site':
      // The title steps in only when the hostname is null or undefined.
      return named(marker.hostname ?? marker.title);
    case 'routine':
    case 'routine-run':
    case 'routine-run-group':
      return named(marker.routineName);
    case 'marketplace-suggestion':
      return named(marker.name);
    default:
      return label;
  }
};

/**
 * Past-tense key for each status. `running` reads as started here; `routineHistoryLabel` replaces
 * it when the run had been waiting.
 */
const HISTORY = {
  running: 'started',
  'needs-attention': 'neededAttention',
  succeeded: 'completed',
  failed: 'failed',
  interrupted: 'interrupted',
  cancelled: 'cancelled',
} as const satisfies Record<RoutineRunEventStatus, string>;
/** One earlier state of a run, which depends on the one before it. */
export const routineHistoryLabel = (
  status: RoutineRunEventStatus,
  previousStatus: RoutineRunEventStatus | undefined,
  t: Translate,
): string => {
  // `running` after `needs-attention` means the same run goes on, so it reads "Continued". After
  // any other status, or none, it reads "Started".
  const isResumed = status === 'running' && previousStatus === 'needs-attention';
  return t(`chat.marker.history.${isResumed ? 'resumed' : HISTORY[status]}`);
};

/** The end of a stretch of time, with its day when that is not the day of the start. */
export const formatRangeEnd = (start: string, end: string, t: Translate, format: Format): string => {
  const [from, to] = [new Date(start), new Date(end)];
  // Only the end is checked here. If the start is unreadable, its day string equals no real day,
  // so the end is shown with its date.
  if (Number.isNaN(to.getTime())) return t('chat.marker.unknownTime');
  // Days are compared in local time. From 09:00 to 09:30 on 14 March gives just "9:30", while
  // 23:00 to 00:30 the next day also names 15 March.
  return from.toDateString() === to.toDateString() ? formatMessageTime(end, format) : formatChatTimestamp(to, format);
};
