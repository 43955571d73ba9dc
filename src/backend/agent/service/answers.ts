import type { ApprovalResponse, PromptResponse } from '@tevu/contracts/attention-requests';
import type { AgentApproval } from '@tevu/contracts/ipc-approvals';
import type { RequestId } from '@tevu/contracts/ipc-bounded-values';
import { arePromptAnswersTooLong } from '@tevu/contracts/prompts';
import { isString } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { type Caller, mayAdminister } from '../../core/caller.ts';
import type { Responder } from '../attention/responder.ts';
import type { AgentCollaborators } from './collaborators.ts';
import { type AgentOperationFailed, rewrap, sync } from './failures.ts';

/** What people answer to agents that wait for them. */
export interface Answers {
  respondToApproval(response: ApprovalResponse, caller: Caller): Effect.Effect<void, AgentOperationFailed>;
  respondToPrompt(response: PromptResponse, caller: Caller): Effect.Effect<void, AgentOperationFailed>;
  /** The whole approval, of which other places show a part; null when nobody waits for it any more. */
  readApproval(requestId: RequestId): AgentApproval | null;
  /** The person wants more time before the application picks an answer. */
  snoozeQuestionAutoPick(requestId: RequestId): void;
  /** Null once nobody waits for an answer. */
  agentIdForRequest(requestId: RequestId): string | null;
}

const responderOf = (caller: Caller): Responder => ({
  privileged: mayAdminister(caller),
  ...(caller.member !== null && { sender: caller.member }),
});

export const answers = ({ attention, delegations, mailbox }: AgentCollaborators): Answers => {
  const handoffOf = (requestId: RequestId) => (isString(requestId) ? mailbox.delegationBudgetRequest(requestId) : null);

  return {
    respondToApproval: ({ requestId, decision }, caller) =>
      Effect.flatMap(
        sync(() => handoffOf(requestId)),
        (handoff) =>
          handoff === null
            ? rewrap(attention.respondToApproval({ requestId, decision }, responderOf(caller)))
            : rewrap(delegations.respond({ requestId: handoff.requestId, decision })),
      ),

    respondToPrompt: ({ requestId, answers: given }, caller) =>
      arePromptAnswersTooLong(given)
        ? sync(() => {
            throw new Error(sourceText('error.agent.promptAnswersTooLong'));
          })
        : rewrap(attention.respondToPrompt({ requestId, answers: given }, responderOf(caller))),

    readApproval: (requestId) => {
      const handoff = handoffOf(requestId);
      if (handoff === null) return attention.readApproval(requestId);
      const { agentId, threadId } = handoff;
      const shown = threadId === null ? [] : mailbox.durableApprovals(agentId, threadId);
      return shown.find((approval) => approval.requestId === requestId) ?? null;
    },

    snoozeQuestionAutoPick: (requestId) => attention.deferQuestionAutoPick(requestId),
    agentIdForRequest: (requestId) => attention.agentOf(requestId) ?? handoffOf(requestId)?.agentId ?? null,
  };
};
