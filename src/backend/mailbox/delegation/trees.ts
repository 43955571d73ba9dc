/*
 * Builds the tree of a request from stored messages and turns it into what a page shows.
 * `delegationTree` is the base: it finds the request, collects the handoffs under it and makes a
 * node of each delivery, and both the subtree and the shown tree start from it. The shown tree
 * adds times and refusals from the journal, and requests from the budget that have not been sent.
 * Nothing is cached, so each call reads the current rows.
 */
import { cutText } from '@tevu/contracts/clip-text';
import {
  DELEGATION_TASK_TEXT,
  type DelegationNode,
  type DelegationTree as ShownDelegationTree,
} from '@tevu/contracts/delegation-tree';
import { DELEGATION_DEPTH_LIMIT } from '@tevu/contracts/ipc-approvals';
import { requiredStringColumn } from '../../database/rows.ts';
import type { MailboxState } from '../mailbox-state.ts';
import type { Mail, MessageDelegation, StoredDelivery, StoredMessage } from '../records.ts';
import type { DelegationBudget, DelegationBudgetRequest } from './budget-requests.ts';
import {
  type DelegationEvent,
  type DelegationJournal,
  eventFromRow,
  type RefusalReason,
  recordDelegationEvent,
} from './journal.ts';
import { isHandoff, messagesUnder } from './positions.ts';

/**
 * One node for each recipient: a message to two agents gives two nodes with the same text, depth
 * and parent.
 */
export interface DelegationTreeNode {
  readonly delivery: StoredDelivery;
  readonly parentDeliveryId: string | null;
  /** 0 for the request's own deliveries. */
  readonly depth: number;
  readonly text: string;
}
export interface DelegationTree {
  /** Stands in for the request of a turn that no message started: no text, sent by the turn's agent. */
  readonly request: StoredMessage;
  /** In the order in which the work was sent. */
  readonly nodes: readonly DelegationTreeNode[];
}

/** What became of a request whose work agents handed on. */
export interface DelegationTrees {
  delegationTree(rootMessageId: string): DelegationTree | null;
  /** A delivery and all below it, the delivery first. */
  delegationSubtree(deliveryId: string): StoredDelivery[];
  /** The tree as a page shows it, with the handoffs that were refused or wait for a person. */
  shownDelegationTree(
    of: { readonly rootMessageId: string } | { readonly deliveryId: string },
    agentName: (agentId: string) => string,
  ): ShownDelegationTree | null;
  /** Notes down that a handoff was not sent. */
  recordDelegationRefusal(
    delegation: MessageDelegation,
    senderId: string,
    recipientIds: readonly string[],
    reason: RefusalReason,
  ): void;
}

export const delegationTrees = (state: MailboxState, budget: DelegationBudget, journal: DelegationJournal): DelegationTrees => {
  // Null for a message that was itself handed on, because it is no root. A root made for a turn
  // has no stored message, so one is put together with the time of the first handoff.
  const requestOf = (rootMessageId: string, handoffs: readonly StoredMessage[]): StoredMessage | null => {
    const message = state.message(rootMessageId);
    if (message !== null) return message.delegation === undefined ? message : null;
    const agentId = budget.autonomousAgent(rootMessageId);
    if (agentId === null) return null;
    return {
      id: rootMessageId,
      sender: { kind: 'agent', agentId },
      text: '',
      attachments: [],
      replyToMessageId: null,
      createdAt: handoffs[0]?.createdAt ?? new Date().toISOString(),
    };
  };

  const delegationTree = (rootMessageId: string): DelegationTree | null => {
    // Holds results and decisions too; `isHandoff` takes them out before nodes are made.
    const under = messagesUnder(state, rootMessageId);
    const request = requestOf(rootMessageId, under);
    if (request === null) return null;
    const nodes = [request, ...under.filter(isHandoff)].flatMap((message) => {
      const parentDeliveryId = journal.parentOf(message)?.delivery.id ?? null;
      const depth = message.delegation?.depth ?? 0;
      return state.mailOf(message.id).map(({ delivery }) => ({ delivery, parentDeliveryId, depth, text: message.text }));
    });
    return { request, nodes };
  };

  // Walks from the delivery down through the parent ids. With lead → ben → dan, ben's subtree is
  // ben and dan. Decisions that came back to an agent in the subtree are added at the end, since
  // they are not nodes of the tree. Empty for an unknown delivery.
  const delegationSubtree = (deliveryId: string): StoredDelivery[] => {
    const mail = state.mail(deliveryId);
    const rootMessageId = mail?.message.delegation?.rootMessageId ?? mail?.message.id;
    const tree = rootMessageId === undefined ? null : delegationTree(rootMessageId);
    if (mail === null || tree === null) return [];
    // A result or decision has no node, so it stands alone, with nothing below it.
    if (!tree.nodes.some(({ delivery }) => delivery.id === deliveryId)) return isHandoff(mail.message) ? [] : [mail.delivery];
    // Request deliveries are grouped under null, which the walk never looks up because it goes by
    // delivery ids.
    const children = Map.groupBy(tree.nodes, ({ parentDeliveryId }) => parentDeliveryId);
    const found = [mail.delivery];
    // Grows while it is walked: every delivery brings its own handoffs.
    for (const { id } of found) found.push(...(children.get(id) ?? []).map(({ delivery }) => delivery));
    // Decisions name the message they continue, not a delivery, so they are matched by message id.
    const messageIds = new Set(found.map(({ messageId }) => messageId));
    const continuations = messagesUnder(state, tree.request.id).filter(
      ({ delegationApprovalResult, delegation }) =>
        delegationApprovalResult !== undefined && delegation !== undefined && messageIds.has(delegation.parentMessageId),
    );
    return [...found, ...continuations.flatMap(({ id }) => state.mailOf(id).map(({ delivery }) => delivery))];
  };

  // `rowid` settles the order of events with the same time, as the refusals of one message have.
  const readEvents = (rootMessageId: string): { id: string; event: DelegationEvent }[] =>
    state.database.connection
      .rows('SELECT * FROM delegation_events WHERE root_message_id = ? ORDER BY created_at, rowid', rootMessageId)
      .map((row) => ({ id: requiredStringColumn(row, 'event_id'), event: eventFromRow(row) }));

  const shownTree = (tree: DelegationTree, agentName: (agentId: string) => string): ShownDelegationTree => {
    const { request } = tree;
    const events = readEvents(request.id);
    // Takes the latest matching event, so a delivery that started twice shows its second start.
    // Null when the journal has no such event, which also happens once it is past its retention.
    const timeOf = (deliveryId: string, kinds: readonly string[]): string | null =>
      events.findLast(({ event }) => event.deliveryId === deliveryId && kinds.includes(event.kind))?.event.createdAt ?? null;
    const sent = tree.nodes.map(
      ({ delivery, parentDeliveryId, depth, text }): DelegationNode => ({
        deliveryId: delivery.id,
        parentDeliveryId,
        depth,
        agentId: delivery.recipientAgentId,
        agentName: agentName(delivery.recipientAgentId),
        status: delivery.status,
        task: cutText(text, DELEGATION_TASK_TEXT),
        enqueuedAt: delivery.createdAt,
        startedAt: timeOf(delivery.id, ['started']),
        endedAt: timeOf(delivery.id, ['ended', 'cancelled']),
        error: delivery.error,
        refusedReason: null,
      }),
    );
    // A parent that is null or not in the tree counts as depth 0, which puts the refused handoff
    // at depth 1.
    const depthOf = (deliveryId: string | null): number =>
      tree.nodes.find(({ delivery }) => delivery.id === deliveryId)?.depth ?? 0;
    // The event's own id serves as `deliveryId`, since no delivery exists. The depth is capped: a
    // handoff refused below a parent at the limit would stand one level too deep, so it is shown
    // at the limit.
    const refused = events.flatMap(({ id, event }) =>
      event.kind === 'refused'
        ? {
            ...notSent(event.agentId, agentName(event.agentId), event.createdAt),
            deliveryId: id,
            parentDeliveryId: event.parentDeliveryId,
            depth: Math.min(depthOf(event.parentDeliveryId) + 1, DELEGATION_DEPTH_LIMIT),
            status: 'refused' as const,
            refusedReason: event.reason,
          }
        : [],
    );
    // Requests that were sent are left out because their deliveries are already among the nodes;
    // the others would otherwise not show at all.
    const asked = budget
      .list({ rootMessageId: request.id })
      .filter(({ status }) => status !== 'sent')
      .flatMap((one) => askedNodes(one, journal.deliveryTo(one.parentMessageId, one.agentId), agentName));
    return {
      rootMessageId: request.id,
      request: request.text,
      enqueuedAt: request.createdAt,
      nodes: [...sent, ...refused, ...asked],
    };
  };

  return {
    delegationTree,
    delegationSubtree,

    shownDelegationTree: (of, agentName) => {
      const message = 'rootMessageId' in of ? null : state.mail(of.deliveryId)?.message;
      // A delivery leads to its root through its message; a message without a delegation is the
      // root itself. An unknown delivery leaves this undefined, and the result is null.
      const rootMessageId = 'rootMessageId' in of ? of.rootMessageId : (message?.delegation?.rootMessageId ?? message?.id);
      const tree = rootMessageId === undefined ? null : delegationTree(rootMessageId);
      return tree && shownTree(tree, agentName);
    },

    // The event's agent is the recipient that was refused; the sender serves to find the parent
    // delivery.
    recordDelegationRefusal: (delegation, senderId, recipientIds, reason) => {
      const { rootMessageId, parentMessageId } = delegation;
      const parentDeliveryId = journal.deliveryTo(parentMessageId, senderId)?.delivery.id ?? null;
      // Taken once, so that all recipients of one message share the same time.
      const createdAt = new Date().toISOString();
      for (const agentId of recipientIds) {
        recordDelegationEvent(state.database.connection, {
          rootMessageId,
          deliveryId: null,
          parentDeliveryId,
          agentId,
          kind: 'refused',
          reason,
          createdAt,
        });
      }
      // Once after the loop, so that observers hear of one change and not of one for each
      // recipient.
      journal.notify(rootMessageId);
    },
  };
};

/**
 * The fields that a node without a delivery has in common. Callers spread it first and then set
 * their own values over it, such as `refusedReason` or `task`.
 */
const notSent = (agentId: string, agentName: string, enqueuedAt: string) => ({
  agentId,
  agentName,
  task: '',
  enqueuedAt,
  startedAt: null,
  endedAt: null,
  error: null,
  refusedReason: null,
});

/** One node for each recipient that a person has not allowed. */
const askedNodes = (
  { requestId, agentId, status, approval, createdAt }: DelegationBudgetRequest,
  parent: Mail | null,
  agentName: (agentId: string) => string,
): DelegationNode[] =>
  approval.recipients.map((recipient, index) => ({
    ...notSent(recipient.agentId, agentName(recipient.agentId), createdAt),
    deliveryId: approvalDeliveryId(requestId, index),
    parentDeliveryId: parent?.delivery.id ?? null,
    depth: approval.depth,
    status: status === 'pending' || status === 'committing' ? 'pending' : 'not-sent',
    task: cutText(approval.text, DELEGATION_TASK_TEXT),
    approvalRequestId: requestId,
    senderAgentId: agentId,
    ...((status === 'declined' || status === 'cancelled' || status === 'failed') && { pendingOutcome: status }),
    ...(approval.failureName !== undefined && { error: approval.failureName }),
  }));

/**
 * Made from the position in `approval.recipients`, as in "approval:r1:0" for the first one, so the
 * order of the recipients must not change while a request is shown. The prefix sets it apart from
 * the id of a real delivery.
 */
export const approvalDeliveryId = (requestId: string, recipient: number): string => `approval:${requestId}:${recipient}`;
