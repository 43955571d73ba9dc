import type { TurnReference } from '@tevu/contracts/message-requests';
import type { AgentCollaborators } from './collaborators.ts';

export interface FailedTurns {
  /** A message came to no turn; the try has an id of its own. */
  noteFailedStart(attempt: TurnReference): void;
  /** The person has seen to the failure. */
  acknowledgeFailedTurn(turn: TurnReference): void;
}

/** By agent, what last went wrong in its own chat, until somebody sees to it or the agent works again. */
export type CurrentFailures = ReadonlyMap<string, string>;

export const failedTurns = (
  { agents: { store }, events }: Pick<AgentCollaborators, 'agents' | 'events'>,
  acknowledged: () => void,
): FailedTurns & { readonly currentFailures: CurrentFailures } => {
  const currentFailures = new Map<string, string>();
  events.subscribe((event) => {
    if (event.type !== 'turn-started' && event.type !== 'turn-completed') return;
    const { agentId, threadId, turnId } = event;
    if (store.get(agentId)?.threadId !== threadId) return;
    if (event.type === 'turn-started') currentFailures.delete(agentId);
    else if (event.status === 'failed') currentFailures.set(agentId, turnId);
  });
  return {
    currentFailures,
    noteFailedStart: ({ agentId, turnId }) => void currentFailures.set(agentId, turnId),
    acknowledgeFailedTurn: ({ agentId, turnId }) => {
      if (currentFailures.get(agentId) !== turnId) return;
      currentFailures.delete(agentId);
      acknowledged();
    },
  };
};
