import type { IpcEndpoints } from '@tevu/contracts/ipc-endpoints';
import type { Page } from '@tevu/shell/page';
import { localCaller } from '../../backend/core/caller.ts';
import type { ResourceScope } from '../../backend/spaces/resource-scope.ts';
import type { Application } from '../application.ts';
import type { GroupHandlers } from './requests.ts';
import { spaceBranches } from './space-branches.ts';

/** The threads in which agents work beside their chats. */
export const agentTaskHandlers = ({ services }: Application) => {
  const { agentService, shownSpaces } = services;
  const { inSpace, ofAgent } = spaceBranches(shownSpaces);

  /** Refused for a thread of another agent or another space. */
  const ofTask = <Payload extends { readonly agentId: string; readonly taskId: string }, Answer>(
    local: (payload: Payload) => Answer,
  ) =>
    inSpace((payload: Payload, scope) => {
      scope.assertAgentThread(payload.agentId, payload.taskId);
      return local(payload);
    });

  const origin = (scope: ResourceScope, agentId: string) => ({
    caller: localCaller,
    assertWritable: () => scope.assertResource('agent', agentId),
  });

  return {
    listTasks: inSpace((agentId, scope) => {
      if (!scope.owns('agent', agentId)) return { agentId, tasks: [], limit: 0 };
      const snapshot = agentService.listTasks(agentId);
      return { ...snapshot, tasks: snapshot.tasks.filter(({ threadId }) => scope.owns('thread', threadId)) };
    }),
    readTask: ofTask((task) => agentService.readTask(task)),
    startTask: ofAgent((start, scope) => agentService.startTask(start, origin(scope, start.agentId))),
    runQueuedMessageAsTask: ofAgent((message) => agentService.runQueuedMessageAsTask(message)),
    stopTask: ofTask((task) => agentService.stopTask(task)),
    closeTask: ofTask((task) => agentService.closeTask(task)),
    reopenTask: ofTask((task) => agentService.reopenTask(task)),
    renameTask: ofTask((change) => agentService.renameTask(change)),
    deleteTask: ofTask((task) => agentService.deleteTask(task)),
    markTaskRead: ofTask((mark) => agentService.markTaskRead(mark, localCaller)),
    listTaskReads: ofAgent((agentId) => agentService.listTaskReads(agentId, localCaller)),
  } satisfies Partial<GroupHandlers<IpcEndpoints['agent'], Page>>;
};
