import { join } from 'node:path';
import { isDeepStrictEqual } from 'node:util';
import { isProviderId } from '@tevu/contracts/agents';
import { Effect } from 'effect';
import { createAgentAdminSettings } from '../../backend/agent/roster/settings/agent-admin-settings.ts';
import { createAgentHostSettings } from '../../backend/agent/roster/settings/agent-host-settings.ts';
import { createAgentSessionSettings } from '../../backend/agent/roster/settings/agent-session-settings.ts';
import { type AgentService, createAgentService } from '../../backend/agent/service/agent-service.ts';
import { type AgentSteps, agentSteps } from '../../backend/agent/service/agent-steps.ts';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { readSetupState } from '../../backend/core/setup-state.ts';
import type { Application, Builders } from '../application.ts';
import { agentAdminHandlers } from '../ipc/agent-admin-handlers.ts';
import { agentChatHandlers } from '../ipc/agent-chat-handlers.ts';
import { AgentEventForwarder } from '../ipc/agent-event-forwarder.ts';
import { agentHandlers } from '../ipc/agent-handlers.ts';
import { agentMessageHandlers, delegationHandlers } from '../ipc/agent-message-handlers.ts';
import { agentTaskHandlers } from '../ipc/agent-task-handlers.ts';
import { ChatEvents } from '../ipc/page-agent-events.ts';
import { serveAgentAdministration } from '../team-api/routes/agent-administration.ts';
import { serveAgents } from '../team-api/routes/agents.ts';
import { serveChats } from '../team-api/routes/chats.ts';

const create = ({ folders, services }: Application): AgentService => {
  const { runtime, start } = services.providers;
  const preferredRuntime = readSetupState(join(folders.userData, 'setup.json')).pipe(
    Effect.map(({ preferredProvider, preferredModel }) => ({
      provider: preferredProvider ?? runtime.preferredProvider(),
      model: preferredModel,
    })),
    Effect.orElseSucceed(() => ({ provider: runtime.preferredProvider(), model: null })),
  );
  return createAgentService({
    agents: services.agents,
    attention: services.attention,
    backgroundWork: services.backgroundWork,
    contextStates: services.contextStates,
    conversations: services.conversations,
    database: services.database,
    delegations: services.delegationApprovals,
    events: services.agentEvents,
    layouts: services.sidebarLayouts,
    mailbox: services.mailbox,
    preferences: services.preferences,
    preferredRuntime,
    providers: runtime,
    queue: services.queueControls,
    steps: services.agentSteps,
    startProviders: start,
    tasks: services.tasks,
    threads: services.agentThreads,
    turns: services.turns,
    usageLimits: services.usageLimits,
  });
};

/** Settings of one agent that act on the computer on which it runs. */
const createSettings = ({ services }: Application) => {
  const { agentService: agents, conversations, preferences, providers } = services;
  return {
    admin: createAgentAdminSettings({ agents, approvalAutomation: preferences.approvalAutomation }),
    host: createAgentHostSettings({ agents, ...preferences }),
    session: createAgentSessionSettings({
      agents: services.agents.store,
      clientForAgent: (agent) => providers.runtime.clientForAgent(agent),
      openSession: ({ provider, threadId }) =>
        (threadId !== null &&
          isProviderId(provider) &&
          conversations.sessions.activeProviderSession(threadId, provider)?.externalSessionId) ||
        null,
    }),
  };
};
type AgentSettings = ReturnType<typeof createSettings>;

/** Every window follows its agents, in the order in which things happen to them. */
const forwardEvents = ({ events, pages, services }: Application): void => {
  const { agentEvents, agents, agentService, conversations, shownSpaces, sidebarLayouts } = services;
  const chats = new ChatEvents((snapshot) => conversations.runtime.knownBefore(snapshot));
  const forwarder = new AgentEventForwarder({ events, pages, shownSpaces, chats });
  agentEvents.subscribe((event) => forwarder.forward(event));
  sidebarLayouts.subscribe((layoutKey, layout) => forwarder.forwardLayout(layoutKey, layout));

  let hidden = agents.store.hiddenAgents();
  agents.store.subscribe((list) => {
    const before = hidden;
    hidden = agents.store.hiddenAgents();
    if (!isDeepStrictEqual(hidden, before)) agentEvents.emit({ type: 'hidden-agents-changed', agents: hidden });
    agentEvents.emit({ type: 'agents-changed', agents: [...list] });
  });

  shownSpaces.subscribe(() =>
    forwarder.replay((scope) => {
      const list = agents.store.list();
      const open = list.find(({ id, threadId }) => threadId !== null && scope.owns('agent', id));
      const chat = open && conversations.queries.readConversationPage(open.id, open.threadId, { type: 'latest' }, 1);
      return [
        { type: 'agents-changed', agents: [...list] },
        { type: 'runtime-snapshot', snapshot: agentService.getRuntimeSnapshot() },
        { type: 'hidden-agents-changed', agents: hidden },
        { type: 'sidebar-layout-changed', layout: sidebarLayouts.forScope(scope).snapshot },
        ...(chat ? [{ type: 'conversation-invalidated', agentId: chat.agentId, revision: chat.revision } as const] : []),
      ];
    }),
  );
};

declare module '../application.ts' {
  interface Services {
    readonly agentService: AgentService;
    readonly agentSettings: AgentSettings;
    readonly agentSteps: AgentSteps;
  }
}

export const builders = { agentService: create, agentSettings: createSettings, agentSteps } satisfies Builders;

export const register = (application: Application): void => {
  const { api, door, services, whenStarted } = application;
  forwardEvents(application);
  door.register('agent', {
    ...agentHandlers(application),
    ...agentChatHandlers(application),
    ...agentMessageHandlers(application),
    ...agentTaskHandlers(application),
  });
  door.register('agentAdmin', agentAdminHandlers(application));
  door.register('delegation', delegationHandlers(application));
  serveAgentAdministration(api, application);
  serveAgents(api, application);
  serveChats(api, application);
  whenStarted(() => Effect.runPromise(services.contextStates.load()));
  whenStarted(() => runCauseEffect(services.agentService.start));
};
