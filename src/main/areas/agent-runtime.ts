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
import { ActionAudit } from '../../backend/agent/tools/action-audit.ts';
import { auditedTools } from '../../backend/agent/tools/audited-tools.ts';
import { runtimeTools } from '../../backend/agent/tools/runtime-tools.ts';
import { TevuToolRouter } from '../../backend/agent/tools/tool-router.ts';
import { commandText } from '../../backend/agent/turn-steps/command-text.ts';
import { toolSteps } from '../../backend/agent/turn-steps/tool-steps.ts';
import { DeliveryRoutes } from '../../backend/agent/turns/delivery-routes.ts';
import { Turns } from '../../backend/agent/turns/turns.ts';
import { type Conversations, createConversations } from '../../backend/conversations/conversations.ts';
import { localCaller } from '../../backend/core/caller.ts';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { DelegationApprovals } from '../../backend/mailbox/delegation/approvals.ts';
import { createMailboxStore, type MailboxStore } from '../../backend/mailbox/mailbox-store.ts';
import { QueueControls } from '../../backend/mailbox/queue-controls.ts';
import { workspaceAccessEnforced } from '../../backend/providers/clients/codex/codex-turn-settings.ts';
import { agentSpaceArchived } from '../../backend/spaces/ownership.ts';
import { localCapability } from '../../backend/spaces/principal.ts';
import type { Application, Builders } from '../application.ts';
import { deferred } from '../services.ts';
import { sessionContextFor } from './files.ts';

declare module '../application.ts' {
  interface Services {
    readonly agentEvents: AgentEvents;
    readonly attention: AttentionRegistry;
    readonly contextStates: ContextStates;
    readonly conversations: Conversations;
    readonly delegationApprovals: DelegationApprovals;
    readonly deliveryRoutes: DeliveryRoutes;
    readonly linkRecoveries: LinkRecoveries;
    readonly mailbox: MailboxStore;
    readonly queueControls: QueueControls;
    readonly tools: TevuToolRouter;
    readonly turns: Turns;
  }
}

const createLinkRecoveries = ({ services }: Application): LinkRecoveries =>
  new LinkRecoveries({ agents: services.agents.store, events: services.agentEvents, mailbox: services.mailbox });

const createContextStates = ({ folders, services, teardown }: Application): ContextStates => {
  const contextStates = new ContextStates({
    file: join(folders.userData, 'context-states.json'),
    sessions: services.conversations.sessions,
    changed: () => services.agentService.publishRuntimeSnapshot(),
  });
  teardown.push('stores', 'what is known of full chats', () => Effect.runPromise(contextStates.stop));
  return contextStates;
};

const createMailbox = ({ services, teardown }: Application): MailboxStore => {
  const mailbox = createMailboxStore({
    database: services.database,
    files: services.files.attachments,
    hooks: {
      captureClaudeRoute: (agentId) => services.deliveryRoutes.capture(agentId),
      onDelegationChanged: (rootMessageId) => services.agentEvents.emit({ type: 'delegation-changed', rootMessageId }),
      onDelegationBudgetChanged: (request) => services.agentService.handoffChanged(request),
      onEditLapsed: (agentId) => {
        services.conversations.sync.emitQueue(agentId);
        services.turns.drain.scheduleDrain(agentId);
      },
    },
  });
  teardown.push('stores', 'the mailbox', () => mailbox.dispose());
  return mailbox;
};

const createConversationServices = ({ services, teardown }: Application): Conversations => {
  const { agentEvents, agents, database, mailbox } = services;
  const conversations = createConversations({
    database,
    agents: agents.store,
    mailbox,
    hooks: {
      emit: agentEvents.emit,
      emitError: agentEvents.emitError,
      queueHold: () => null, // TODO(channels): why a channel holds the agent's queue.
      linkRecoveries: (agentId, threadId) => services.linkRecoveries.of(agentId, threadId),
      routines: () => services.routines,
      teammatePrompts: promptTexts.currentTeammatePrompts,
    },
  });
  teardown.push('stores', 'the chats', () => conversations.dispose());
  return conversations;
};

const createQueueControls = ({ services }: Application): QueueControls =>
  new QueueControls({
    mailbox: services.mailbox,
    runningTurn: (agentId) => services.turns.controls.steerableTurn(agentId),
    publishQueue: (agentId) => services.conversations.sync.emitQueue(agentId),
    scheduleDrain: (agentId) => services.turns.drain.scheduleDrain(agentId),
    taskThreadId: (deliveryId) => services.tasks.threadOfDelivery(deliveryId),
  });

const createDelegationApprovals = ({ services }: Application): DelegationApprovals => {
  const { agents, database, mailbox, preferences } = services;
  return new DelegationApprovals({
    database,
    mailbox,
    agentName: (agentId) => agents.store.get(agentId)?.name ?? null,
    neverAsks: (agentId) => preferences.approvalAutomation.approvalMode(agentId) === 'full',
    prepareFile: (agentId, path) => services.generatedAttachments.prepareForAgent(agentId, path),
    onSent: ({ deliveries }) => {
      for (const { recipientAgentId, id } of deliveries) {
        services.conversations.sync.emitQueue(recipientAgentId);
        services.agentService.steerAgentMessage(recipientAgentId, id);
      }
    },
  });
};

const createAttention = ({ services }: Application): AttentionRegistry => {
  const { agentEvents, agents, conversations, files, preferences } = services;
  const { approvalAutomation, questionAutoPick } = preferences;
  const attention = new AttentionRegistry({
    conversations: conversations.runtime,
    routines: deferred(() => services.routines),
    approvalMode: (agentId) => approvalAutomation.approvalMode(agentId),
    workspaceSandboxed: (agentId) => {
      const agent = agents.store.get(agentId);
      return agent !== null && workspaceAccessEnforced(agent);
    },
    pathWithinReach: (agentId, path) => files.agentFiles.pathWithinReach(agentId, path),
    commandText,
    questionAutoPick: () => questionAutoPick.get(),
    // TODO(channels): false for the threads of channels and for other chats that people share.
    personalThread: () => true,
    // TODO(team-host): in the name of the member who answered.
    sendAnswer: (agentId, text) => {
      const sent = services.agentService.sendMessage({ agentId, text }, { caller: localCaller });
      runCauseEffect(sent).catch((failure) => agentEvents.emitError('answer_not_sent', failure, agentId));
    },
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

/** An admission to a route holds for one run of the application. */
const createDeliveryRoutes = ({ services }: Application): DeliveryRoutes =>
  new DeliveryRoutes({
    agents: services.agents.store,
    mailbox: services.mailbox,
    claude: deferred(() => services.claudeRoutes),
    hostRunId: randomUUID(),
    memberMayUse: (memberId, agentId) => services.teamDoorkeeper.mayChat(memberId, agentId),
  });

const createTurns = ({ serverMode, services, shutDown, teardown }: Application): Turns => {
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
  const turns = new Turns({
    database,
    agents: agents.store,
    mailbox,
    conversations,
    providers: providers.runtime,
    attention,
    backgroundWork,
    channels: deferred(() => services.channels),
    compaction: deferred(() => services.compaction),
    images: deferred(() => services.images),
    memoryHold: deferred(() => services.memoryHold),
    networkProbe: (provider) => providers.runtime.networkState(provider),
    routines: deferred(() => services.routines),
    tasks: deferred(() => services.tasks),
    taskQueues: deferred(() => services.taskQueues),
    usageLimits: deferred(() => services.usageLimits),
    prompts: promptTexts,
    steps: toolSteps,
    details: stepDetails,
    session: sessionContextFor({ serverMode, services }),
    hooks: {
      emit: agentEvents.emit,
      emitError: agentEvents.emitError,
      isStopping: () => shutDown.hasBegun,
      agentDefaults: () => preferences.agentDefaults.get(),
      approvalMode: (agentId) => preferences.approvalAutomation.approvalMode(agentId),
      steerAgentMessage: (agentId, deliveryId) => services.agentService.steerAgentMessage(agentId, deliveryId),
      startFailed: (agentId, turnId) => services.agentService.noteFailedStart({ agentId, turnId }),
      sharedRoot: () => agents.folders.shared,
      assertModelServes: () => {}, // TODO(providers): refuse what the agent's model cannot read.
      teammates: teammatesIn(services),
    },
    assertDeliveryRoute: (agent, context) => services.deliveryRoutes.assertDelivery(agent, context),
    drainHooks: {
      isSpaceArchived: (agentId) => agentSpaceArchived(database.connection, agentId),
      followUsageLimit: (agentId) => services.agentService.followUsageLimit(agentId),
      startRequestedNewChat: (agentId) => services.agentService.startRequestedNewChat(agentId),
      dropRequestedNewChat: (agentId) => services.agentService.dropRequestedNewChat(agentId),
    },
  });
  teardown.push('agents', 'the turns', () => Effect.runPromise(turns.stop));
  return turns;
};

/** What agents changed, where none of them can reach it. */
const actionAudit = ({ folders, services }: Application): (() => Promise<ActionAudit>) => {
  const { downloads, olderWorkspaces, shared, workspaces } = services.agents.folders;
  const path = join(folders.userData, 'agent-actions', 'actions.jsonl');
  let audit: Promise<ActionAudit> | null = null;
  return () => {
    audit ??= ActionAudit.open(path, { forbiddenRoots: [downloads, olderWorkspaces, shared, workspaces] });
    return audit;
  };
};

const addRuntimeTools = (application: Application): void => {
  const { services } = application;
  const { agents, attention, conversations, delegationApprovals, mailbox, preferences, providers, spaces, turns } = services;
  const { runtime } = providers;
  const scopeOf = (agentId: string) => spaces.capture(localCapability, spaces.spaceOf('agent', agentId));
  const handlers = runtimeTools({
    attention,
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
      tasks: services.tasks,
      stopDelivery: (deliveryId) => turns.controls.stopDelivery(deliveryId),
    },
    history: {
      runtime: conversations.runtime,
      queries: conversations.queries,
      search: conversations.search,
      ownThreadId: (agentId) => agents.store.get(agentId)?.threadId ?? null,
      tasks: services.tasks,
    },
    visuals: { queries: conversations.queries, generated: services.generatedAttachments },
  });
  services.tools.add(auditedTools(handlers, actionAudit(application)));
};

export const builders = {
  agentEvents: () => new AgentEvents(),
  attention: createAttention,
  contextStates: createContextStates,
  conversations: createConversationServices,
  delegationApprovals: createDelegationApprovals,
  deliveryRoutes: createDeliveryRoutes,
  linkRecoveries: createLinkRecoveries,
  mailbox: createMailbox,
  queueControls: createQueueControls,
  tools: ({ services }) =>
    new TevuToolRouter({
      attention: services.attention,
      runningToolScope: (client, thread, turnId) => services.turns.lifecycle.runningToolScope(client, thread, turnId),
    }),
  turns: createTurns,
} satisfies Builders;

export const register = (application: Application): void => {
  const { services } = application;
  services.agentSteps.removal.push((agentId) => Effect.sync(() => services.attention.clearAgent(agentId)));
  addRuntimeTools(application);
};
