import type { AgentSummary, ProviderId } from '@tevu/contracts/agents';
import { Effect } from 'effect';
import type { Conversations } from '../../conversations/conversations.ts';
import { createTevuLogger } from '../../core/logger.ts';
import type { TurnAgents, TurnProviders } from './collaborators.ts';
import type { HistoryImport } from './provider-history/history-import.ts';

const logger = createTevuLogger('recovery');

interface Ports {
  readonly agents: Pick<TurnAgents, 'list'>;
  readonly conversations: Conversations;
  readonly providers: TurnProviders;
  readonly history: HistoryImport;
}

/** Adds to the chats what their programs did without the application. */
export class HistoryBackfill {
  readonly #ports: Ports;
  /** Sessions that their program cannot read. */
  readonly #unreadable = new Set<string>();

  constructor(ports: Ports) {
    this.#ports = ports;
  }

  /** One session after the other: nobody waits for it. */
  readonly run = Effect.fn('HistoryBackfill.run')({ self: this }, function* (provider: ProviderId) {
    for (const agent of this.#ports.agents.list()) if (agent.provider === provider) yield* this.#runOf(agent, provider);
  });

  readonly #runOf = Effect.fnUntraced({ self: this }, function* (agent: AgentSummary, provider: ProviderId) {
    const { conversations, history, providers } = this.#ports;
    const { sessions } = conversations;
    for (const threadId of sessions.activeProviderSessionThreads(agent.id)) {
      const session = sessions.activeProviderSession(threadId, provider);
      const client = providers.historyClientForAgent(agent);
      if (session === null || !client?.running || this.#unreadable.has(session.id)) continue;
      const source = { client, session, agentId: agent.id, cwd: agent.workspacePath };
      yield* Effect.catch(history.run(source), (failure) =>
        Effect.sync(() => {
          if (!client.running) return;
          this.#unreadable.add(session.id);
          logger.warn('The history of a session could not be read.', { agentId: agent.id, provider }, failure);
        }),
      );
    }
  });
}
