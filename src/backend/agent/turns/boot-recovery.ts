import type { ConversationMessage } from '@tevu/contracts/conversation-message';
import type { ConversationSubagent } from '@tevu/contracts/turn-records';
import type { Conversations } from '../../conversations/conversations.ts';
import { createTevuLogger } from '../../core/logger.ts';
import type { MailboxStore } from '../../mailbox/mailbox-store.ts';
import type { AgentTaskTurns } from '../../neighbours/agent-tasks.ts';
import { markIncompleteImage } from '../images/incomplete-image.ts';
import type { TurnAgents, TurnHooks } from './collaborators.ts';

const logger = createTevuLogger('recovery');

interface AgentThread {
  readonly agentId: string;
  readonly threadId: string;
}

export interface BootRecoveryPorts {
  readonly agents: Pick<TurnAgents, 'list'>;
  readonly mailbox: MailboxStore;
  readonly conversations: Conversations;
  readonly tasks: AgentTaskTurns;
  readonly hooks: Pick<TurnHooks, 'emitError'>;
  /** Threads of channels, in which agents work beside their chats. */
  readonly channelThreads: () => readonly AgentThread[];
  /** Their programs must be asked how these ended. */
  readonly orphan: (deliveryIds: readonly string[]) => void;
}

/** Ends what the last run of the application left open, before anything new begins. */
export class BootRecovery {
  readonly #ports: BootRecoveryPorts;

  constructor(ports: BootRecoveryPorts) {
    this.#ports = ports;
  }

  /** Once at start, when the mailbox is open and no program runs yet. A thread that cannot be read does not keep the others. */
  recoverPersistedTurns(): void {
    const { mailbox, orphan, conversations, hooks } = this.#ports;
    const open = mailbox.unresolvedDeliveries();
    // No program has seen these.
    const unsent = open.filter(({ delivery, handedOver }) => delivery.status === 'starting' && handedOver !== true);
    mailbox.returnUnstarted(unsent.map(({ delivery }) => delivery.id));
    orphan(open.filter((context) => !unsent.includes(context)).map(({ delivery }) => delivery.id));

    const running = conversations.queries.readRunningTurnIds();
    for (const thread of this.#threads()) {
      try {
        this.#endTurns(thread, running.get(thread.threadId) ?? []);
      } catch (failure) {
        logger.error('A chat could not be recovered.', { agentId: thread.agentId }, failure);
        hooks.emitError('chat_recovery_failed', failure, thread.agentId);
      }
    }
  }

  /** Every agent's own chat first, then the threads in which it works beside it. */
  #threads(): AgentThread[] {
    const { agents, channelThreads, conversations, tasks } = this.#ports;
    const own = agents.list().flatMap(({ id: agentId, threadId }) => (threadId === null ? [] : { agentId, threadId }));
    const ofTasks = agents.list().flatMap(({ id: agentId }) =>
      tasks.taskIds(agentId).flatMap((taskId) => {
        const threadId = tasks.threadId(taskId);
        return threadId === null ? [] : { agentId, threadId };
      }),
    );
    for (const { threadId } of ofTasks) conversations.runtime.registerTaskThread(threadId);
    return [...own, ...channelThreads(), ...ofTasks];
  }

  #endTurns({ agentId, threadId }: AgentThread, runningTurnIds: readonly string[]): void {
    const { queries, writer } = this.#ports.conversations;
    const activeTurnId = queries.readActiveTurnId(agentId, threadId);
    const endedAt = new Date().toISOString();
    const changedMessages = queries
      .readConversationRecoveryMessages(agentId, threadId, activeTurnId)
      .flatMap((message) => interrupted(message, activeTurnId, endedAt) ?? []);
    if (activeTurnId === null && changedMessages.length === 0 && runningTurnIds.length === 0) return;
    writer.persistConversationChanges({
      agentId,
      threadId,
      activeTurnId: null,
      changedMessages,
      eventType: 'turn.interrupted-by-restart',
      detail: { turnId: activeTurnId },
    });
  }
}

/** The message as the restart leaves it; null when that changes nothing. */
export const interrupted = (
  message: ConversationMessage,
  activeTurnId: string | null,
  endedAt: string,
): ConversationMessage | null => {
  const next = { ...message };
  if (message.questionPrompt?.resolution === null) {
    next.questionPrompt = { ...message.questionPrompt, resolution: { status: 'expired' } };
    if (message.uiBlock?.state.status === 'pending') next.uiBlock = { ...message.uiBlock, state: { status: 'expired' } };
  }
  if (message.turnId === activeTurnId && message.status === 'streaming') {
    next.status = 'interrupted';
    markIncompleteImage(next, 'interrupted');
  }
  if (message.subagents?.some(({ status }) => status === 'running')) {
    next.subagents = message.subagents.map((subagent) => stopped(subagent, endedAt));
  }
  const hasChanged =
    next.questionPrompt !== message.questionPrompt || next.status !== message.status || next.subagents !== message.subagents;
  return hasChanged ? next : null;
};

const stopped = (subagent: ConversationSubagent, endedAt: string): ConversationSubagent =>
  subagent.status === 'running' ? { ...subagent, status: 'stopped', endedAt, background: true } : subagent;
