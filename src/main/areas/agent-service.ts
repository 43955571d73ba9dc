import { join } from 'node:path';
import { LOCAL_SERVER_ID } from '@tevu/contracts/servers';
import { Effect } from 'effect';
import { type AgentService, createAgentService } from '../../backend/agent-service/agent-service.ts';
import { runCauseEffect } from '../../backend/effect-boundary.ts';
import { readSetupState } from '../../backend/setup-state.ts';
import type { Application } from '../application.ts';
import { agentAdminHandlers } from '../ipc/agent-admin-handlers.ts';
import { agentChatHandlers } from '../ipc/agent-chat-handlers.ts';
import { agentHandlers } from '../ipc/agent-handlers.ts';
import { agentMessageHandlers, delegationHandlers } from '../ipc/agent-message-handlers.ts';

export const buildAgentService = ({ folders, services }: Application): AgentService => {
  const { providers } = services;
  return createAgentService({
    agents: services.agents,
    attention: services.attention,
    conversations: services.conversations,
    database: services.database,
    delegations: services.delegationApprovals,
    events: services.agentEvents,
    layouts: services.sidebarLayouts,
    mailbox: services.mailbox,
    preferences: services.preferences,
    preferredRuntime: readSetupState(join(folders.userData, 'setup.json')).pipe(
      Effect.map(({ preferredProvider, preferredModel }) => ({
        provider: preferredProvider ?? providers.runtime.preferredProvider(),
        model: preferredModel,
      })),
    ),
    providers: providers.runtime,
    queue: services.queueControls,
    runtimeSnapshot: () => { throw new Error('todo'); },
    startProviders: providers.start,
    turns: services.turns,
  });
};

export const registerAgentService = (application: Application): void => {
  const { door, services, whenStarted } = application;
  door.register('agent', {
    ...agentHandlers(application),
    ...agentChatHandlers(application),
    ...agentMessageHandlers(application),
  });
  door.register('agentAdmin', agentAdminHandlers(application));
  door.register('delegation', delegationHandlers(application));
  whenStarted(() => runCauseEffect(services.agentService.start));
};
