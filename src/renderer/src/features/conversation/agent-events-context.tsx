import type { AgentEvent, AgentEventOf } from '@tevu/contracts/agent-events';
import { batch, onCleanup } from 'solid-js';
import { conversationPort } from '../../ports.ts';
import { createSimpleContext } from '../../simple-context.tsx';
import { useServers } from '../servers/servers-context.tsx';

type Listener = (event: AgentEvent) => void;

/**
 * The agent events of the server that the window shows: each is told once, in order, to every context that follows its type.
 * A context subscribes while it is made, so nothing that happens during its first load is lost.
 */
const agentEvents = createSimpleContext({
  name: 'AgentEvents',
  init: () => {
    const serverId = useServers().activeServerId();
    const listeners = new Map<AgentEvent['type'] | 'any', Set<Listener>>();
    const follow = (type: AgentEvent['type'] | 'any', listener: Listener): void => {
      const others = listeners.get(type) ?? new Set();
      listeners.set(type, others.add(listener));
      onCleanup(() => others.delete(listener));
    };
    onCleanup(
      conversationPort().agent.onScopedEvent(({ serverId: from, event }) => {
        if (from !== serverId) return;
        batch(() => {
          for (const listener of listeners.get(event.type) ?? []) listener(event);
          for (const listener of listeners.get('any') ?? []) listener(event);
        });
      }),
    );
    return {
      /** Ends with the scope that calls it. */
      onAgentEvent: <Type extends AgentEvent['type']>(type: Type, listener: (event: AgentEventOf<Type>) => void): void =>
        follow(type, (event) => listener(event as AgentEventOf<Type>)),
      onAnyAgentEvent: (listener: Listener): void => follow('any', listener),
    };
  },
});
export const AgentEventsProvider = agentEvents.provider;
export const useAgentEvents = agentEvents.use;
