import type { MailboxState } from '../mailbox-state.ts';
import { answeredMessageId, type Mail, type MessageDelegation, type StoredMessage, senderAgentId } from '../records.ts';
import type { DelegationBudget } from './budget-requests.ts';

/** The person stopped the request under which an agent still tries to hand work on. */
export class DelegationAdmissionError extends Error {
  override readonly name = 'DelegationAdmissionError';
  readonly code = 'cancelled';
  constructor() {
    super('The person stopped the request behind this work.');
  }
}

/** Where work that an agent hands on stands in the tree of its request. */
export interface DelegationPositions {
  /** Of a message that the agent sends in that turn. Null for a reply, and in a turn that no message started. */
  delegationForSend(agentId: string, turnId: string, replyToMessageId: string | null): MessageDelegation | null;
  /** Of a message to one of the agent's own side tasks, which always has a place. */
  delegationForAgentMessage(agentId: string, turnId: string): MessageDelegation;
  /** False once the person stopped the request behind the turn. */
  admitsAgentWork(turnId: string, delegation: MessageDelegation): boolean;
  /** Messages that the agent sent to its own side tasks under one request. */
  ownTaskMessageCount(agentId: string, rootMessageId: string): number;
  /** Handoffs under one request, at every depth and counted by recipient: what its budget counts. */
  delegatedDeliveryCount(rootMessageId: string): number;
}

/** Results and decisions come back to an agent; they hand nothing on. */
export const isHandoff = ({ delegationApprovalResult, taskResult }: StoredMessage): boolean =>
  delegationApprovalResult === undefined && taskResult === undefined;

export const messagesUnder = (state: MailboxState, rootMessageId: string): StoredMessage[] =>
  state.messages('WHERE root_message_id = ? ORDER BY rowid', rootMessageId);

const below = ({ id, delegation }: StoredMessage): MessageDelegation => ({
  rootMessageId: delegation?.rootMessageId ?? id,
  parentMessageId: id,
  depth: (delegation?.depth ?? 0) + 1,
});

/** Everything that the agent read in the turn; a turn after a usage limit goes on with the earlier one's work. */
const mailOfTurn = (state: MailboxState, agentId: string, turnId: string): Mail[] => [
  ...state.resumedMail(agentId).filter(({ delivery: { turnId: current, resumeAfterUsageLimit: earlier } }) => {
    return current !== turnId && (earlier?.turnId === turnId || earlier?.previousTurnIds.includes(turnId) === true);
  }),
  ...state.mailOfTurn(agentId, turnId),
];

/** False once the person stopped the root, the parent, or every delivery of the parent. */
export const isAdmitted = (state: MailboxState, budget: DelegationBudget, delegation: MessageDelegation): boolean => {
  const { rootMessageId, parentMessageId } = delegation;
  if (budget.rootCancelled(rootMessageId) || budget.rootCancelled(`message:${parentMessageId}`)) return false;
  if (budget.autonomousAgent(rootMessageId) !== null) return true;
  if (state.message(rootMessageId) === null) return false;
  const parent = state.mailOf(parentMessageId);
  return parent.length === 0 || parent.some(({ delivery }) => delivery.status !== 'cancelled');
};

export const delegationPositions = (state: MailboxState, budget: DelegationBudget): DelegationPositions => {
  const delegationForSend: DelegationPositions['delegationForSend'] = (agentId, turnId, replyToMessageId) => {
    if (replyToMessageId !== null) return null;
    for (const { message } of mailOfTurn(state, agentId, turnId)) {
      if (message.delegationApprovalResult !== undefined && message.delegation !== undefined) return message.delegation;
      const requestId = answeredMessageId(message);
      const request = requestId === null ? null : state.message(requestId);
      if (request !== null && senderAgentId(request) === agentId) {
        // A teammate's answer continues the work of the request, so the new message stands beside that.
        if (request.delegation !== undefined) return request.delegation;
        continue;
      }
      if (senderAgentId(message) === agentId && message.delegation !== undefined) return message.delegation;
      return below(message);
    }
    return null;
  };

  return {
    delegationForSend,

    delegationForAgentMessage: (agentId, turnId) => {
      const known = delegationForSend(agentId, turnId, null);
      if (known !== null) return known;
      const rootMessageId = budget.autonomousRoot(agentId, turnId);
      return { rootMessageId, parentMessageId: rootMessageId, depth: 1 };
    },

    admitsAgentWork: (_turnId, delegation) => isAdmitted(state, budget, delegation),

    ownTaskMessageCount: (agentId, rootMessageId) =>
      messagesUnder(state, rootMessageId).filter(
        (message) =>
          message.taskId !== undefined &&
          senderAgentId(message) === agentId &&
          message.replyToMessageId === null &&
          message.delegationApprovalResult === undefined,
      ).length,

    delegatedDeliveryCount: (rootMessageId) =>
      messagesUnder(state, rootMessageId)
        .filter(isHandoff)
        .reduce((count, { id }) => count + state.mailOf(id).length, 0),
  };
};
