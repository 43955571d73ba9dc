import { type ParentProps, Show } from 'solid-js';
import { AgentActionsProvider } from './features/agents/agent-actions-context.tsx';
import { KeptAgentProvider } from './features/agents/setup/kept-agent-context.ts';
import { AgentEventsProvider } from './features/conversation/agent-events-context.tsx';
import { AgentSounds } from './features/conversation/agent-sounds.ts';
import { AnswersLive } from './features/conversation/answers-live.tsx';
import { ConversationProvider } from './features/conversation/conversation-context.tsx';
import { TurnsProvider } from './features/conversation/turns-context.tsx';
import { useServers } from './features/servers/servers-context.tsx';
import { AgentStatesProvider } from './features/sidebar/agent-states-context.tsx';
import { SidebarProvider } from './features/sidebar/sidebar-context.tsx';
import { AgentThreadsProvider } from './features/workspace/agent-threads-context.tsx';
import { AgentsProvider } from './features/workspace/agents-context.tsx';
import { ChatsProvider } from './features/workspace/chats/chats-context.tsx';
import { OpenedChatProvider } from './features/workspace/chats/opened-chat-context.tsx';
import { NavigationProvider } from './features/workspace/navigation-context.tsx';
import { OpenedNotifications } from './features/workspace/opened-notifications.ts';
import { PresenceProvider } from './features/workspace/presence-context.tsx';
import { SpacesProvider } from './features/workspace/spaces-context.tsx';
import { AgentTasksProvider } from './features/workspace/threads/agent-tasks-context.tsx';
import { nestedProviders } from './nested-providers.tsx';

/** What stands in it is thrown away whole when the window shows another server, and lives through a lost connection. */
export const ServerScopeBoundary = (props: ParentProps) => {
  const { activeServerId } = useServers();
  return (
    <Show when={activeServerId()} keyed>
      {/* Only a function with a parameter makes everything anew for each server. */}
      {(_serverId) => props.children}
    </Show>
  );
};

/**
 * What belongs to one server, in the order of its needs:
 *
 * AgentEvents, Spaces, Presence, DirectMessages, Agents, Channels, Providers, Turns, AgentTasks, AgentThreads, Conversation,
 * AgentStates, BrowserTabs, Sidebar, Projects, Navigation, ServerSelection, AgentActions
 */
const ScopedProviders = nestedProviders([
  AgentEventsProvider,
  SpacesProvider,
  PresenceProvider,
  OpenedChatProvider,
  AgentsProvider,
  KeptAgentProvider,
  TurnsProvider,
  AgentTasksProvider,
  AgentThreadsProvider,
  ConversationProvider,
  AgentStatesProvider,
  ChatsProvider,
  SidebarProvider,
  NavigationProvider,
  AgentActionsProvider,
]);

export const ServerScope = (props: ParentProps) => (
  <ServerScopeBoundary>
    <ScopedProviders>
      <AgentSounds />
      <OpenedNotifications />
      <AnswersLive />
      {props.children}
    </ScopedProviders>
  </ServerScopeBoundary>
);
