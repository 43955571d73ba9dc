/** The small lines that a chat shows for what an agent did beside talking. `timestamp` is an ISO time. */
import type {
  ChannelRoutingEventAction,
  HostedSiteConversationEventDetails,
  HostedSiteOperation,
  RoutineEventAction,
  RoutineRunEventStatus,
  SkillEventAction,
} from '@tevu/contracts/conversation-event-items';
import type { DeliveryStatus } from '@tevu/contracts/queue';

/** The deliveries of one message to several agents, seen as one. */
export type AggregateDeliveryStatus =
  'unavailable' | 'queued' | 'in-progress' | 'completed' | 'failed' | 'interrupted' | 'cancelled' | 'partial';

export const MODEL_SWITCH_REASONS = ['usage-limit', 'usage-limit-ended', 'provider-error', 'provider-error-ended'] as const;
export type ModelSwitchReason = (typeof MODEL_SWITCH_REASONS)[number];
export const CONNECTOR_SEND_DELIVERIES = ['waiting', 'sent', 'not_sent', 'unknown'] as const;

interface Marker<Kind extends string> {
  readonly kind: Kind;
  readonly timestamp: string;
}
interface Member<Of> {
  readonly id: string;
  readonly marker: Of;
}

/** A message that the agent sent to other agents, or got from one. */
export interface AgentMessageMarker extends Marker<'agent-message'> {
  readonly direction: 'incoming' | 'outgoing';
  /** Of the exchange, not of the row. */
  readonly messageId: string;
  readonly sourceAgentId: string;
  readonly targetDeliveries: readonly { readonly id: string; readonly agentId: string; readonly status: DeliveryStatus }[];
  readonly status: AggregateDeliveryStatus;
  /** Whether its text shows under it; absent when it has none. */
  readonly expanded?: boolean;
}
export interface AgentMessageGroupMarker extends Marker<'agent-message-group'> {
  readonly messages: readonly Member<AgentMessageMarker>[];
}

/** The agent made, changed or deleted a routine. */
export interface RoutineMarker extends Marker<'routine'> {
  readonly action: RoutineEventAction;
  readonly routineId: string;
  readonly routineName: string;
}
export interface RoutineRunMarker extends Marker<'routine-run'> {
  readonly routineId: string;
  readonly runId: string;
  readonly routineName: string;
  readonly status: RoutineRunEventStatus;
  /** Oldest first. */
  readonly previousTransitions?: readonly { readonly status: RoutineRunEventStatus; readonly timestamp: string }[];
  /** Whether the messages of its turn show under it; absent when it has none. */
  readonly expanded?: boolean;
}
export interface RoutineRunGroupMarker extends Marker<'routine-run-group'> {
  readonly routineId: string;
  readonly routineName: string;
  readonly runs: readonly Member<RoutineRunMarker>[];
  readonly expanded?: boolean;
}

export interface SkillMarker extends Marker<'skill-lifecycle'> {
  readonly action: SkillEventAction;
  readonly skillId: string;
  readonly revision: number;
  readonly skillName: string;
}
export interface SkillGroupMarker extends Marker<'skill-lifecycle-group'> {
  readonly action: SkillEventAction;
  readonly skillId: string;
  readonly skillName: string;
  readonly events: readonly Member<SkillMarker>[];
}

export interface HostedSiteMarker extends Marker<'hosted-site'>, HostedSiteOperation, HostedSiteConversationEventDetails {}
export interface ChannelRoutingMarker extends Marker<'channel-routing'> {
  readonly action: ChannelRoutingEventAction;
  readonly agentId: string;
}
export interface ConnectorSendMarker extends Marker<'connector-send'> {
  readonly platform: string;
  readonly destinationId: string;
  readonly delivery: (typeof CONNECTOR_SEND_DELIVERIES)[number];
  readonly code?: string;
  readonly retryAfterSeconds?: number;
}
export interface McpSignInMarker extends Marker<'mcp-sign-in'> {
  readonly mcpServerId: string;
}
export interface ModelSwitchMarker extends Marker<'model-switch'> {
  readonly reason: ModelSwitchReason;
}
export interface MarketplaceSuggestionMarker extends Marker<'marketplace-suggestion'> {
  readonly listingId: string;
  readonly name: string;
}
/** Only a line of text, which is the row's body. "unavailable": a system message that this build cannot read. */
export interface PlainMarker
  extends Marker<'context-reset' | 'channel-change' | 'vault-change' | 'request-refused' | 'unavailable'> {}

export type ActionMarker =
  | AgentMessageMarker
  | AgentMessageGroupMarker
  | RoutineMarker
  | RoutineRunMarker
  | RoutineRunGroupMarker
  | SkillMarker
  | SkillGroupMarker
  | HostedSiteMarker
  | ChannelRoutingMarker
  | ConnectorSendMarker
  | McpSignInMarker
  | ModelSwitchMarker
  | MarketplaceSuggestionMarker
  | PlainMarker;
