import type { AgentEvent, AgentEventOf } from '@tevu/contracts/agent-events';
import { batch, createEffect, on, onCleanup } from 'solid-js';
import { conversationPort } from '../../ports.ts';
import { createSimpleContext } from '../../simple-context.tsx';
import { useServers } from '../servers/servers-context.tsx';

type Type = AgentEvent['type'];
type Listener = (event: AgentEvent) => void;

/**
 * The agent events of the server that the window shows: each is told once, in order, to every context that follows its type.
 * A context subscribes while it is made, so nothing that happens during its first load is lost.
 */
const agentEvents = createSimpleContext({
  name: 'AgentEvents',
  init: () => {
    const { activeServer, activeServerId } = useServers();
    const serverId = activeServerId();
    const listeners = new Map<Type | 'any', Set<Listener>>();
    const follow = (type: Type | 'any', listener: Listener): void => {
      const others = listeners.get(type) ?? new Set();
      listeners.set(type, others.add(listener));
      onCleanup(() => others.delete(listener));
    };
    const tell = (event: AgentEvent): void => {
      for (const listener of [...(listeners.get(event.type) ?? []), ...(listeners.get('any') ?? [])]) {
        try {
          listener(event);
        } catch (failure) {
          // The others must hear of it all the same.
          reportError(failure);
        }
      }
    };
    onCleanup(
      conversationPort().agent.onScopedEvent(({ serverId: from, event }) => {
        if (from === serverId) batch(() => tell(event));
      }),
    );

    const reconnectListeners = new Set<() => void>();
    createEffect(
      on(
        () => activeServer()?.state === 'online',
        (isOnline, wasOnline) => {
          if (isOnline && wasOnline === false) for (const listener of reconnectListeners) listener();
        },
      ),
    );
    return {
      /** Ends with the scope that calls it. */
      onAgentEvent: <T extends Type>(type: T, listener: (event: AgentEventOf<T>) => void): void =>
        follow(type, (event) => listener(event as AgentEventOf<T>)),
      onAnyAgentEvent: (listener: Listener): void => follow('any', listener),
      /** The server is back, and events were missed: read anew what they keep up to date. Never happens with this computer. */
      onReconnected: (listener: () => void): void => {
        reconnectListeners.add(listener);
        onCleanup(() => reconnectListeners.delete(listener));
      },
    };
  },
});
export const AgentEventsProvider = agentEvents.provider;
export const useAgentEvents = agentEvents.use;
