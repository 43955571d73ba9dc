/** What a window that shows one space may see of the whole server. */
import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { AgentRuntimeSnapshot } from '@tevu/contracts/runtime-snapshot';
import type { SidebarLayoutSnapshot } from '@tevu/contracts/sidebar-layout';
import type { ResourceScope } from '../resource-scope.ts';
import { withoutChats } from './layout-actions.ts';

type Scope = Pick<ResourceScope, 'context' | 'owns' | 'resourceIds'>;

/** Null for the space that keeps the layout from before there were spaces. */
export const spaceLayoutKey = (scope: Scope): string | null =>
  scope.owns('sidebar-layout', 'legacy') ? null : scope.context.spaceId;

/** All sections stay, also those that hold chats of other spaces only. */
export const visibleSidebarLayout = (layout: SidebarLayoutSnapshot, scope: Scope): SidebarLayoutSnapshot => {
  const chats = scope.resourceIds('agent').union(scope.resourceIds('channel'));
  return withoutChats(layout, (id) => !chats.has(id));
};

export const visibleRuntimeSnapshot = (snapshot: AgentRuntimeSnapshot, scope: Scope): AgentRuntimeSnapshot => {
  const agents = scope.resourceIds('agent');
  const ofAgent = ({ agentId }: { readonly agentId: string }) => agents.has(agentId);
  const ofThread = (row: { readonly agentId: string; readonly threadId: string }) =>
    ofAgent(row) && scope.owns('thread', row.threadId);
  const { pendingDelegationApprovals, backgroundWork, usageLimits, contextStates, threadContextStates } = snapshot;
  return {
    ...snapshot,
    agents: snapshot.agents.filter(({ id }) => agents.has(id)),
    activeTurns: snapshot.activeTurns.filter(ofThread),
    work: snapshot.work.filter(ofAgent),
    latestMessages: snapshot.latestMessages.filter(ofAgent),
    pendingPrompts: snapshot.pendingPrompts.filter(ofThread),
    pendingApprovals: snapshot.pendingApprovals.filter(ofThread),
    pendingBrowserTakeovers: snapshot.pendingBrowserTakeovers.filter(ofThread),
    failedTurns: snapshot.failedTurns.filter(ofAgent),
    ...(pendingDelegationApprovals && { pendingDelegationApprovals: pendingDelegationApprovals.filter(ofThread) }),
    ...(backgroundWork && { backgroundWork: backgroundWork.filter(ofThread) }),
    ...(usageLimits && { usageLimits: usageLimits.filter(ofAgent) }),
    ...(contextStates && { contextStates: contextStates.filter(ofThread) }),
    ...(threadContextStates && { threadContextStates: threadContextStates.filter(ofThread) }),
  };
};

/** The part of an event that says whose it is. */
const subjectOf = (event: AgentEvent): object => {
  if ('snapshot' in event) return event.snapshot;
  if ('page' in event) return event.page;
  if ('approval' in event) return event.approval;
  return 'request' in event ? event.request : event;
};

/** A pin belongs to a chat: an agent's, a channel's or, after a mark, that of an agent's task. */
const chatOfPin = (ownerId: string): string => ownerId.split(':thread:')[0] ?? ownerId;

/** Null when nothing of the event is for this space. What names no agent and no channel is for all. */
export const visibleProjectEvent = (event: AgentEvent, scope: Scope): AgentEvent | null => {
  switch (event.type) {
    case 'runtime-snapshot':
      return { ...event, snapshot: visibleRuntimeSnapshot(event.snapshot, scope) };
    case 'sidebar-layout-changed':
      return { ...event, layout: visibleSidebarLayout(event.layout, scope) };
    case 'agents-changed': {
      const agents = scope.resourceIds('agent');
      return { ...event, agents: event.agents.filter(({ id }) => agents.has(id)) };
    }
    case 'hidden-agents-changed':
      return { ...event, agents: event.agents.filter(({ agentId }) => scope.owns('agent', agentId)) };
    case 'message-pins-changed': {
      const chatId = chatOfPin(event.ownerId);
      return scope.owns('agent', chatId) || scope.owns('channel', chatId) ? event : null;
    }
    default: {
      const subject = subjectOf(event);
      const isForeign =
        ('agentId' in subject && typeof subject.agentId === 'string' && !scope.owns('agent', subject.agentId)) ||
        ('channelId' in subject && typeof subject.channelId === 'string' && !scope.owns('channel', subject.channelId)) ||
        ('workflowId' in subject && typeof subject.workflowId === 'string' && !scope.owns('workflow', subject.workflowId));
      return isForeign ? null : event;
    }
  }
};
