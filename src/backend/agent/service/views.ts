import type { AgentRuntimeSnapshot } from '@tevu/contracts/runtime-snapshot';
import type { DelegationBudgetRequest } from '../../mailbox/delegation/budget-requests.ts';
import type { StoredAgent } from '../roster/stored-agent.ts';
import { buildRuntimeSnapshot } from '../runtime-snapshot/runtime-snapshot.ts';
import type { AgentCollaborators } from './collaborators.ts';
import type { CurrentFailures } from './failed-turns.ts';

/** What is seen of all agents at once. */
export interface Views {
  listAgents(): readonly StoredAgent[];
  getRuntimeSnapshot(): AgentRuntimeSnapshot;
  publishRuntimeSnapshot(): void;
  /** A handoff waits for a person, or a person decided: its chat and the overview show it. */
  handoffChanged(request: Pick<DelegationBudgetRequest, 'agentId' | 'threadId'>): void;
}

export const views = (
  {
    agents: { store },
    attention,
    backgroundWork,
    contextStates,
    conversations,
    events,
    mailbox,
    usageLimits,
  }: AgentCollaborators,
  failedTurns: CurrentFailures,
): Views => {
  const getRuntimeSnapshot = (): AgentRuntimeSnapshot =>
    buildRuntimeSnapshot({
      agents: store.list(),
      conversations,
      mailbox,
      failedTurns,
      attention: attention.runtimeAttention(),
      backgroundWork: backgroundWork.snapshot(),
      contextStates: contextStates.of(store.list()),
      usageLimits: usageLimits.limitedAgents(),
      usageLimitedModels: usageLimits.limitedModels(),
    });
  const publishRuntimeSnapshot = (): void => events.emit({ type: 'runtime-snapshot', snapshot: getRuntimeSnapshot() });

  return {
    listAgents: () => store.list(),
    getRuntimeSnapshot,
    publishRuntimeSnapshot,

    handoffChanged: ({ agentId, threadId }) => {
      try {
        const { runtime } = conversations;
        if (threadId !== null) runtime.publishConversation(runtime.ensureSnapshot(agentId, threadId));
        publishRuntimeSnapshot();
      } catch (failure) {
        events.emitError('delegation_projection_failed', failure, agentId);
      }
    },
  };
};
