import type { AgentQueueSnapshot } from '@tevu/contracts/queue';
import type { SidebarAgentState, SidebarWait } from '@tevu/ui/features/agent-state/agent-state.ts';
import type { ByKey, PendingApproval, PendingAttention, Turns } from '../conversation/turns.ts';

const changedFiles = ({ changes }: PendingApproval): string | undefined =>
  changes?.map(({ path }) => path.split(/[/\\]/).at(-1)).join(', ');

const waitOf = (request: PendingAttention | PendingApproval): SidebarWait | null => {
  if (!('type' in request)) return { reason: 'approval', detail: request.reason ?? request.command ?? changedFiles(request) };
  if (request.type === 'browser-takeover') return { reason: 'takeover' };
  // It is answered, and the host has not yet said so.
  return request.submitted ? null : { reason: 'question', detail: request.questions[0]?.question };
};

/** What each agent needs a person for. A question wins over a takeover, and that over what is to be allowed. */
export const agentWaits = ({
  pendingPrompts,
  approvals,
  delegationApprovals,
}: Pick<Turns, 'pendingPrompts' | 'approvals' | 'delegationApprovals'>): ReadonlyMap<string, SidebarWait> => {
  const questions = pendingPrompts.filter(({ type }) => type === 'prompt');
  const takeovers = pendingPrompts.filter(({ type }) => type === 'browser-takeover');
  const waits = new Map<string, SidebarWait>();
  for (const request of [...questions, ...takeovers, ...approvals]) {
    const wait = waitOf(request);
    if (wait && !waits.has(request.agentId)) waits.set(request.agentId, wait);
  }
  for (const { agentId } of delegationApprovals) if (!waits.has(agentId)) waits.set(agentId, { reason: 'approval' });
  return waits;
};

/** Messages that routines have sent to the agent, in the phase that matters most. */
const routineBadge = (
  queue: Pick<AgentQueueSnapshot, 'deliveries'> | undefined,
  failedTurn: string | undefined,
): Extract<SidebarAgentState, { kind: 'routine' }> | null => {
  const deliveries = queue?.deliveries.filter(({ sender }) => sender.kind === 'routine') ?? [];
  const phases = {
    running: deliveries.filter(({ status }) => status === 'starting' || status === 'running'),
    failed: deliveries.filter(({ status, turnId }) => status === 'failed' && failedTurn !== undefined && turnId === failedTurn),
    queued: deliveries.filter(({ status }) => status === 'queued'),
  };
  for (const phase of ['running', 'failed', 'queued'] as const) {
    if (phases[phase].length > 0) return { kind: 'routine', phase, count: phases[phase].length };
  }
  return null;
};

export interface AgentActivity extends Pick<Turns, 'activeTurns' | 'startingMessage' | 'queues' | 'failedTurns' | 'usageLimits'> {
  readonly waits: ReadonlyMap<string, SidebarWait>;
  readonly unreadReplies: ByKey<number>;
  readonly recentReplies: ByKey<true>;
  /** Agents that have helpers at work after their turn. */
  readonly withHelpers: ReadonlySet<string>;
}

/** What an agent is doing: first what a person must do, then what happens, then what has happened. */
export const sidebarAgentState = (agentId: string, activity: AgentActivity): SidebarAgentState | null => {
  const wait = activity.waits.get(agentId);
  if (wait) return { kind: 'waiting', ...wait };
  const failedTurn = activity.failedTurns[agentId];
  const routine = routineBadge(activity.queues[agentId], failedTurn);
  if (routine?.phase === 'running') return routine;
  const isWorking = (activity.activeTurns[agentId] ?? activity.startingMessage(agentId)) !== undefined;
  if (isWorking || activity.withHelpers.has(agentId)) return { kind: 'working' };
  const limit = activity.usageLimits[agentId];
  if (limit) return { kind: 'limited', resetsAt: limit.resetsAt };
  if (routine?.phase === 'failed') return routine;
  if (failedTurn !== undefined) return { kind: 'failed' };
  if (routine) return routine;
  const count = activity.unreadReplies[agentId];
  if (count) return { kind: 'unread', count };
  return activity.recentReplies[agentId] ? { kind: 'responded' } : null;
};
