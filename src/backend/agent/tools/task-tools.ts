/*
 * Lets an agent start, feed, stop and archive side threads of its own. Work reaches a task as a
 * mailbox message from the agent to itself that carries the taskId. Starting and following up
 * share one order: answer a repeated call from its key, check the limits, queue the message, then
 * announce it through follow. Stopping and archiving share control. The tools work only from the
 * agent's own chat, so a task cannot start or steer tasks.
 */
import { createHash } from 'node:crypto';
import { DELEGATION_DEPTH_LIMIT } from '@tevu/contracts/ipc-approvals';
import { errorMessage } from '@tevu/contracts/user-errors';
import { sourceText } from '@tevu/i18n/source-text';
import { Cause, Effect, Exit } from 'effect';
import { createTevuLogger } from '../../core/logger.ts';
import type { MailboxStore } from '../../mailbox/mailbox-store.ts';
import type { MessageDelegation } from '../../mailbox/records.ts';
import type { AgentTasks } from '../tasks/agent-tasks.ts';
import type { AgentThreadStore, SideThreadRecord } from '../tasks/agent-thread-store.ts';
import type { ToolCall, ToolHandlers } from './tool-call.ts';
import { ToolRefused, toolResult } from './tool-result.ts';

const logger = createTevuLogger('tasks');

/**
 * With seven open tasks one more may start; with eight the next is refused.
 */
const OPEN_TASKS = 8;
/** Briefs and follow-ups that one request of a person can lead to. */
export const AGENT_TASK_MESSAGES_PER_REQUEST = 40;

interface TaskReference {
  readonly agentId: string;
  readonly taskId: string;
}

export interface TaskToolPorts {
  readonly tasks: AgentTasks;
  readonly store: AgentThreadStore;
  readonly mailbox: MailboxStore;
  readonly ownThreadId: (agentId: string) => string | null;
  /** A message of a task waits. */
  readonly queued: (agentId: string) => void;
  readonly stop: (task: TaskReference) => Effect.Effect<void, unknown>;
  readonly close: (task: TaskReference) => Effect.Effect<void, unknown>;
}

type Caller = Pick<ToolCall, 'agentId' | 'threadId' | 'turnId' | 'callId'>;
type Refusal = Parameters<typeof sourceText>;

const refuse = (...text: Refusal): never => {
  throw new ToolRefused(sourceText(...text));
};

/** A program can send the same call again: it gets the first answer. */
const keyOf = (tool: string, { agentId, turnId, callId }: Caller): string =>
  `${tool}:${createHash('sha256')
    .update(JSON.stringify([agentId, turnId, callId]))
    .digest('hex')}`;

const answerOf = ({ taskId, title }: SideThreadRecord) =>
  toolResult({
    taskId,
    title,
    status: 'queued',
    next: 'The result comes to this chat as a message. When you need it to go on, end your turn.',
  });

/** With these an agent gives work to threads of its own, which run beside its chat. */
export const taskTools = ({ tasks, store, mailbox, ownThreadId, queued, stop, close }: TaskToolPorts): ToolHandlers => {
  const isInOwnChat = ({ agentId, threadId }: Caller): boolean => ownThreadId(agentId) === threadId;

  const ownTask = (caller: Caller, taskId: string): SideThreadRecord => {
    if (!isInOwnChat(caller)) refuse('error.backend.taskToolOwnChatOnly');
    const task = store.task(taskId);
    // One answer for all: it must not tell which tasks others have.
    if (task?.agentId !== caller.agentId || task.origin !== 'agent') return refuse('error.backend.taskNotStartedByAgent');
    return task;
  };

  /** `isQueued`: the message stands among the others already. */
  const assertMayQueue = ({ agentId, turnId }: Caller, delegation: MessageDelegation, isQueued: boolean): void => {
    // A depth equal to the limit still passes; only a greater one is refused.
    if (delegation.depth > DELEGATION_DEPTH_LIMIT) {
      refuse('error.backend.delegationDepth', { limit: DELEGATION_DEPTH_LIMIT });
    }
    if (!mailbox.admitsAgentWork(turnId, delegation)) refuse('error.backend.taskRequestStopped');
    // Before queuing, the new message is not yet counted; within the mailbox call it is, so it is
    // taken off. The 40th message thus sees 39 others both times and passes, and the 41st sees 40
    // and is refused.
    const others = mailbox.ownTaskMessageCount(agentId, delegation.rootMessageId) - (isQueued ? 1 : 0);
    if (others >= AGENT_TASK_MESSAGES_PER_REQUEST) {
      refuse('error.backend.taskRequestLimit', { count: AGENT_TASK_MESSAGES_PER_REQUEST });
    }
  };

  // The limits are tested again inside the mailbox call, because the count or the state of the
  // request may have changed since the first test. Effect.exit turns a failure into a value, so
  // that start_task can remove its task before it reports.
  const enqueue = (caller: Caller, { taskId }: SideThreadRecord, text: string, key: string, delegation: MessageDelegation) =>
    Effect.exit(
      mailbox.enqueue(
        {
          sender: { kind: 'agent', agentId: caller.agentId },
          recipientAgentIds: [caller.agentId],
          taskId,
          text,
          idempotencyKey: key,
          delegation,
        },
        () => assertMayQueue(caller, delegation, true),
      ),
    );

  /** The words for the model: the refusal when there is one, else that it did not work. */
  const failedToQueue = (caller: Caller, cause: Cause.Cause<{ readonly cause?: unknown }>, complaint: string, text: string) => {
    const failure = Cause.squash(cause);
    // A refusal thrown by the check inside the mailbox call can arrive wrapped as the cause of
    // another error. It is unwrapped so that the model reads the real reason; anything else is
    // logged and replaced by the general text.
    const reason = failure instanceof Error && failure.cause instanceof ToolRefused ? failure.cause : failure;
    if (reason instanceof ToolRefused) throw reason;
    logger.warn(complaint, { agentId: caller.agentId }, errorMessage(failure, 'unknown'));
    throw new ToolRefused(text);
  };

  const follow = (agentId: string): void => {
    tasks.changed(agentId);
    queued(agentId);
  };

  const control = Effect.fnUntraced(function* (caller: Caller, taskId: string, end: TaskToolPorts['stop'], isForGood: boolean) {
    const task = ownTask(caller, taskId);
    const wasOpen = task.closedAt === null;
    // A task that is closed already is not ended again, and both tools then report it as archived.
    if (wasOpen) yield* end({ agentId: caller.agentId, taskId: task.taskId });
    const next = isForGood
      ? 'The task is archived: it takes no more work, and only the user can restore it. A turn that you stopped still reports here.'
      : 'The running turn of the task stops and its waiting messages are cancelled. The task stays open: tevu.task_followup gives it new work. When the stopped turn ends, its result comes to this chat.';
    return toolResult({ taskId: task.taskId, status: isForGood || !wasOpen ? 'archived' : 'stopped', note: next });
  });

  return {
    start_task: Effect.fn('tools.start_task')(function* ({ input: { title, brief }, ...caller }) {
      const { agentId, turnId } = caller;
      if (!isInOwnChat(caller)) refuse('error.backend.taskOwnChatOnly');
      const key = keyOf('start-task', caller);
      const earlier = store.task(mailbox.deliveryForKey(key)?.taskId ?? '');
      // This stands before the limits: a repeated call whose first run opened the eighth task must
      // get that task back, not a refusal.
      if (earlier !== null) return answerOf(earlier);
      if (store.openTaskIds(agentId).length >= OPEN_TASKS) refuse('error.backend.taskOpenLimit', { count: OPEN_TASKS });
      const delegation = mailbox.delegationForAgentMessage(agentId, turnId);
      // Checked before the task is created, so a refusal here leaves no empty task behind.
      assertMayQueue(caller, delegation, false);
      const task = tasks.create(agentId, title, 'agent');
      const sent = yield* enqueue(caller, task, brief, key, delegation);
      if (Exit.isFailure(sent)) {
        // The task has no brief and would never do anything, so it is removed. This must come
        // first, as failedToQueue always throws and follow is not reached.
        store.delete(task);
        failedToQueue(
          caller,
          sent.cause,
          'Could not queue the brief of a new task.',
          sourceText('error.backend.taskStartFailed'),
        );
      }
      follow(agentId);
      return answerOf(task);
    }),

    task_followup: Effect.fn('tools.task_followup')(function* ({ input: { taskId, text }, ...caller }) {
      const { agentId, turnId } = caller;
      const task = ownTask(caller, taskId);
      const key = keyOf('task-followup', caller);
      // A repeat is answered before the tests for archived and stopped, so it gets its first
      // answer even if the task has been closed since.
      if (mailbox.deliveryForKey(key) !== null) return answerOf(task);
      if (task.closedAt !== null) refuse('error.backend.taskArchivedForAgent');
      if (tasks.isStoppedByPerson(task)) refuse('error.backend.taskStoppedByUser');
      const delegation = mailbox.delegationForAgentMessage(agentId, turnId);
      assertMayQueue(caller, delegation, false);
      tasks.requireOpen(agentId, task.taskId);
      const sent = yield* enqueue(caller, task, text, key, delegation);
      if (Exit.isFailure(sent)) {
        failedToQueue(
          caller,
          sent.cause,
          'Could not queue a follow-up of a task.',
          sourceText('error.backend.taskFollowupFailed'),
        );
      }
      follow(agentId);
      return answerOf(task);
    }),

    // Stop and archive differ only in the port that ends the work and in the wording of the
    // answer; control tests for both that the task is the caller's.
    task_stop: ({ input: { taskId }, ...caller }) => control(caller, taskId, stop, false),
    task_archive: ({ input: { taskId }, ...caller }) => control(caller, taskId, close, true),
  };
};
