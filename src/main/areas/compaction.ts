import { Compaction } from '../../backend/agent/compaction/context-compaction.ts';
import type { Application, Builders } from '../application.ts';

declare module '../application.ts' {
  interface Services {
    readonly compaction: Compaction;
  }
}

const create = ({ services, teardown }: Application): Compaction => {
  const { agentEvents, agents, contextStates, conversations, providers } = services;
  const { runtime } = providers;
  const compaction = new Compaction({
    agent: (agentId) => agents.store.get(agentId),
    clientForAgent: (agent) => runtime.clientForAgent(agent),
    isReady: () => runtime.isReady(),
    isLoaded: (session, client) => conversations.runtime.threads.loadedClientFor(session) === client,
    states: contextStates,
    rotatesSession: (agentId, session) => services.turns.threads.rotatesSession(agentId, session),
    rotateSession: (agentId, client, session) => services.turns.threads.rotateSession(agentId, client, session),
    emitError: agentEvents.emitError,
    scheduleDrain: (agentId) => services.turns.drain.scheduleDrain(agentId),
  });
  teardown.push('agents', 'the compaction of full chats', () => compaction.dispose());
  return compaction;
};

export const builders = { compaction: create } satisfies Builders;
