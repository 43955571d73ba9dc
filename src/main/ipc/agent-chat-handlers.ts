import type { IpcEndpoints } from '@tevu/contracts/ipc-endpoints';
import { LOCAL_SERVER_ID } from '@tevu/contracts/servers';
import type { Page } from '@tevu/shell/page';
import { localCaller } from '../../backend/core/caller.ts';
import type { ResourceScope } from '../../backend/spaces/resource-scope.ts';
import { visibleProjectEvent } from '../../backend/spaces/sidebar-layouts/space-view.ts';
import type { Application } from '../application.ts';
import type { GroupHandlers } from './requests.ts';
import { spaceBranches } from './space-branches.ts';

/** Between the id of an agent and that of its side task. */
const TASK_MARK = ':thread:';

/** The chats of agents: what was said, how far it was read, and what people mark in it. */
export const agentChatHandlers = ({ events, services }: Application) => {
  const { agentService, shownSpaces, stepDetails } = services;
  const { inSpace, ofAgent, ofSpace } = spaceBranches(shownSpaces);
  const agentIdsOf = (scope: ResourceScope): string[] => [...scope.resourceIds('agent')];

  const assertPinOwner = (scope: ResourceScope, ownerId: string): void => {
    const mark = ownerId.indexOf(TASK_MARK);
    if (mark >= 0) scope.assertAgentThread(ownerId.slice(0, mark), ownerId.slice(mark + TASK_MARK.length));
    else scope.assertResource(scope.owns('channel', ownerId) ? 'channel' : 'agent', ownerId);
  };

  return {
    /** A page that has just loaded knows of no turn and no question. The answer comes as an event, in order with the others. */
    requestRuntimeSnapshot: ofSpace((scope, { window }) => {
      const snapshot = { type: 'runtime-snapshot', snapshot: agentService.getRuntimeSnapshot() } as const;
      const event = visibleProjectEvent(snapshot, scope);
      if (event) events.sendTo(window, 'agent', 'scopedEvent', { serverId: LOCAL_SERVER_ID, event });
    }),

    readConversationPage: ofAgent((request) => agentService.readConversationPage(request, localCaller)),
    searchConversationMessages: inSpace((request, scope) => agentService.searchConversationMessages(request, agentIdsOf(scope))),
    searchConversationFiles: inSpace((request, scope) => agentService.searchConversationFiles(request, agentIdsOf(scope))),
    readTurnStepDetail: {
      ...ofAgent(({ agentId, threadId, turnId, itemId }) => stepDetails.read(agentId, threadId, turnId, itemId)),
      remote: () => ({ state: 'remote' as const }),
    },

    listConversationReads: ofSpace((scope) => agentService.listConversationReads(scope.resourceIds('agent'), localCaller)),
    markConversationRead: ofAgent((mark) => agentService.markConversationRead(mark, localCaller)),
    markConversationUnread: ofAgent((agentId) => agentService.markConversationUnread(agentId, localCaller)),

    listMessagePins: inSpace((ownerId, scope) => {
      assertPinOwner(scope, ownerId);
      return agentService.listMessagePins(ownerId);
    }),
    setMessagePin: inSpace((change, scope) => {
      assertPinOwner(scope, change.ownerId);
      agentService.setMessagePin(change);
    }),
    setMessageReaction: ofAgent((change) => agentService.setMessageReaction(change)),
    askSideQuestion: ofAgent((asked) => agentService.askSideQuestion(asked)),
    clearAgentContext: ofAgent((agentId) => agentService.clearAgentContext(agentId)),
  } satisfies Partial<GroupHandlers<IpcEndpoints['agent'], Page>>;
};
