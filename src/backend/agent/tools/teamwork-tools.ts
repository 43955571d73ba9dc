import type { AgentSummary } from '@tevu/contracts/agents';
import { clipText } from '@tevu/contracts/clip-text';
import type { DeliveryStatus } from '@tevu/contracts/queue';
import { Effect } from 'effect';
import type { ConversationRuntime } from '../../conversations/conversation-runtime.ts';
import type { DelegationApprovals } from '../../mailbox/delegation/approvals.ts';
import type { MailboxStore } from '../../mailbox/mailbox-store.ts';
import type { AgentTaskTurns } from '../../neighbours/agent-tasks.ts';
import { agentsNamed } from '../roster/agents-named.ts';
import type { ToolHandlers } from './tool-call.ts';
import { ToolRefused, toolResult } from './tool-result.ts';

export interface TeamworkPorts {
  /** The agents of the caller's space, hidden ones and the caller too. */
  readonly teammates: (agentId: string) => readonly AgentSummary[];
  readonly delegations: Pick<DelegationApprovals, 'send'>;
  readonly mailbox: Pick<MailboxStore, 'queuedDeliveryIds' | 'hasStartedDelivery' | 'listQueue' | 'delegationSubtree'>;
  readonly conversations: Pick<ConversationRuntime, 'anyWorkingSnapshot'>;
  readonly tasks: Pick<AgentTaskTurns, 'taskForThread'>;
  /** Ends a delivery, whatever its state. */
  readonly stopDelivery: (deliveryId: string) => Effect.Effect<void, unknown>;
}

const LISTED_DESCRIPTION = 300;
const UNFINISHED: readonly DeliveryStatus[] = ['queued', 'starting', 'running'];

const isVisible = ({ hiddenAt }: AgentSummary): boolean => hiddenAt === undefined;
const choices = (agents: readonly AgentSummary[]): string => agents.map(({ id, name }) => `${name} (${id})`).join(', ');

/** Fails with words for the model. */
export const recipientAgentId = (recipient: string, agents: readonly AgentSummary[]): string => {
  const named = agentsNamed(recipient, agents);
  const [match, ...others] = named;
  if (match && others.length === 0) return match.id;
  throw new ToolRefused(
    match
      ? `More than one Tevu agent is named ${recipient}: ${choices(named)}. Call send_message again with one id.`
      : `Unknown Tevu agent: ${recipient}. Tevu agents: ${choices(agents.filter(isVisible))}. Use an id or a name from tevu.list_agents.`,
  );
};

export const teamworkTools = ({
  teammates,
  delegations,
  mailbox,
  conversations,
  tasks,
  stopDelivery,
}: TeamworkPorts): ToolHandlers => ({
  send_message: Effect.fn('tools.send_message')(function* ({ agentId, threadId, turnId, callId, input }) {
    const agents = teammates(agentId);
    const recipientAgentIds = [...new Set(input.recipientAgentIds.map((one) => recipientAgentId(one, agents)))];
    if (recipientAgentIds.includes(agentId)) throw new ToolRefused('You cannot send a message to yourself.');
    const taskId = tasks.taskForThread(threadId);
    const result = yield* delegations.send({
      agentId,
      threadId,
      turnId,
      ...(taskId !== null && { taskId }),
      recipientAgentIds,
      text: input.text,
      paths: input.paths ?? [],
      replyToMessageId: input.replyToMessageId ?? null,
      ...(input.expectsReply !== undefined && { expectsReply: input.expectsReply }),
      idempotencyKey: `agent-send:${JSON.stringify([threadId, turnId, callId])}`,
    });
    if (result.status === 'sent') {
      const recipients = result.receipt.deliveries.map((delivery) => ({
        agentId: delivery.recipientAgentId,
        status: delivery.status,
        position: delivery.position,
      }));
      const next =
        input.expectsReply === false || input.replyToMessageId !== undefined
          ? undefined
          : 'The answers come to this chat as messages. When you need them to go on, end your turn.';
      return toolResult({ status: 'sent', messageId: result.receipt.messageId, recipients, next });
    }
    if (result.status !== 'awaiting_user_approval') return toolResult({ status: result.status, next: 'Go on without it.' });
    const next = 'The user decides whether this message is sent. You hear of it in this chat, so end your turn.';
    return toolResult({ status: result.status, next });
  }),

  list_agents: ({ agentId }) => {
    const agents = teammates(agentId).filter(isVisible);
    return toolResult({
      agents: agents.map(({ id, name, title, description }) => {
        const queuedMessages = mailbox.queuedDeliveryIds(id).length;
        const turn = conversations.anyWorkingSnapshot(id);
        const isWorking = turn !== null || mailbox.hasStartedDelivery(id);
        const turnTimes = turn?.messages.filter(({ turnId }) => turnId === turn.activeTurnId).map(({ createdAt }) => createdAt);
        const [turnStartedAt] = turnTimes ?? [];
        const times = [...mailbox.listQueue(id).deliveries.map(({ createdAt }) => createdAt), ...(turnTimes ?? [])];
        const lastActivityAt = times.sort().at(-1);
        return {
          id,
          name,
          ...(id === agentId && { isYou: true }),
          title,
          description: clipText(description, LISTED_DESCRIPTION),
          status: isWorking ? 'working' : queuedMessages > 0 ? 'queued' : 'ready',
          queuedMessages,
          turnStartedAt,
          lastActivityAt,
        };
      }),
    });
  },

  interrupt_agent: Effect.fn('tools.interrupt_agent')(function* ({ agentId, input }) {
    const unfinished = mailbox.listQueue(input.agentId).deliveries.filter(({ status }) => UNFINISHED.includes(status));
    const own = unfinished.filter(
      ({ sender, messageId }) =>
        sender.kind === 'agent' && sender.agentId === agentId && messageId === (input.messageId ?? messageId),
    );
    if (own.length === 0) throw new ToolRefused('That agent does not work on anything that you handed to it.');
    const turnIds = new Set(own.flatMap(({ turnId }) => turnId ?? []));
    if (unfinished.some((delivery) => delivery.turnId !== null && turnIds.has(delivery.turnId) && !own.includes(delivery))) {
      throw new ToolRefused('That agent works on requests of others in the same turn, so you cannot stop it.');
    }
    const deliveryIds = new Set(own.flatMap(({ id }) => mailbox.delegationSubtree(id).map((delivery) => delivery.id)));
    yield* Effect.forEach(deliveryIds, stopDelivery, { discard: true });
    return toolResult({ status: 'stopped', stoppedMessages: own.length });
  }),
});
