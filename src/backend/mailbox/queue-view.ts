import { cutText } from '@tevu/contracts/clip-text';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { type AgentQueueSnapshot, QUEUE_SNAPSHOT_DELIVERIES, type QueueDelivery } from '@tevu/contracts/queue';
import { RUNTIME_TEXT, type RuntimeWorkItem } from '@tevu/contracts/runtime-snapshot';
import type { MailboxState } from './mailbox-state.ts';
import { isExecutionWork, isStarted, type Mail } from './records.ts';
import type { MailViews } from './views.ts';

/** Current failures and running work that the snapshot of all agents shows. */
const RUNTIME_FAILURES = 4;
const RUNTIME_RUNNING = 3;

/** What people see of the queues. */
export interface QueueView {
  /** All that is unfinished, and as many of the newest ended messages as the snapshot has room for; in queue order. */
  listQueue(agentId: string): AgentQueueSnapshot;
  /** The place of everything that waits, by delivery. */
  queuedPositions(): Map<string, number>;
  queuedDeliveryIds(agentId: string): string[];
  /** What waits outside the chat; a person who reorders the queue does not see it. */
  queuedExecutionDeliveryIds(agentId: string): string[];
  /** One running delivery per agent and its current failure, which `failedTurns` names by agent. */
  listRuntimeWork(agentIds: readonly string[], failedTurns: ReadonlyMap<string, string>): RuntimeWorkItem[];
}

/** An agent's answer can be longer than what pages take; they would leave the whole message out. */
const withinLimits = (row: QueueDelivery): QueueDelivery => ({
  ...row,
  text: cutText(row.text, INPUT_LIMITS.messageText),
  error: row.error && cutText(row.error, INPUT_LIMITS.messageText),
});

export const queueView = (state: MailboxState, views: MailViews): QueueView => {
  const queuedOf = (agentId: string): Mail[] => state.open.of(agentId).filter(({ delivery }) => delivery.status === 'queued');

  const endedOf = (agentId: string, room: number): Mail[] => {
    // People miss a failure more than a success.
    const stopped = state.mails(
      `WHERE delivery.recipient_agent_id = ? AND delivery.in_chat = 1 AND delivery.status IN ('failed', 'interrupted', 'cancelled')
       ORDER BY delivery.created_at DESC, delivery.rowid DESC LIMIT ?`,
      agentId,
      room,
    );
    const completed = state.mails(
      `WHERE delivery.recipient_agent_id = ? AND delivery.in_chat = 1 AND delivery.status = 'completed'
       ORDER BY delivery.created_at DESC, delivery.rowid DESC LIMIT ?`,
      agentId,
      room - stopped.length,
    );
    return [...stopped, ...completed].reverse();
  };

  const failureOf = (agentId: string, attempt: string): Mail | undefined =>
    state.mails(
      `WHERE delivery.recipient_agent_id = ? AND delivery.turn_id = ? AND delivery.status = 'failed'
       ORDER BY delivery.rowid LIMIT 1`,
      agentId,
      attempt,
    )[0] ??
    state.mails(
      `WHERE delivery.recipient_agent_id = ? AND delivery.in_chat = 1 AND delivery.status IN ('failed', 'interrupted', 'cancelled')
         AND delivery.delivery_json ->> '$.preTurnFailureId' = ? ORDER BY delivery.created_at DESC LIMIT 1`,
      agentId,
      attempt,
    )[0];

  return {
    listQueue: (agentId) => {
      const open = state.open.of(agentId).filter(({ message }) => !isExecutionWork(message));
      const ended = endedOf(agentId, Math.max(0, QUEUE_SNAPSHOT_DELIVERIES - open.length));
      const inOrder = [...ended, ...open].sort(
        (one, other) =>
          one.delivery.queueOrder - other.delivery.queueOrder || one.delivery.createdAt.localeCompare(other.delivery.createdAt),
      );
      return { agentId, deliveries: views.queueRows(inOrder).map(withinLimits) };
    },

    queuedPositions: () => {
      const agentIds = new Set(Array.from(state.open.all(), ({ delivery }) => delivery.recipientAgentId));
      return new Map([...agentIds].flatMap((agentId) => [...views.positionsOf(agentId)]));
    },

    queuedDeliveryIds: (agentId) => queuedOf(agentId).map(({ delivery }) => delivery.id),

    queuedExecutionDeliveryIds: (agentId) =>
      queuedOf(agentId)
        .filter(({ message }) => isExecutionWork(message))
        .map(({ delivery }) => delivery.id),

    listRuntimeWork: (agentIds, failedTurns) => {
      const failures = agentIds.flatMap((agentId) => {
        const attempt = failedTurns.get(agentId);
        return attempt === undefined ? [] : (failureOf(agentId, attempt) ?? []);
      });
      const running = agentIds.flatMap((agentId) => state.open.of(agentId).find(({ delivery }) => isStarted(delivery)) ?? []);
      const shown = [...failures.slice(0, RUNTIME_FAILURES), ...running.slice(0, RUNTIME_RUNNING)];
      return views.queueRows(shown).flatMap(({ id, recipientAgentId, turnId, status, text, error }) =>
        status === 'failed' || status === 'starting' || status === 'running'
          ? {
              id,
              agentId: recipientAgentId,
              turnId,
              status,
              text: cutText(text, RUNTIME_TEXT),
              error: error && cutText(error, RUNTIME_TEXT),
            }
          : [],
      );
    },
  };
};
