/** The services between a message and its answer, and what each of them asks of the others. */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';

import { Effect } from 'effect';
import { AttentionRegistry } from '../../backend/agent/attention/attention-registry.ts';
import { promptTexts } from '../../backend/agent/prompts/prompt-texts.ts';
import type { StoredAgent } from '../../backend/agent/roster/stored-agent.ts';
import { ContextStates } from '../../backend/agent/runtime-snapshot/context-states.ts';
import { AgentEvents } from '../../backend/agent/service/agent-events.ts';
import { LinkRecoveries } from '../../backend/agent/service/link-recoveries.ts';
import type { TevuToolRouter } from '../../backend/agent/tools/tool-router.ts';
import { createTools } from '../../backend/agent/tools/tools.ts';
import { commandText } from '../../backend/agent/turn-steps/command-text.ts';
import { toolSteps } from '../../backend/agent/turn-steps/tool-steps.ts';
import { DeliveryRoutes } from '../../backend/agent/turns/delivery-routes.ts';
import { Turns } from '../../backend/agent/turns/turns.ts';
import { type Conversations, createConversations } from '../../backend/conversations/conversations.ts';
import { DelegationApprovals } from '../../backend/mailbox/delegation/approvals.ts';
import { createMailboxStore, type MailboxStore } from '../../backend/mailbox/mailbox-store.ts';
import { QueueControls } from '../../backend/mailbox/queue-controls.ts';
import { noTasks } from '../../backend/neighbours/agent-tasks.ts';
import { noCompaction } from '../../backend/neighbours/context-compaction.ts';
import { noRoutines } from '../../backend/neighbours/routines.ts';
import { workspaceAccessEnforced } from '../../backend/providers/clients/codex/codex-turn-settings.ts';
import { agentSpaceArchived } from '../../backend/spaces/ownership.ts';
import { localCapability } from '../../backend/spaces/principal.ts';
import type { Application } from '../application.ts';
import { sessionInstructionsFor } from './files.ts';

export const buildAgentEvents = (): AgentEvents => new AgentEvents();

export const buildLinkRecoveries = ({ services }: Application): LinkRecoveries =>
  new LinkRecoveries({ agents: services.agents.store, events: services.agentEvents, mailbox: services.mailbox });

export const buildContextStates = ({ folders, services, teardown }: Application): ContextStates => {
  const contextStates = new ContextStates({
    file: join(folders.userData, 'context-states.json'),
    sessions: services.conversations.sessions,
    changed: () => services.agentService.publishRuntimeSnapshot(),
  });
  teardown.push('stores', 'what is known of full chats', () => Effect.runPromise(contextStates.stop));
  return contextStates;
};

export const buildMailbox = ({ services, teardown }: Application): MailboxStore => {
  const mailbox = createMailboxStore({ database: services.database, files: services.files.attachments });
  const { emit } = services.agentEvents;
  mailbox.hooks.onDelegationChanged = (rootMessageId) => emit({ type: 'delegation-changed', rootMessageId });
  mailbox.hooks.onDelegationBudgetChanged = (request) => services.agentService.handoffChanged(request);
  mailbox.hooks.onEditLapsed = (agentId) => {
    services.conversations.sync.emitQueue(agentId);
    services.turns.drain.scheduleDrain(agentId);
  };
  teardown.push('stores', 'the mailbox', () => mailbox.dispose());
  return mailbox;
};

export const buildConversations = ({ services, teardown }: Application): Conversations => {
  const { agentEvents, agents, database, mailbox } = services;
  const conversations = createConversations({
    database,
    agents: agents.store,
    mailbox,
    hooks: {
      emit: agentEvents.emit,
      emitError: agentEvents.emitError,
      queueHold: () => null,
      linkRecoveries: (agentId, threadId) => services.linkRecoveries.of(agentId, threadId),
      routines: () => noRoutines,
    },
  });
  teardown.push('stores', 'the chats', () => conversations.dispose());
  return conversations;
};

export const buildQueueControls = ({ services }: Application): QueueControls =>
  new QueueControls({
    mailbox: services.mailbox,
    runningTurn: (agentId) => services.turns.controls.steerableTurn(agentId),
    publishQueue: (agentId) => services.conversations.sync.emitQueue(agentId),
    scheduleDrain: (agentId) => services.turns.drain.scheduleDrain(agentId),
    taskThreadId: () => null,
  });

export const buildDelegationApprovals = ({ services }: Application): DelegationApprovals => {
  const { agents, database, mailbox } = services;
  return new DelegationApprovals({
    database,
    mailbox,
    agentName: (agentId) => agents.store.get(agentId)?.name ?? null,
    prepareFile: (agentId, path) => services.generatedAttachments.prepareForAgent(agentId, path),
    onSent: ({ deliveries }) => {
      for (const { recipientAgentId, id } of deliveries) {
        services.conversations.sync.emitQueue(recipientAgentId);
        services.agentService.steerAgentMessage(recipientAgentId, id);
      }
    },
  });
};

export const buildAttention = ({ services }: Application): AttentionRegistry => {
  const { agentEvents, agents, conversations, files, preferences } = services;
  const { approvalAutomation, questionAutoPick } = preferences;
  const attention = new AttentionRegistry({
    conversations: conversations.runtime,
    routines: noRoutines,
    approvalMode: (agentId) => approvalAutomation.approvalMode(agentId),
    workspaceSandboxed: (agentId) => {
      const agent = agents.store.get(agentId);
      return agent !== null && workspaceAccessEnforced(agent);
    },
    pathWithinReach: (agentId, path) => files.agentFiles.pathWithinReach(agentId, path),
    commandText,
    questionAutoPick: () => questionAutoPick.get(),
    emit: agentEvents.emit,
    emitError: agentEvents.emitError,
    emitRuntimeSnapshot: () => services.agentService.publishRuntimeSnapshot(),
  });
  approvalAutomation.subscribe(() => attention.answerGrantedRequests());
  return attention;
};

/** The agents of the same space, and the agent itself. */
const teammatesIn =
  ({ agents, spaces }: Application['services']) =>
  (agentId: string): StoredAgent[] => {
    const ids = spaces.capture(localCapability, spaces.spaceOf('agent', agentId)).resourceIds('agent');
    return agents.store.list().filter(({ id }) => ids.has(id));
  };

export const buildTurns = ({ services, shutDown, teardown }: Application): Turns => {
  const {
    agentEvents,
    agents,
    attention,
    backgroundWork,
    conversations,
    database,
    mailbox,
    preferences,
    providers,
    stepDetails,
  } = services;
  // Nobody manages the routes of Claude's accounts yet, nor the access of members to them.
  const routes = new DeliveryRoutes({
    agents: agents.store,
    mailbox,
    claude: null,
    hostRunId: randomUUID(),
    isRevoked: () => false,
    memberMayUse: () => true,
  });
  const turns = new Turns({
    database,
    agents: agents.store,
    mailbox,
    conversations,
    providers: providers.runtime,
    attention,
    backgroundWork,
    // Programs keep their context within bounds themselves; how full it is can be seen.
    compaction: {
      ...noCompaction,
      updateBudget: (session, usage) => services.contextStates.observe(session, usage),
      forgetThread: (session) => services.contextStates.forget(session),
    },
    prompts: promptTexts,
    steps: toolSteps,
    details: stepDetails,
    session: {
      instructions: sessionInstructionsFor({ services }),
      dynamicTools: () => services.tools.sessionTools(),
    },
    hooks: {
      emit: agentEvents.emit,
      emitError: agentEvents.emitError,
      isStopping: () => shutDown.hasBegun,
      agentDefaults: () => preferences.agentDefaults.get(),
      approvalMode: (agentId) => preferences.approvalAutomation.approvalMode(agentId),
      steerAgentMessage: (agentId, deliveryId) => services.agentService.steerAgentMessage(agentId, deliveryId),
      startFailed: (agentId, turnId) => services.agentService.noteFailedStart({ agentId, turnId }),
      sharedRoot: () => agents.folders.shared,
      teammates: teammatesIn(services),
    },
    assertDeliveryRoute: (agent, context) => routes.assertDelivery(agent, context),
    drainHooks: {
      isSpaceArchived: (agentId) => agentSpaceArchived(database.connection, agentId),
      followUsageLimit: (agentId) => {
        services.agentService.applyPendingRuntime(agentId);
        return false;
      },
      startRequestedNewChat: (agentId) => services.agentService.startRequestedNewChat(agentId),
      dropRequestedNewChat: (agentId) => services.agentService.dropRequestedNewChat(agentId),
    },
  });
  teardown.push('agents', 'the turns', () => Effect.runPromise(turns.stop));
  return turns;
};

export const buildTools = ({ services }: Application): TevuToolRouter => {
  const { agents, attention, conversations, delegationApprovals, mailbox, preferences, providers, spaces, turns } = services;
  const { runtime } = providers;
  const scopeOf = (agentId: string) => spaces.capture(localCapability, spaces.spaceOf('agent', agentId));
  return createTools({
    attention,
    runningToolScope: (client, externalThreadId, turnId) => turns.lifecycle.runningToolScope(client, externalThreadId, turnId),
    agents: {
      teammates: teammatesIn(services),
      createAgentProfile: (agent, callerId) => services.agentService.createAgentProfile(agent, scopeOf(callerId).writeScope),
      updateAgent: (change, initiatingAgentId) => services.agentService.updateAgent(change, { initiatingAgentId }),
      models: () => runtime.models.current,
      providers: () => runtime.status().providers ?? [],
      preferredProvider: () => runtime.preferredProvider(),
      approvalAutomation: preferences.approvalAutomation,
      preferences,
    },
    person: {
      agent: (agentId) => agents.store.get(agentId),
      agentDefaults: () => preferences.agentDefaults.get(),
      requestNewChat: (agentId) => services.agentService.requestNewChat(agentId),
    },
    teamwork: {
      delegations: delegationApprovals,
      mailbox,
      conversations: conversations.runtime,
      tasks: noTasks,
      stopDelivery: (deliveryId) => turns.controls.stopDelivery(deliveryId),
    },
    history: {
      runtime: conversations.runtime,
      queries: conversations.queries,
      search: conversations.search,
      ownThreadId: (agentId) => agents.store.get(agentId)?.threadId ?? null,
      tasks: noTasks,
    },
    visuals: { queries: conversations.queries, generated: services.generatedAttachments },
  });
};
