import type { Component } from 'solid-js';
import { type Plug, plugsOf } from '../../../plugs.ts';
import type { ActionMarker } from '../model/action-marker.ts';
import type { AgentMessage } from '../model/agent-message.ts';
import type { AgentProfile } from '../model/agent-profile.ts';

/** What waits for the person's answer at the end of a chat, from the default export of a `*.waiting-card.ts`. */
export interface WaitingCard extends Plug {
  /**
   * Drawn once in each open chat. It draws each thing that waits as a `ChatCard`, says it to screen readers with `useNoticeLive`,
   * and draws nothing while nothing waits.
   */
  readonly content: Component<{ readonly agent: AgentProfile }>;
}

/** Drawn in place of the line that says what an agent did, from the default export of a `*.marker-card.ts`. */
export interface MarkerCard extends Plug {
  /** The kind of the marker whose line it replaces. */
  readonly id: ActionMarker['kind'];
  /** Draws a `ChatActionCard`. */
  readonly content: Component<{ readonly marker: ActionMarker; readonly row: AgentMessage }>;
}

export const waitingCards = plugsOf<WaitingCard>(
  import.meta.glob<WaitingCard>('../../**/*.waiting-card.ts', { eager: true, import: 'default' }),
);
export const markerCards = plugsOf<MarkerCard>(
  import.meta.glob<MarkerCard>('../../**/*.marker-card.ts', { eager: true, import: 'default' }),
);
