import { onMount } from 'solid-js';
import { createScopeGuard } from '../../scope-guard.ts';
import { createSimpleContext } from '../../simple-context.tsx';
import { useServers } from '../servers/servers-context.tsx';
import { useAgentTasks } from './threads/agent-tasks-context.tsx';
import { createAgentThreadTabs } from './threads/thread-tabs.ts';

/** The threads that stand as tabs in the agents' headers. */
const agentThreads = createSimpleContext({
  name: 'AgentThreads',
  init: () => {
    const port = useAgentTasks();
    const tabs = createAgentThreadTabs({ port, serverId: useServers().activeServerId()!, isCurrent: createScopeGuard() });
    onMount(() => {
      if (port.available()) void tabs.finishStoredDeletions();
    });
    return tabs;
  },
});
export const AgentThreadsProvider = agentThreads.provider;
export const useAgentThreads = agentThreads.use;
