/*
 * Copies an agent while its queue is held, so that no new delivery starts on the source in the
 * meantime. Acquiring checks that the agent is idle and takes the hold, copying runs under it, and
 * the release gives it back on success, failure or interruption. The copy gets its approval mode
 * and the steps of other areas while it is still being prepared.
 */
import type { PlacedAgent } from '@tevu/contracts/agent-requests';
import { ownValue } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { translateFor } from '@tevu/i18n/translate-for';
import { Effect } from 'effect';
import type { ResourceScope } from '../../spaces/resource-scope.ts';
import type { CopyNaming } from '../roster/copy-names.ts';
import type { AgentCollaborators } from './collaborators.ts';
import { AgentBusyError, type AgentOperationFailed, rewrap, sync } from './failures.ts';

export interface AgentDuplication {
  /** A second agent with the same settings and files, and a chat of its own. Refused while the agent works. */
  duplicateAgent(agentId: string, scope: ResourceScope): Effect.Effect<PlacedAgent, AgentOperationFailed>;
}

/**
 * Number 1 has a wording of its own without a number; from 2 on the number is part of the name.
 */
const namingOf =
  (translate: AgentCollaborators['preferences']['language']['translate']): CopyNaming =>
  (name, number) =>
    number === 1 ? translate('agent.copy.first', { name }) : translate('agent.copy.further', { name, number });

export const agentDuplication = ({
  agents: { copies, store },
  attention,
  conversations,
  layouts,
  mailbox,
  preferences,
  steps,
  turns,
}: AgentCollaborators): AgentDuplication => {
  /** What waits in the queue has touched no file yet, and goes on waiting. */
  const begin = (agentId: string): (() => void) => {
    store.require(agentId);
    // Started mail, a working conversation or an open request to the person each count as work.
    // Mail that has not started does not, unlike in deletion.
    const isAtWork =
      mailbox.hasStartedDelivery(agentId) ||
      conversations.runtime.anyWorkingSnapshot(agentId) !== null ||
      attention.waitingFor(agentId) > 0;
    // Thrown before the hold is taken, so a refusal leaves nothing to release.
    if (isAtWork) throw new AgentBusyError(sourceText('error.agent.waitBeforeDuplicate'));
    return turns.drain.hold(agentId, 'duplication');
  };

  /** The copy asks for permission as its source does. */
  const copyApprovalMode = (agentId: string, copyId: string): Effect.Effect<unknown, { readonly cause?: unknown }> => {
    const { approvalAutomation } = preferences;
    const approvalMode = ownValue(approvalAutomation.current().approvalModeOverrides, agentId);
    // Only an override of the source's own is copied. Without one nothing is written for the copy.
    return approvalMode === undefined ? Effect.void : approvalAutomation.set({ agentId: copyId, approvalMode });
  };

  return {
    // The check and the hold sit in one synchronous step, so no other work of this process can
    // come between them.
    duplicateAgent: (agentId, scope) =>
      Effect.acquireUseRelease(
        sync(() => begin(agentId)),
        () =>
          rewrap(
            copies.make({
              sourceId: agentId,
              namings: [namingOf(preferences.language.translate), namingOf(translateFor('en'))],
              space: scope.writeScope,
              layouts: layouts.forScope(scope),
              chatIds: () => layouts.chatIdsOf(scope),
              // The approval mode comes first, then the steps one by one in the order they were
              // added. The first failure skips the rest and fails the preparation.
              prepare: (copyId) =>
                Effect.andThen(
                  copyApprovalMode(agentId, copyId),
                  Effect.forEach(steps.duplication, (step) => step(agentId, copyId), { discard: true }),
                ),
            }),
          ),
        (release) => Effect.sync(release),
      ).pipe(Effect.withSpan('AgentService.duplicateAgent')),
  };
};
