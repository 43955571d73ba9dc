import type { AgentEvent } from '@tevu/contracts/agent-events';
import { AGENT_TASK_LIMIT, type AgentSummary } from '@tevu/contracts/agents';
import { clipText, cutText } from '@tevu/contracts/clip-text';
import type { AgentTask, AgentTasksSnapshot } from '@tevu/contracts/conversation-snapshot';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { expandAttachmentReferences } from '@tevu/contracts/message-markers';
import type { AgentTaskResult, QueuedMessageReceipt } from '@tevu/contracts/queue';
import { latestTurnAnswer } from '@tevu/contracts/turn-answer';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import type { ConversationRuntime } from '../../conversations/conversation-runtime.ts';
import { createTevuLogger } from '../../core/logger.ts';
import type { MailboxStore } from '../../mailbox/mailbox-store.ts';
import type { AgentTaskTurns } from '../../neighbours/agent-tasks.ts';
import type { HoldReason } from '../turns/lane-holds.ts';
import type { Lane } from '../turns/lanes.ts';
import type { AgentThreadStore, SideThreadRecord } from './agent-thread-store.ts';

const logger = createTevuLogger('tasks');

const QUEUED_TEXT = 500;
const RESULT_BYTES = 4096;

export interface AgentTasksPorts {
  readonly store: AgentThreadStore;
  readonly mailbox: MailboxStore;
  readonly runtime: ConversationRuntime;
  readonly agent: (agentId: string) => AgentSummary | null;
  readonly emit: (event: AgentEvent) => void;
  readonly holdReason: (lane: Lane) => HoldReason | null;
  /** A turn of a task answered: what others do after answers in chats is done here too. */
  readonly answered: (turn: { readonly agentId: string; readonly threadId: string; readonly turnId: string }) => void;
  /** The result of a task waits in its agent's chat. */
  readonly resultQueued: (agentId: string, receipt: QueuedMessageReceipt) => void;
}

/** For a message that did not reach the program: the try, and why it failed. */
interface EndedTaskTurn {
  readonly turnId: string;
  readonly status: AgentTaskResult['status'];
  readonly answer: string;
}

/** The threads in which agents work beside their own chats, and what people and the agents themselves see of them. */
export class AgentTasks implements AgentTaskTurns {
  readonly #ports: AgentTasksPorts;
  /** By task: what its running turn does. */
  readonly #progress = new Map<string, string>();
  /** By task: the turn that a person stopped; null for the one that is about to begin. */
  readonly #personStopped = new Map<string, string | null>();

  constructor(ports: AgentTasksPorts) {
    this.#ports = ports;
  }

  // The rules of a task.

  /** `start`: the text that begins the task; its first line is the title. */
  create(agentId: string, start: string, origin: SideThreadRecord['origin']): SideThreadRecord {
    const { runtime, store } = this.#ports;
    const title = clipText(titleLine(start), INPUT_LIMITS.agentTaskTitle);
    if (title === '') throw new Error(sourceText('error.backend.threadTitleRequired'));
    if (store.openTaskIds(agentId).length >= INPUT_LIMITS.agentTasks) {
      throw new Error(sourceText('error.backend.taskOpenLimit', { count: INPUT_LIMITS.agentTasks }));
    }
    const task = store.create({ agentId, origin, title, titleSource: origin === 'agent' ? 'agent' : 'auto' });
    runtime.registerTaskThread(task.threadId);
    return task;
  }

  /** Of this agent, open or closed. */
  require(agentId: string, taskId: string): SideThreadRecord {
    const task = this.#ports.store.task(taskId);
    if (task?.agentId !== agentId) throw new Error(sourceText('error.backend.threadNotFound'));
    return task;
  }

  /** One that takes a message now. */
  requireOpen(agentId: string, taskId: string): SideThreadRecord {
    const task = this.require(agentId, taskId);
    if (task.closedAt !== null) throw new Error(sourceText('error.backend.threadArchived'));
    this.#ports.runtime.registerTaskThread(task.threadId);
    return task;
  }

  /** The person ended what the task did last, and only they go on with it. */
  isStoppedByPerson({ agentId, taskId }: SideThreadRecord): boolean {
    return this.#personStopped.has(taskId) || this.#ports.mailbox.latestTaskResult(agentId, taskId)?.byUser === true;
  }

  notePersonStop({ taskId }: SideThreadRecord, turnId: string | null): void {
    this.#personStopped.set(taskId, turnId);
  }

  // What turns ask.

  taskIds(agentId: string): readonly string[] {
    return this.#ports.store.openTaskIds(agentId);
  }

  threadId(taskId: string): string | null {
    const task = this.#ports.store.task(taskId);
    return task === null || task.closedAt !== null ? null : task.threadId;
  }

  taskForThread(threadId: string): string | null {
    return this.#ofThread(threadId)?.taskId ?? null;
  }

  threadOfDelivery(deliveryId: string): string | null {
    const taskId = this.#ports.mailbox.taskIdForDelivery(deliveryId);
    return taskId === null ? null : (this.#ports.store.task(taskId)?.threadId ?? null);
  }

  limit(agentId: string): number {
    return this.#ports.agent(agentId)?.taskLimit ?? AGENT_TASK_LIMIT.default;
  }

  /** Every program runs turns of several sessions at once. */
  oneTurnAtATime(): boolean {
    return false;
  }

  taskFailed(taskId: string, message: string): void {
    const task = this.#ports.store.task(taskId);
    if (task === null) return;
    this.#ports.store.setError(task, cutText(message, INPUT_LIMITS.agentTaskError));
    this.changed(task.agentId);
  }

  startFailed(taskId: string, attemptId: string, message: string): void {
    const task = this.#ports.store.task(taskId);
    if (task === null) return;
    this.#ports.store.setOutcome(task, 'failed');
    this.taskFailed(taskId, message);
    this.reportTo(task, { turnId: attemptId, status: 'failed', answer: message });
  }

  // What happens in the threads of tasks.

  /** True for what concerns a task alone: nobody else hears of it in this form. */
  takes(event: AgentEvent): boolean {
    const { emit, store } = this.#ports;
    switch (event.type) {
      case 'conversation': {
        const task = this.#ofThread(event.snapshot.threadId);
        if (task !== null) emit({ type: 'agent-task-conversation', taskId: task.taskId, snapshot: event.snapshot });
        return task !== null;
      }
      case 'conversation-delta': {
        const task = this.#ofThread(event.threadId);
        if (task !== null) emit({ ...event, type: 'agent-task-conversation-delta', taskId: task.taskId });
        return task !== null;
      }
      case 'turn-progress':
      case 'turn-started':
      case 'turn-completed': {
        const task = this.#ofThread(event.threadId);
        if (task === null) return false;
        if (event.type === 'turn-progress')
          this.#progress.set(task.taskId, cutText(event.detail, INPUT_LIMITS.agentTaskProgress));
        else this.#progress.delete(task.taskId);
        if (event.type === 'turn-started') {
          if (task.error !== null) store.setError(task, null);
          store.touch(task);
        }
        if (event.type === 'turn-completed') this.#turnEnded(task, event.turnId, event.status);
        this.changed(task.agentId);
        return true;
      }
      case 'queue-changed':
        if (store.openTaskIds(event.snapshot.agentId).length > 0) this.changed(event.snapshot.agentId);
        return false;
      default:
        return false;
    }
  }

  #ofThread(threadId: string | null): SideThreadRecord | null {
    const { runtime, store } = this.#ports;
    return threadId !== null && runtime.isTaskThread(threadId) ? store.taskForThread(threadId) : null;
  }

  #turnEnded(task: SideThreadRecord, turnId: string, status: AgentTaskResult['status']): void {
    const { mailbox, runtime, store } = this.#ports;
    // A limit broke it off: its messages wait again, and the task goes on with them.
    if (status === 'interrupted' && mailbox.findDeliveriesByTurn(task.agentId, turnId).length === 0) return;
    store.setOutcome(task, status);
    if (status === 'completed') this.#ports.answered({ agentId: task.agentId, threadId: task.threadId, turnId });
    const messages = runtime.loadedExecutionSnapshot(task.threadId)?.messages ?? [];
    this.reportTo(task, { turnId, status, answer: latestTurnAnswer(messages, turnId)?.text ?? '' });
  }

  /** The agent hears in its own chat what became of a task that it started itself. */
  reportTo(task: SideThreadRecord, { turnId, status, answer }: EndedTaskTurn): void {
    const { mailbox, resultQueued } = this.#ports;
    const { agentId, taskId, threadId, title, origin } = task;
    const stopped = this.#personStopped.get(taskId);
    const byUser = stopped === null || stopped === turnId;
    if (byUser) this.#personStopped.delete(taskId);
    if (origin !== 'agent') return;
    const result: AgentTaskResult = { taskId, threadId, title, turnId, status, ...(byUser && { byUser }) };
    const delegation = mailbox.delegationForSend(agentId, turnId, null);
    const queued = mailbox.enqueue({
      sender: { kind: 'agent', agentId },
      recipientAgentIds: [agentId],
      text: cutToBytes(answer, RESULT_BYTES) || sourceText('status.agent.taskResultNoAnswer'),
      expectsReply: false,
      idempotencyKey: `task-result:${JSON.stringify([taskId, turnId])}`,
      taskResult: result,
      ...(delegation && { delegation }),
    });
    Effect.runFork(
      queued.pipe(
        Effect.map((receipt) => resultQueued(agentId, receipt)),
        Effect.catch((failure) =>
          Effect.sync(() => logger.warn('Could not queue the result of a task.', { agentId }, failure.cause)),
        ),
      ),
    );
  }

  // What people see.

  changed(agentId: string): void {
    this.#ports.emit({ type: 'agent-tasks-changed', snapshot: this.snapshot(agentId) });
  }

  snapshot(agentId: string): AgentTasksSnapshot {
    const all = this.#ports.store.tasksOf(agentId);
    const open = all.filter(({ closedAt }) => closedAt === null);
    const closed = all.filter(({ closedAt }) => closedAt !== null);
    const shown = [...open, ...closed].slice(0, INPUT_LIMITS.agentTasks);
    return { agentId, tasks: shown.map((task) => this.publicTask(task)), limit: this.limit(agentId) };
  }

  publicTask(task: SideThreadRecord): AgentTask {
    const { holdReason, mailbox, runtime } = this.#ports;
    const { agentId, taskId, threadId, origin, title, outcome, error, createdAt, updatedAt, closedAt } = task;
    const isOpen = closedAt === null;
    const activeTurnId = (isOpen && runtime.loadedExecutionSnapshot(threadId)?.activeTurnId) || null;
    const queuedMessages = isOpen ? mailbox.queuedTaskMessages(agentId, taskId) : [];
    const isRunning = activeTurnId !== null || mailbox.laneActive(agentId, taskId);
    const state = !isOpen ? 'closed' : isRunning ? 'running' : queuedMessages.length > 0 ? 'queued' : 'idle';
    return {
      id: taskId,
      agentId,
      threadId,
      origin,
      title,
      state,
      outcome,
      hold: state === 'queued' ? publicHold(holdReason({ agentId, taskId })) : null,
      activeTurnId,
      progress: activeTurnId === null ? null : (this.#progress.get(taskId) ?? null),
      error: outcome === 'failed' ? error : null,
      queuedMessages: queuedMessages.map(({ text, ...message }) => ({
        ...message,
        text: cutText(expandAttachmentReferences(text), QUEUED_TEXT),
      })),
      createdAt,
      updatedAt,
      closedAt,
    };
  }
}

const titleLine = (text: string): string =>
  expandAttachmentReferences(text).trim().split(/\r?\n/, 1).join('').replace(/\s+/g, ' ').trim();

/** What a person can wait for or change; whatever else holds a task is the agent's own business. */
const publicHold = (reason: HoldReason | null): AgentTask['hold'] => {
  switch (reason) {
    case null:
    case 'task-limit':
    case 'usage-limit':
    case 'one-turn':
      return reason;
    case 'agent-client-changing':
      return 'agent-restarting';
    case 'machine':
      return 'server-busy';
    default:
      return 'agent-busy';
  }
};

/** Whole characters, with an ellipsis when something is left out. */
export const cutToBytes = (text: string, limit: number): string => {
  if (Buffer.byteLength(text) <= limit) return text;
  let size = Buffer.byteLength('…');
  let kept = '';
  for (const character of text) {
    size += Buffer.byteLength(character);
    if (size > limit) break;
    kept += character;
  }
  return `${kept}…`;
};
