import type { JSX } from 'solid-js';

export interface QueuePanelProps {
  readonly agentId: string;
  readonly serverId: string;
}

/** The messages that wait for the agent, in the order in which they will start. Stands right above the composer's dock. */
export const QueuePanel = (_props: QueuePanelProps): JSX.Element => null;
