/** What became of a request whose work agents handed on to each other. */
import {
  anyText,
  boolean,
  filled,
  identifier,
  integer,
  list,
  literal,
  nullable,
  oneOf,
  optional,
  type Predicate,
  type Rule,
  record,
  type TypeOf,
  text,
  time,
} from './decoder-kit.ts';
import { DELEGATION_DEPTH_LIMIT } from './ipc-approvals.ts';
import { QUEUE_DELIVERY_STATUSES } from './queue.ts';

export const DELEGATION_TASK_TEXT = 120;

const node = record({
  /** While a handoff waits for a person: "approval:", the request id, a colon and the recipient's place. */
  deliveryId: filled(256),
  /** Null for the request's own deliveries. */
  parentDeliveryId: nullable(identifier),
  depth: integer(0, DELEGATION_DEPTH_LIMIT),
  agentId: identifier,
  agentName: anyText,
  status: oneOf([...QUEUE_DELIVERY_STATUSES, 'refused', 'pending', 'not-sent']),
  task: text(DELEGATION_TASK_TEXT),
  /** Empty where nothing tells it. */
  enqueuedAt: time,
  startedAt: nullable(time),
  endedAt: nullable(time),
  error: nullable(anyText),
  refusedReason: nullable(oneOf(['depth', 'budget'])),
  approvalRequestId: optional(identifier),
  senderAgentId: optional(identifier),
  /** How the approval of a handoff ended that was not sent. */
  pendingOutcome: optional(oneOf(['declined', 'cancelled', 'failed'])),
  paused: optional(boolean),
  pausedBy: optional(literal('group-limit')),
});
export interface DelegationNode extends TypeOf<typeof node> {}
export const isDelegationNode: Predicate<DelegationNode> = node.is;

const tree = record({
  rootMessageId: identifier,
  request: anyText,
  enqueuedAt: time,
  /** In the order in which the work was sent. */
  nodes: list(node as Rule<DelegationNode>),
});
export interface DelegationTree extends TypeOf<typeof tree> {}
export const delegationTree: Rule<DelegationTree> = tree;
