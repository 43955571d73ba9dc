import type { RequestId } from '@tevu/contracts/ipc-bounded-values';
import type { IpcEndpoints } from '@tevu/contracts/ipc-endpoints';
import { sourceText } from '@tevu/i18n/source-text';
import type { Page } from '@tevu/shell/page';
import { localCaller } from '../../backend/core/caller.ts';
import type { ResourceScope } from '../../backend/spaces/resource-scope.ts';
import type { Application } from '../application.ts';
import type { GroupHandlers } from './requests.ts';
import { spaceBranches } from './space-branches.ts';

type AgentRequests = GroupHandlers<IpcEndpoints['agent'], Page>;

/** Messages to agents on their way, the work that they start, and the answers that agents wait for. */
export const agentMessageHandlers = ({ services }: Application) => {
  const { agentService, shownSpaces } = services;
  const { inSpace, ofAgent } = spaceBranches(shownSpaces);

  /** Runs again at the write: the agent may have moved, or its space been archived, since the request came. */
  const guard =
    (scope: ResourceScope, agentId: string) =>
    (threadId?: string): void =>
      threadId === undefined ? scope.assertResource('agent', agentId) : scope.assertExecutionThread(agentId, threadId);

  /** One that nobody waits for any more is refused by the service, with words for the person. */
  const ofRequest = <Payload extends { readonly requestId: RequestId }, Answer>(answer: (payload: Payload) => Answer) =>
    inSpace((payload: Payload, scope) => {
      const agentId = agentService.agentIdForRequest(payload.requestId);
      if (agentId !== null) scope.assertResource('agent', agentId);
      return answer(payload);
    });

  return {
    sendMessage: ofAgent((message, scope) => {
      const { agentId, taskId } = message;
      const assertWritable = () => {
        scope.assertResource('agent', agentId);
        if (taskId !== undefined) scope.assertAgentThread(agentId, taskId);
      };
      return agentService.sendMessage(message, { caller: localCaller, typedInWindow: true, assertWritable });
    }),
    checkMessageReceipt: {
      ...ofAgent((request) => agentService.checkMessageReceipt(request, localCaller)),
      remote: ({ agentId, clientMessageId }) => ({ agentId, clientMessageId, outcome: 'unsupported' as const }),
    },
    retryFailedMessage: ofAgent((request, scope) =>
      agentService.retryFailedMessage(request, { caller: localCaller, assertWritable: guard(scope, request.agentId) }),
    ),

    interrupt: ofAgent((turn) => agentService.interrupt(turn)),
    acknowledgeFailedTurn: ofAgent((turn) => agentService.acknowledgeFailedTurn(turn)),
    listQueue: ofAgent((agentId) => agentService.listQueue(agentId)),
    cancelQueuedMessage: ofAgent((message) => agentService.cancelQueuedMessage(message)),
    steerQueuedMessage: ofAgent((message, scope) => agentService.steerQueuedMessage(message, guard(scope, message.agentId))),
    updateQueuedMessage: ofAgent((message, scope) => agentService.updateQueuedMessage(message, guard(scope, message.agentId))),
    editQueuedMessage: ofAgent((edit, scope) => agentService.editQueuedMessage(edit, guard(scope, edit.agentId))),
    reorderQueue: ofAgent((order, scope) => agentService.reorderQueue(order, guard(scope, order.agentId))),

    respondToApproval: ofRequest((response) => agentService.respondToApproval(response, localCaller)),
    respondToPrompt: ofRequest((response) => agentService.respondToPrompt(response, localCaller)),
    snoozeQuestionAutoPick: ofRequest(({ requestId }) => agentService.snoozeQuestionAutoPick(requestId)),
    readApproval: ofRequest(({ requestId }) => agentService.readApproval(requestId)),
  } satisfies Partial<AgentRequests>;
};

/** Work that agents hand on to each other. */
export const delegationHandlers = ({ services }: Application): GroupHandlers<IpcEndpoints['delegation'], Page> => {
  const { agentService, shownSpaces } = services;
  const { inSpace } = spaceBranches(shownSpaces);
  return {
    getDelegationTree: {
      ...inSpace((of, scope) => {
        const tree = agentService.getDelegationTree(of);
        for (const { agentId } of tree?.nodes ?? []) scope.assertResource('agent', agentId);
        return tree;
      }),
      remote: () => null,
    },
    stopDelegation: {
      ...inSpace((stopped, scope) => agentService.stopDelegation(stopped, (agentId) => scope.assertResource('agent', agentId))),
      remote: () => {
        throw new Error(sourceText('error.backend.delegationRemoteUnsupported'));
      },
    },
  };
};
