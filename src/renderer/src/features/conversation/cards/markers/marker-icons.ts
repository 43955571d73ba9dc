/*
 * Chooses the icons for marker lines and for the earlier states of a run. markerIcon goes by kind
 * first: messages and runs lead to a status icon, connector sends to one for their delivery, and
 * the rest to the icon of their kind.
 */
import type { RoutineRunEventStatus } from '@tevu/contracts/conversation-event-items';
import type { Icon } from '@tevu/ui/glyph.tsx';
import {
  CalendarClockIcon,
  CircleCheckIcon,
  CirclePauseIcon,
  CircleXIcon,
  ClockIcon,
  CpuIcon,
  GlobeIcon,
  InfoIcon,
  KeyRoundIcon,
  LoaderCircleIcon,
  MessageCircleIcon,
  PlayIcon,
  RouteIcon,
  SparklesIcon,
  StoreIcon,
  TriangleExclamationPointIcon,
  XIcon,
} from '@tevu/ui/icon.tsx';
import type { ActionMarker, AggregateDeliveryStatus, ConnectorSendMarker } from '../../model/action-marker.ts';

/**
 * Partial, so a status without an entry still compiles and gets the fallback of statusIcon.
 */
const STATUS_ICONS: Readonly<Partial<Record<AggregateDeliveryStatus | RoutineRunEventStatus, Icon>>> = {
  completed: CircleCheckIcon,
  succeeded: CircleCheckIcon,
  failed: XIcon,
  cancelled: CirclePauseIcon,
  interrupted: CirclePauseIcon,
  partial: TriangleExclamationPointIcon,
  'needs-attention': TriangleExclamationPointIcon,
  unavailable: TriangleExclamationPointIcon,
  'in-progress': LoaderCircleIcon,
  running: LoaderCircleIcon,
  queued: ClockIcon,
};
export const statusIcon = (status: AggregateDeliveryStatus | RoutineRunEventStatus): Icon =>
  STATUS_ICONS[status] ?? MessageCircleIcon;
/**
 * In the history 'running' is a state already passed, so it gets the play icon instead of the
 * loader.
 */
export const routineHistoryIcon = (status: RoutineRunEventStatus): Icon => (status === 'running' ? PlayIcon : statusIcon(status));

/**
 * A full Record, unlike the other two tables: a new delivery state does not compile until it has
 * an icon.
 */
const SEND_ICONS: Readonly<Record<ConnectorSendMarker['delivery'], Icon>> = {
  waiting: LoaderCircleIcon,
  sent: CircleCheckIcon,
  not_sent: CircleXIcon,
  unknown: TriangleExclamationPointIcon,
};
const KIND_ICONS: Readonly<Partial<Record<ActionMarker['kind'], Icon>>> = {
  'agent-message-group': MessageCircleIcon,
  routine: CalendarClockIcon,
  'routine-run-group': CalendarClockIcon,
  'skill-lifecycle': SparklesIcon,
  'skill-lifecycle-group': SparklesIcon,
  'hosted-site': GlobeIcon,
  'channel-routing': RouteIcon,
  'model-switch': CpuIcon,
  'mcp-sign-in': KeyRoundIcon,
  'marketplace-suggestion': StoreIcon,
  'request-refused': TriangleExclamationPointIcon,
};
export const markerIcon = (marker: ActionMarker): Icon => {
  // An incoming message keeps the same icon whatever its status; only an outgoing one shows how
  // the delivery stands.
  if (marker.kind === 'agent-message') return marker.direction === 'incoming' ? MessageCircleIcon : statusIcon(marker.status);
  if (marker.kind === 'routine-run') return statusIcon(marker.status);
  if (marker.kind === 'connector-send') return SEND_ICONS[marker.delivery];
  // A kind that is neither handled above nor listed in KIND_ICONS gets the info icon.
  return KIND_ICONS[marker.kind] ?? InfoIcon;
};
