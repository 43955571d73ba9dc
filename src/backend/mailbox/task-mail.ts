/*
 * Answers what mail belongs to an agent's side tasks and moves that mail between the agent's chat
 * and a task. Belonging is a taskId on the message, not on the delivery, so a move rewrites the
 * message and leaves its delivery alone. Questions about waiting mail read the open deliveries in
 * `state.open`, while results and whole tasks are looked up in the stored tables. Changes go
 * through `state.write`, and files are removed from disk only after the write that released them.
 */
import type { AgentTaskResult } from '@tevu/contracts/queue';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { causeHelpers } from '../core/effect-boundary.ts';
import { StoredStateFailure } from '../core/stored-state-failure.ts';
import type { MailboxFiles } from './mailbox-files.ts';
import type { MailboxState } from './mailbox-state.ts';
import { answeredMessageId, isExecutionWork, isHeldForEdit, type Mail, senderAgentId } from './records.ts';
import { releaseFiles, removeReleasedFiles } from './released-files.ts';

const { sync } = causeHelpers(StoredStateFailure);

/** Mail of the agents' side tasks. */
export interface TaskMail {
  /** Results that came back to the agent's own chat, newest first. */
  taskResults(agentId: string, limit: number): { messageId: string; createdAt: string; result: AgentTaskResult }[];
  /**
   * Null when the task has no stored result.
   */
  latestTaskResult(agentId: string, taskId: string): AgentTaskResult | null;
  /** What waits for the task, in queue order. */
  queuedTaskMessages(
    agentId: string,
    taskId: string,
    options?: { readonly teammateAnswers?: boolean },
  ): { deliveryId: string; text: string; createdAt: string }[];
  /**
   * Each task is named once, in the order its first waiting message appears.
   */
  queuedTaskIds(agentId: string): string[];
  /**
   * Covers all agents, and started deliveries as well as waiting ones; `queued` tells them apart.
   */
  unfinishedTaskDeliveries(): { agentId: string; deliveryId: string; taskId: string; queued: boolean }[];
  /**
   * Ended deliveries count too, so this can be true while nothing waits in the task.
   */
  hasTaskMessages(agentId: string, taskId: string): boolean;
  /** A waiting message of a person leaves the chat for a task. */
  moveToTask(agentId: string, deliveryId: string, taskId: string): Effect.Effect<void, StoredStateFailure>;
  /** Teammates' answers that wait in a task come to the agent's chat instead; answers how many. */
  returnTaskAnswers(agentId: string, taskId: string, assertWritable?: () => void): Effect.Effect<number, StoredStateFailure>;
  /** `step` runs inside the write; its failure keeps everything. */
  deleteTaskMessages(agentId: string, taskId: string, step: () => void): Effect.Effect<void, StoredStateFailure>;
}

export const taskMail = (state: MailboxState, files: MailboxFiles): TaskMail => {
  const queuedIn = (agentId: string, taskId: string): Mail[] =>
    state.open.of(agentId).filter(({ delivery, message }) => delivery.status === 'queued' && message.taskId === taskId);

  // Finds a task's mail in any status. The unary plus keeps SQLite from using an index on the
  // recipient column, so the lookup goes through the task's message ids. The task id is bound
  // first, then the agent id.
  const mailOfTask = (agentId: string, taskId: string): Mail[] =>
    state.mails(
      `WHERE delivery.message_id IN (SELECT message_id FROM projection_mailbox_messages WHERE task_id = ?)
         AND +delivery.recipient_agent_id = ?`,
      taskId,
      agentId,
    );

  return {
    taskResults: (agentId, limit) =>
      state
        .mails(
          `WHERE delivery.message_id IN (SELECT message_id FROM projection_mailbox_messages
             WHERE sender_agent_id = ? AND result_task_id IS NOT NULL ORDER BY created_at DESC, rowid DESC LIMIT ?)
           ORDER BY delivery.created_at DESC, delivery.rowid DESC`,
          agentId,
          limit,
        )
        .flatMap(({ delivery, message }) =>
          message.taskResult === undefined
            ? []
            : { messageId: delivery.id, createdAt: message.createdAt, result: message.taskResult },
        ),

    // Equal creation times are settled by rowid, so the row inserted later wins.
    latestTaskResult: (agentId, taskId) =>
      state.messages(
        'WHERE sender_agent_id = ? AND result_task_id = ? AND result_task_id IS NOT NULL ORDER BY created_at DESC, rowid DESC LIMIT 1',
        agentId,
        taskId,
      )[0]?.taskResult ?? null,

    // With `teammateAnswers` false, everything sent by another agent is left out, whether or not
    // it answers something. Messages without a sending agent and the agent's own stay.
    queuedTaskMessages: (agentId, taskId, { teammateAnswers = true } = {}) =>
      queuedIn(agentId, taskId)
        .filter(({ message }) => teammateAnswers || [null, agentId].includes(senderAgentId(message)))
        .map(({ delivery, message }) => ({ deliveryId: delivery.id, text: message.text, createdAt: message.createdAt })),

    // A delivery that is not queued, or has no taskId, yields an empty list and disappears in the
    // flatMap. Waiting messages of tasks a, b and a give [a, b].
    queuedTaskIds: (agentId) => [
      ...new Set(
        state.open.of(agentId).flatMap(({ delivery, message }) => (delivery.status === 'queued' && message.taskId) || []),
      ),
    ],

    unfinishedTaskDeliveries: () =>
      Array.from(state.open.all()).flatMap(({ delivery: { id, recipientAgentId, status }, message: { taskId } }) =>
        taskId === undefined ? [] : { agentId: recipientAgentId, deliveryId: id, taskId, queued: status === 'queued' },
      ),

    hasTaskMessages: (agentId, taskId) => mailOfTask(agentId, taskId).length > 0,

    moveToTask: (agentId, deliveryId, taskId) =>
      sync(() => {
        const mail = state.open.get(deliveryId);
        // A missing delivery, another agent's, or one that has started all end in the same error
        // as one held for editing.
        const isFree = mail?.delivery.recipientAgentId === agentId && mail.delivery.status === 'queued';
        if (!isFree || isHeldForEdit(mail.delivery)) throw new Error(sourceText('error.backend.queuedMessageUnavailable'));
        const { message } = mail;
        // The taskId sits on the message that all its deliveries share, so moving one with two
        // recipients would pull the other agent's delivery along.
        if (message.sender.kind !== 'user' || isExecutionWork(message) || state.mailOf(message.id).length !== 1) {
          throw new Error(sourceText('error.backend.threadMoveRefused'));
        }
        state.write('mailbox.task-assigned', (rows) => rows.putMessage({ ...message, taskId }));
      }),

    returnTaskAnswers: (agentId, taskId, assertWritable) =>
      sync(() => {
        // Runs before the mail is read, so a refusal fails the effect with nothing changed.
        assertWritable?.();
        // Only replies from others go back. A teammate's message that answers nothing stays in the
        // task, as does the agent's own mail.
        const answers = queuedIn(agentId, taskId).filter(
          ({ message }) => answeredMessageId(message) !== null && senderAgentId(message) !== agentId,
        );
        if (answers.length === 0) return 0;
        // All answers return in one write: either the chat gets every one of them or the task
        // keeps them all. With no answers, the method has already returned 0 without writing.
        state.write('mailbox.task-answers-returned', (rows) => {
          for (const { message } of answers) rows.putMessage({ ...message, taskId: undefined });
        });
        return answers.length;
      }),

    deleteTaskMessages: Effect.fn('MailboxStore.deleteTaskMessages')(function* (agentId, taskId, step) {
      yield* sync(() =>
        state.write('mailbox.task-deleted', (rows) => {
          // The ids are read inside the write and before the delete, because afterwards the task
          // could no longer be found through its messages.
          const messageIds = mailOfTask(agentId, taskId).map(({ message }) => message.id);
          releaseFiles(rows, 'mailbox.task-deleted', rows.deleteMessages(messageIds));
          // Comes last but still within the write, so a throw here undoes the deletion and the
          // release of files.
          step();
        }),
      );
      // Reached only when the write succeeded. Removing files from disk cannot be rolled back, so
      // a refused deletion must never get this far.
      yield* removeReleasedFiles(state, files);
    }),
  };
};
