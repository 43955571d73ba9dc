/**
 * The table of contents of the main process: every long-lived service by its name, how it is made, and who lets pages reach it.
 * An area has one file in `areas/`. Keep the lines in the order of the alphabet.
 */
import type { Page } from '@tevu/shell/page';
import type { LocalAccountSession } from '../backend/account/local-account-session.ts';
import type { AttentionRegistry } from '../backend/agent/attention/attention-registry.ts';
import type { Agents } from '../backend/agent/roster/agents.ts';
import type { BackgroundWork } from '../backend/agent/runtime-snapshot/background-work.ts';
import type { ContextStates } from '../backend/agent/runtime-snapshot/context-states.ts';
import type { AgentEvents } from '../backend/agent/service/agent-events.ts';
import type { AgentService } from '../backend/agent/service/agent-service.ts';
import type { LinkRecoveries } from '../backend/agent/service/link-recoveries.ts';
import type { TevuToolRouter } from '../backend/agent/tools/tool-router.ts';
import type { StepDetails } from '../backend/agent/turn-steps/step-details.ts';
import type { Turns } from '../backend/agent/turns/turns.ts';
import type { GeneratedAttachments } from '../backend/attachments/generated-attachments.ts';
import type { Conversations } from '../backend/conversations/conversations.ts';
import type { Preferences } from '../backend/core/preferences/preferences.ts';
import type { PerformanceTrace } from '../backend/core/resource-monitor/performance-trace.ts';
import type { ResourceMonitor } from '../backend/core/resource-monitor/resource-monitor.ts';
import type { TevuDatabase } from '../backend/database/tevu-database.ts';
import type { DelegationApprovals } from '../backend/mailbox/delegation/approvals.ts';
import type { MailboxStore } from '../backend/mailbox/mailbox-store.ts';
import type { QueueControls } from '../backend/mailbox/queue-controls.ts';
import type { ProviderRuntimeHooks } from '../backend/providers/runtime/hooks.ts';
import type { ProviderServices } from '../backend/providers/runtime/provider-services.ts';
import type { ProjectSpaces } from '../backend/spaces/project-spaces.ts';
import type { ShownSpaces } from '../backend/spaces/shown-spaces.ts';
import type { SpaceSidebarLayouts } from '../backend/spaces/sidebar-layouts/space-sidebar-layouts.ts';
import type { SpaceWork } from '../backend/spaces/space-work.ts';
import type { JoinedServers } from '../backend/team/joined/joined-servers.ts';
import type { ServerList } from '../backend/team/joined/server-list.ts';
import type { Application } from './application.ts';
import { buildAccount, registerAccount } from './areas/account.ts';
import {
  buildAgentEvents,
  buildAttention,
  buildContextStates,
  buildConversations,
  buildDelegationApprovals,
  buildLinkRecoveries,
  buildMailbox,
  buildQueueControls,
  buildTools,
  buildTurns,
} from './areas/agent-runtime.ts';
import { buildAgentService, registerAgentService } from './areas/agent-service.ts';
import { buildAgents, registerAgents } from './areas/agents.ts';
import { registerApplication } from './areas/application.ts';
import { buildDatabase } from './areas/database.ts';
import {
  buildBackgroundWork,
  buildFiles,
  buildGeneratedAttachments,
  buildStepDetails,
  type Files,
  registerFiles,
} from './areas/files.ts';
import { buildPerformanceTrace } from './areas/performance-trace.ts';
import { buildPreferences, registerPreferences } from './areas/preferences.ts';
import { buildProviderHooks, buildProviders, registerProviders } from './areas/providers.ts';
import { buildResourceMonitor, registerResourceMonitor } from './areas/resource-monitor.ts';
import { buildJoinedServers, buildServers, registerServers } from './areas/servers.ts';
import { buildShownSpaces, buildSidebarLayouts, buildSpaces, buildSpaceWork, registerSpaces } from './areas/spaces.ts';

export interface Services {
  readonly account: LocalAccountSession;
  readonly agentEvents: AgentEvents;
  readonly agents: Agents;
  readonly agentService: AgentService;
  readonly attention: AttentionRegistry;
  readonly backgroundWork: BackgroundWork;
  readonly contextStates: ContextStates;
  readonly conversations: Conversations;
  readonly database: TevuDatabase;
  readonly delegationApprovals: DelegationApprovals;
  readonly files: Files;
  readonly generatedAttachments: GeneratedAttachments;
  readonly joinedServers: JoinedServers;
  readonly linkRecoveries: LinkRecoveries;
  readonly mailbox: MailboxStore;
  readonly performanceTrace: PerformanceTrace;
  readonly preferences: Preferences;
  readonly providerHooks: ProviderRuntimeHooks;
  readonly providers: ProviderServices;
  readonly queueControls: QueueControls;
  readonly resourceMonitor: ResourceMonitor;
  readonly servers: ServerList;
  readonly shownSpaces: ShownSpaces<Page>;
  readonly sidebarLayouts: SpaceSidebarLayouts;
  readonly spaces: ProjectSpaces;
  readonly spaceWork: SpaceWork;
  readonly stepDetails: StepDetails;
  readonly tools: TevuToolRouter;
  readonly turns: Turns;
}

const builders: { readonly [Name in keyof Services]: (application: Application) => Services[Name] } = {
  account: buildAccount,
  agentEvents: buildAgentEvents,
  agents: buildAgents,
  agentService: buildAgentService,
  attention: buildAttention,
  backgroundWork: buildBackgroundWork,
  contextStates: buildContextStates,
  conversations: buildConversations,
  database: buildDatabase,
  delegationApprovals: buildDelegationApprovals,
  files: buildFiles,
  generatedAttachments: buildGeneratedAttachments,
  joinedServers: buildJoinedServers,
  linkRecoveries: buildLinkRecoveries,
  mailbox: buildMailbox,
  performanceTrace: buildPerformanceTrace,
  preferences: buildPreferences,
  providerHooks: buildProviderHooks,
  providers: buildProviders,
  queueControls: buildQueueControls,
  resourceMonitor: buildResourceMonitor,
  servers: buildServers,
  shownSpaces: buildShownSpaces,
  sidebarLayouts: buildSidebarLayouts,
  spaces: buildSpaces,
  spaceWork: buildSpaceWork,
  stepDetails: buildStepDetails,
  tools: buildTools,
  turns: buildTurns,
};

export const registrations: readonly ((application: Application) => void)[] = [
  registerAccount,
  registerAgents,
  registerAgentService,
  registerApplication,
  registerFiles,
  registerPreferences,
  registerProviders,
  registerResourceMonitor,
  registerServers,
  registerSpaces,
];

/** Each service is built when it is first asked for. */
export const createServices = (application: () => Application): Services => {
  const built = new Map<string, unknown>();
  const underWay: string[] = [];
  const build = (name: keyof Services): unknown => {
    if (built.has(name)) return built.get(name);
    if (underWay.includes(name))
      throw new Error(`These services need each other to be built: ${[...underWay, name].join(', ')}.`);
    underWay.push(name);
    try {
      built.set(name, builders[name](application()));
    } finally {
      underWay.pop();
    }
    return built.get(name);
  };
  const names = Object.keys(builders) as (keyof Services)[];
  return Object.defineProperties({}, Object.fromEntries(names.map((name) => [name, { get: () => build(name) }]))) as Services;
};
