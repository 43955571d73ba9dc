import {
  type AgentTask,
  type AgentTasksSnapshot,
  agentThreadTitle,
  type ConversationReadState,
  type ConversationSnapshot,
} from '@tevu/contracts/conversation-snapshot';
import type { QueuedMessageReference } from '@tevu/contracts/message-requests';
import type { AgentTaskReference, RenameAgentTask, StartAgentTask, TaskReadMark, TaskReads } from '@tevu/contracts/task-requests';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect, Exit } from 'effect';
import type { Caller } from '../../core/caller.ts';
import { createTevuLogger } from '../../core/logger.ts';
import type { SideThreadRecord } from '../tasks/agent-thread-store.ts';
import type { AgentCollaborators } from './collaborators.ts';
import { AgentBusyError, type AgentOperationFailed, rewrap, sync } from './failures.ts';
import type { Interruption } from './interruption.ts';
import type { MessageSending, SendOrigin } from './message-sending.ts';

const logger = createTevuLogger('tasks');

type Operation<Value = void> = Effect.Effect<Value, AgentOperationFailed>;

/** What people do with the threads in which an agent works beside its chat. */
export interface TaskCommands {
  listTasks(agentId: string): AgentTasksSnapshot;
  readTask(task: AgentTaskReference): ConversationSnapshot;
  /** Its first message opens it. */
  startTask(input: StartAgentTask, origin: SendOrigin): Operation<AgentTask>;
  /** A message that waits for the agent's chat gets a thread of its own. */
  runQueuedMessageAsTask(message: QueuedMessageReference): Operation<AgentTask>;
  /** Ends what runs in it and what waits for it. The thread stays open. */
  stopTask(task: AgentTaskReference, by?: 'person' | 'agent'): Operation;
  /** The same, and it takes no more work until a person opens it again. */
  closeTask(task: AgentTaskReference, by?: 'person' | 'agent'): Operation;
  reopenTask(task: AgentTaskReference): Operation;
  renameTask(change: RenameAgentTask): Operation;
  /** With everything that was said in it. Refused while it runs. */
  deleteTask(task: AgentTaskReference): Operation;
  markTaskRead(mark: TaskReadMark, caller: Caller): ConversationReadState;
  /** Of the open threads. */
  listTaskReads(agentId: string, caller: Caller): TaskReads;
}

export const taskCommands = (
  { agents: { store }, conversations, mailbox, providers, tasks, threads, turns }: AgentCollaborators,
  { interrupt }: Interruption,
  { sendMessage }: MessageSending,
): TaskCommands => {
  const { reads, runtime, sessions } = conversations;

  const follow = (agentId: string): void => {
    conversations.sync.emitQueue(agentId);
    tasks.changed(agentId);
    turns.drain.scheduleDrain(agentId);
  };

  const discard = (task: SideThreadRecord): void => {
    threads.delete(task);
    runtime.forgetExecutionThread(task.threadId);
    tasks.changed(task.agentId);
  };

  const stop = Effect.fnUntraced(function* (task: SideThreadRecord, by: 'person' | 'agent') {
    const { agentId, taskId, threadId } = task;
    const turnId = runtime.loadedExecutionSnapshot(threadId)?.activeTurnId ?? null;
    const waiting = mailbox.queuedTaskMessages(agentId, taskId, { teammateAnswers: false });
    const isAtWork = turnId !== null || mailbox.laneActive(agentId, taskId);
    if (by === 'person' && (isAtWork || waiting.length > 0)) tasks.notePersonStop(task, turnId);
    for (const { deliveryId } of waiting) yield* rewrap(mailbox.cancel(agentId, deliveryId));
    if (turnId !== null) yield* interrupt({ agentId, turnId });
    else if (isAtWork) {
      const starting = mailbox.unfinishedTaskDeliveries().filter((one) => one.taskId === taskId && !one.queued);
      for (const { deliveryId } of starting) yield* rewrap(turns.controls.stopDelivery(deliveryId));
    } else {
      // No turn will end and report.
      const [first] = waiting;
      if (by === 'person' && first) tasks.reportTo(task, { turnId: first.deliveryId, status: 'interrupted', answer: '' });
    }
    yield* sync(() => follow(agentId));
  });

  /** Whatever the programs keep of the thread goes too. The thread is gone already, so a step that fails is only noted. */
  const forgetThread = Effect.fnUntraced(function* (threadId: string, deleted: ReturnType<typeof sessions.listProviderSessions>) {
    const step = <Failure>(name: string, work: Effect.Effect<unknown, Failure>) =>
      Effect.catchCause(work, (cause) =>
        Effect.sync(() => logger.warn('Something of a deleted thread is left.', { step: name }, cause)),
      );
    yield* step('handoffs', mailbox.cancelDelegationBudget({ threadId }));
    for (const { provider, externalSessionId } of deleted) {
      const client = providers.clientFor(provider);
      if (client?.running) yield* step('program', client.endThreads([externalSessionId]));
      runtime.threads.unloadThread(externalSessionId);
      yield* step('files', turns.threads.deleteProviderSessionFiles(externalSessionId));
    }
    runtime.forgetExecutionThread(threadId);
  });

  return {
    listTasks: (agentId) => tasks.snapshot(store.require(agentId).id),
    readTask: ({ agentId, taskId }) => {
      const { threadId } = tasks.require(agentId, taskId);
      return conversations.sync.readConversationPage(agentId, threadId);
    },

    startTask: Effect.fn('AgentService.startTask')(function* (input, origin) {
      const { agentId, text, attachmentDraftIds = [] } = input;
      const task = yield* sync(() => {
        origin.assertWritable?.();
        if (store.require(agentId).hiddenAt !== undefined) throw new Error(sourceText('error.backend.recipientHidden'));
        const [firstFile] = attachmentDraftIds;
        return tasks.create(agentId, text.trim() || (firstFile && mailbox.draftName(firstFile)) || '', 'user');
      });
      const sent = yield* Effect.exit(sendMessage({ ...input, taskId: task.taskId }, origin));
      // A repeated start: its message is in the thread that the first one made.
      const isUsed = mailbox.hasTaskMessages(agentId, task.taskId);
      if (!isUsed) yield* sync(() => discard(task));
      if (Exit.isFailure(sent)) return yield* Effect.failCause(sent.cause);
      const [delivery] = sent.value.deliveries;
      const used = isUsed ? task.taskId : (mailbox.taskIdForDelivery(delivery?.id ?? '') ?? task.taskId);
      return yield* sync(() => tasks.publicTask(tasks.require(agentId, used)));
    }),

    runQueuedMessageAsTask: Effect.fn('AgentService.runQueuedMessageAsTask')(function* ({ agentId, deliveryId }) {
      const task = yield* sync(() => {
        const waiting = mailbox.getDelivery(deliveryId)?.delivery;
        if (waiting?.recipientAgentId !== agentId || waiting.status !== 'queued') {
          throw new Error(sourceText('error.backend.queuedMessageUnavailable'));
        }
        return tasks.create(agentId, waiting.text, 'user');
      });
      const moved = yield* Effect.exit(rewrap(mailbox.moveToTask(agentId, deliveryId, task.taskId)));
      if (Exit.isFailure(moved)) {
        yield* sync(() => discard(task));
        return yield* Effect.failCause(moved.cause);
      }
      return yield* sync(() => {
        runtime.change({ agentId }, { type: 'queue.message-moved-to-task', detail: { deliveryId } }, ({ messages }) => {
          const place = messages.findIndex(({ id }) => id === deliveryId);
          if (place >= 0) messages.splice(place, 1);
        });
        follow(agentId);
        return tasks.publicTask(task);
      });
    }),

    stopTask: ({ agentId, taskId }, by = 'person') =>
      Effect.flatMap(
        sync(() => tasks.requireOpen(agentId, taskId)),
        (task) => stop(task, by),
      ),

    closeTask: Effect.fn('AgentService.closeTask')(function* ({ agentId, taskId }, by = 'person') {
      const task = yield* sync(() => tasks.require(agentId, taskId));
      if (task.closedAt !== null) return;
      // Teammates answered the agent: it reads them in its chat.
      yield* rewrap(mailbox.returnTaskAnswers(agentId, task.taskId));
      yield* stop(task, by);
      yield* sync(() => {
        threads.close(task);
        follow(agentId);
      });
    }),

    reopenTask: ({ agentId, taskId }) =>
      sync(() => {
        const task = tasks.require(agentId, taskId);
        if (task.closedAt === null) return;
        threads.reopen(task);
        runtime.registerTaskThread(task.threadId);
        follow(agentId);
      }),

    renameTask: ({ agentId, taskId, title }) =>
      sync(() => {
        const name = agentThreadTitle(title);
        if (name === null) throw new Error(sourceText('error.backend.threadTitleRequired'));
        threads.rename(tasks.require(agentId, taskId), name);
        tasks.changed(agentId);
      }),

    deleteTask: Effect.fn('AgentService.deleteTask')(function* ({ agentId, taskId }) {
      const read = (): SideThreadRecord => {
        const task = tasks.require(agentId, taskId);
        const isAtWork = runtime.loadedExecutionSnapshot(task.threadId)?.activeTurnId != null;
        if (isAtWork || mailbox.laneActive(agentId, task.taskId)) {
          throw new AgentBusyError(sourceText('error.backend.threadStillRunning'));
        }
        return task;
      };
      const { threadId, taskId: id } = yield* sync(read);
      let deleted: ReturnType<typeof sessions.listProviderSessions> = [];
      yield* rewrap(
        mailbox.deleteTaskMessages(agentId, id, () => {
          const task = read();
          deleted = sessions.listProviderSessions(threadId);
          threads.delete(task);
        }),
      );
      yield* forgetThread(threadId, deleted);
      yield* sync(() => follow(agentId));
    }),

    markTaskRead: ({ agentId, taskId, throughMessageId }, caller) =>
      reads.markReadForThread(caller.id, tasks.require(agentId, taskId).threadId, throughMessageId, caller.exclusions),
    listTaskReads: (agentId, caller) => {
      const stateOf = (taskId: string) =>
        reads.readStateForThread(caller.id, tasks.require(agentId, taskId).threadId, caller.exclusions);
      return { reads: Object.fromEntries(tasks.taskIds(agentId).map((taskId) => [taskId, stateOf(taskId)])) };
    },
  };
};
