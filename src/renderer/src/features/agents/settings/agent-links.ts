import type { Component } from 'solid-js';
import { type Plug, plugsOf } from '../../../plugs.ts';

/**
 * A row in an agent's settings that leads to something of the agent's, such as its memories, from the default export of an
 * `*.agent-link.ts`.
 */
export interface AgentLink extends Plug {
  /** Under "Knows and uses", or under "Does". */
  readonly group: 'uses' | 'does';
  /** Draws a `SettingsLinkRow`, or nothing. `useAgentSettings` tells which agent it is. */
  readonly content: Component;
}

export const agentLinks = plugsOf<AgentLink>(
  import.meta.glob<AgentLink>('../../**/*.agent-link.ts', { eager: true, import: 'default' }),
);
