import type { AgentAvatarRequest, AgentUpdateRequest } from '@tevu/contracts/agent-requests';
import type { AgentModelOption, AgentSummary, HiddenAgent } from '@tevu/contracts/agents';
import type { AgentStatus } from '@tevu/contracts/provider-status';
import { useText } from '@tevu/ui/text.tsx';
import { batch, createEffect, createMemo, createSignal, on, untrack } from 'solid-js';
import { tracked } from '../../analytics/tracked.ts';
import { agentsPort } from '../../ports.ts';
import { createScopeGuard } from '../../scope-guard.ts';
import { createSimpleContext } from '../../simple-context.tsx';
import { useAgentEvents } from '../conversation/agent-events-context.tsx';
import { agentChat } from '../conversation/model/chat-target.ts';
import { useUiErrors } from '../conversation/ui-errors-context.tsx';
import { useServers } from '../servers/servers-context.tsx';
import { usePlatform } from '../window/platform-context.tsx';
import { createAgentRoster } from './agent-roster.ts';
import { useOpenedChat } from './chats/opened-chat-context.tsx';
import { useLayout } from './layout-context.tsx';
import { createPaneArrangement } from './panes/pane-arrangement.ts';
import { createSpaceRead } from './space-read.ts';
import { useSpaces } from './spaces-context.tsx';
import { useWindowPage } from './window-page-context.tsx';

/** Opens an agent's settings, at one of its routines if that is named. */
export interface AgentSettingsRequest {
  readonly agentId: string;
  readonly nonce: number;
  readonly routine?: 'new' | { readonly routineId: string; readonly name: string };
}

/** One pass through the making of an agent. */
export interface AgentSetup {
  /** The section of the sidebar that asked; the agent goes there. */
  readonly sectionId: string | null;
}

/** What is known of an agent before it is there. */
export interface AgentBeingMade extends Pick<AgentSummary, 'avatarHue' | 'avatarSeed' | 'name'> {}

/** The agents of the shown space, which of them is open, and what they can run on. */
const agents = createSimpleContext({
  name: 'Agents',
  init: () => {
    const { t } = useText();
    const { chatWindow } = usePlatform();
    const { appendUiError } = useUiErrors();
    const { onAgentEvent } = useAgentEvents();
    const { showAgents } = useWindowPage();
    const { setDrawerOpen } = useLayout();
    const spaces = useSpaces();
    const { openedChat, setOpenedChat } = useOpenedChat();
    const { activeServer, activeServerId } = useServers();
    const serverId = activeServerId()!;
    const isCurrent = createScopeGuard();
    const port = () => agentsPort().agent;

    // The roster.
    const roster = createAgentRoster();
    const [settledRevision, setSettledRevision] = createSignal<number | null>(null);
    const [agentListUnreachable, setUnreachable] = createSignal(false);
    const [agentSetup, setAgentSetup] = createSignal<AgentSetup | null>(null);
    const [creatingAgent, setCreatingAgent] = createSignal(false);
    const [agentBeingMade, setAgentBeingMade] = createSignal<AgentBeingMade | null>(null);

    createEffect(on(spaces.spaceRevision, () => creatingAgent() || setAgentSetup(null), { defer: true }));
    const openAgentSetup = ({ sectionId = null }: Partial<AgentSetup> = {}): void => {
      setDrawerOpen(false);
      showAgents();
      setOpenedChat(null);
      setAgentSetup((open) => open ?? { sectionId });
    };
    const applyStoredAgents = (summaries: readonly AgentSummary[]): void =>
      batch(() => {
        roster.replace(summaries);
        setSettledRevision(spaces.spaceRevision());
        setUnreachable(false);
        if (summaries.length === 0 && chatWindow === null) openAgentSetup();
      });
    const agentRead = createSpaceRead(spaces, {
      read: () => port().listAgents(serverId),
      apply: applyStoredAgents,
      failed: () => setUnreachable(true),
    });
    onAgentEvent('agents-changed', ({ agents: summaries }) => {
      // A list of the space before can be on its way still; the one of this space follows it.
      if (summaries.every(({ id }) => spaces.inSpace('agent', id))) agentRead.takes(() => applyStoredAgents(summaries));
    });
    createEffect(
      on(spaces.spaceScope, (scope) => {
        // An agent came from another space, or left for one.
        const isMissing = Object.entries(scope?.agents ?? {}).some(
          ([id, owner]) => (owner === scope?.spaceId) !== roster.has(id),
        );
        if (isMissing && agentListSettled()) void agentRead.reload();
      }),
    );
    const agentListSettled = (): boolean => spaces.spaceScope() !== null && settledRevision() === spaces.spaceRevision();
    /** Agents of another space are never on the screen, not even while the next ones come. */
    const agentList = createMemo(() => (agentListSettled() ? roster.agents() : []));

    // Agents that the person does not want to see.
    const [userHiddenAgents, setUserHiddenAgents] = createSignal<readonly HiddenAgent[]>([]);
    const hiddenRead = createSpaceRead(spaces, {
      read: () => port().listHiddenAgents(serverId),
      apply: ({ agents: hidden }) => setUserHiddenAgents(hidden),
    });
    onAgentEvent('hidden-agents-changed', ({ agents: hidden }) => hiddenRead.takes(() => setUserHiddenAgents(hidden)));
    const userHiddenAgentIds = createMemo(() => new Set(userHiddenAgents().map(({ agentId }) => agentId)));

    // What they run on.
    const [agentStatus, setAgentStatus] = createSignal<AgentStatus | null>(null);
    const [modelOptions, setModelOptions] = createSignal<readonly AgentModelOption[] | null>(null);
    const readModels = (): Promise<unknown> =>
      port()
        .listModels(serverId)
        .then(
          (models) => isCurrent() && setModelOptions(models),
          () => {},
        );
    onAgentEvent('status', ({ status }) => {
      setAgentStatus(status);
      // Models come and go with their providers.
      void readModels();
    });
    port()
      .getStatus(serverId)
      .then(
        (status) => isCurrent() && setAgentStatus((newer) => newer ?? status),
        () => {},
      );
    void readModels();

    // The open chats.
    const panes = createPaneArrangement(() => {
      const scope = chatWindow === null ? spaces.spaceScope() : null;
      return scope && [scope.serverId, scope.spaceId].filter(Boolean).join(':');
    });
    /** A choice that came before the window knew its space. */
    let awaited: string | null = null;
    const setActiveAgentId = (agentId: string | null): void => {
      if (chatWindow !== null) return;
      if (spaces.spaceScope() === null) awaited = agentId;
      else if (agentId === null) panes.clear();
      else panes.showAgent(agentId);
    };
    createEffect(
      on(agentListSettled, (isSettled) => {
        if (!isSettled || awaited === null) return;
        if (roster.find(awaited)) panes.showAgent(awaited);
        awaited = null;
      }),
    );
    createEffect(() => {
      if (!agentListSettled()) return;
      const present = new Set(agentList().map(({ id }) => id));
      panes.keepOnly((agentId) => present.has(agentId));
    });
    const activeAgentId = (): string | null => (chatWindow === null ? panes.focusedAgentId() : chatWindow.agentId);
    const [settingsRequest, setSettingsRequest] = createSignal<AgentSettingsRequest | null>(null);

    /** What may be told of an agent; null for an unknown one. */
    const analyticsAgentProperties = (agentId: string) => {
      const agent = untrack(() => roster.find(agentId));
      if (!agent) return null;
      const { provider, model, reasoningEffort } = agent;
      return { provider, model, reasoning_effort: reasoningEffort, server_kind: untrack(activeServer)?.kind ?? 'unknown' };
    };
    /** The failure stands in the agent's chat, on the server where it happened, and reaches the caller too. */
    const edit = async (
      agentId: string,
      answer: Promise<AgentSummary>,
      fallback: 'settingsFailed' | 'avatarFailed',
      changedFields: readonly string[],
    ) => {
      try {
        const summary = await tracked(answer, {
          event: 'agent_action',
          properties: { action: 'update', changed_fields: changedFields, ...analyticsAgentProperties(agentId) },
          failureCode: fallback === 'avatarFailed' ? 'avatar_update_failed' : 'update_failed',
        });
        if (isCurrent()) roster.take(summary);
      } catch (failure) {
        appendUiError(agentChat(serverId, agentId), failure, t(`agent.error.${fallback}`));
        throw failure;
      }
    };

    return {
      analyticsAgentProperties,
      /** In the order of the host, without those whose deletion can still be undone. */
      agentList,
      agentOf: (agentId: string | null | undefined) => agentList().find(({ id }) => id === agentId),
      /** The agents of the shown space are known, even if there are none. */
      agentListSettled,
      agentListUnreachable,
      reloadAgents: agentRead.reload,
      /** An agent that an answer brought: a new one, or its newest record. */
      takeAgent: (summary: AgentSummary): void => agentRead.takes(() => roster.take(summary)),
      /** For a deletion that can be undone: the answer puts the agent back in its place. Null for an unknown agent. */
      hideAgent: (agentId: string): (() => void) | null => {
        const putBack = roster.hide(agentId);
        return putBack && (() => putBack(spaces.inSpace('agent', agentId)));
      },

      userHiddenAgents,
      userHiddenAgentIds,
      setAgentHidden: async (agentId: string, hidden: boolean): Promise<void> => {
        const answer = await port().setAgentHidden({ agentId, hidden }, serverId);
        if (isCurrent()) hiddenRead.takes(() => setUserHiddenAgents(answer.agents));
      },

      agentStatus,
      setAgentStatus,
      /** Null before they were read. */
      modelOptions,
      setModelOptions,

      activeAgentId,
      setActiveAgentId,
      /** Undefined while the window shows a conversation with a person. */
      activeAgent: () => (openedChat()?.kind === 'person' ? undefined : agentList().find(({ id }) => id === activeAgentId())),
      /** Which chats stand side by side. The active agent is the one in the focused pane. */
      panes,
      settingsRequest,
      setSettingsRequest,

      updateAgent: (agentId: string, changes: Omit<AgentUpdateRequest, 'agentId'>): Promise<void> =>
        edit(agentId, port().updateAgent({ agentId, ...changes }, serverId), 'settingsFailed', Object.keys(changes)),
      setAgentAvatar: (agentId: string, image: AgentAvatarRequest['image']): Promise<void> =>
        edit(agentId, port().setAvatar({ agentId, image }, serverId), 'avatarFailed', ['avatar']),

      /** A new object for each pass; null while no agent is being made. */
      agentSetup,
      /** A pass that is under way goes on. */
      openAgentSetup,
      closeAgentSetup: () => setAgentSetup(null),
      /** The new agent is on its way: nothing else can be opened meanwhile. */
      creatingAgent,
      setCreatingAgent,
      /** As far as the person has got with it; null while no agent is being made. */
      agentBeingMade,
      setAgentBeingMade,
    };
  },
});
export const AgentsProvider = agents.provider;
export const useAgents = agents.use;
