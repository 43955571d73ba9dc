import { type ParentProps, Show } from 'solid-js';
import { useServers } from './features/servers/servers-context.tsx';
import { nestedProviders } from './nested-providers.tsx';

/**
 * What belongs to one server. It is thrown away whole when the window shows another one, and lives through a lost connection.
 * The order is that of their needs:
 *
 * ConversationController, Presence, DirectMessages, Agents, Channels, Providers, Turns, AgentTasks, AgentThreads, Conversation,
 * BrowserTabs, Sidebar, Projects, Navigation, ServerSelection, AgentActions, ServerScope
 */
const ScopedProviders = nestedProviders([]);

export const ServerScopeBoundary = (props: ParentProps) => {
  const { activeServerId } = useServers();
  return (
    <Show when={activeServerId()} keyed>
      {/* Only a function with a parameter makes everything anew for each server. */}
      {(_serverId) => <ScopedProviders>{props.children}</ScopedProviders>}
    </Show>
  );
};
