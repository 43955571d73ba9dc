/*
 * Joins the endpoint groups into one constant table, the single object from which code can walk
 * all requests and events. Nothing runs here beyond building it: each group comes from its own
 * module and is placed under a key. That key is the group's name, and channelOf joins it with the
 * key of a row, so setFrame under browserDock gives browserDock:setFrame. Renaming a key here
 * therefore changes the channels of the whole group, and both ends have to follow. A new group
 * needs its import and its entry, since the import alone leaves it out of the table and out of the
 * types below.
 */
import { acpRegistryEndpoints } from './ipc-endpoints/acp-registry.ts';
import { agentEndpoints } from './ipc-endpoints/agent.ts';
import { agentAdminEndpoints } from './ipc-endpoints/agent-admin.ts';
import { agentImportEndpoints } from './ipc-endpoints/agent-import.ts';
import { appEndpoints } from './ipc-endpoints/app.ts';
import { attachmentImportsEndpoints } from './ipc-endpoints/attachment-imports.ts';
import { attachmentsEndpoints } from './ipc-endpoints/attachments.ts';
import { authEndpoints } from './ipc-endpoints/auth.ts';
import { bitwardenConnectorEndpoints } from './ipc-endpoints/bitwarden-connector.ts';
import { browserEndpoints } from './ipc-endpoints/browser.ts';
import { browserDockEndpoints } from './ipc-endpoints/browser-dock.ts';
import { channelMemoriesEndpoints } from './ipc-endpoints/channel-memories.ts';
import { computerUseEndpoints } from './ipc-endpoints/computer-use.ts';
import { customAgentsEndpoints } from './ipc-endpoints/custom-agents.ts';
import { customProvidersEndpoints } from './ipc-endpoints/custom-providers.ts';
import { customizeEndpoints } from './ipc-endpoints/customize.ts';
import { delegationEndpoints } from './ipc-endpoints/delegation.ts';
import { dynamicIslandEndpoints } from './ipc-endpoints/dynamic-island.ts';
import { eventsEndpoints } from './ipc-endpoints/events.ts';
import { githubConnectorEndpoints } from './ipc-endpoints/github-connector.ts';
import { hostEndpoints } from './ipc-endpoints/host.ts';
import { hostAdminEndpoints } from './ipc-endpoints/host-admin.ts';
import { hostedServersEndpoints } from './ipc-endpoints/hosted-servers.ts';
import { instanceTransferEndpoints } from './ipc-endpoints/instance-transfer.ts';
import { localMessagingEndpoints } from './ipc-endpoints/local-messaging.ts';
import { localServersEndpoints } from './ipc-endpoints/local-servers.ts';
import { macAutomationEndpoints } from './ipc-endpoints/mac-automation.ts';
import { mcpServersEndpoints } from './ipc-endpoints/mcp-servers.ts';
import { mediaEndpoints } from './ipc-endpoints/media.ts';
import { notificationsEndpoints } from './ipc-endpoints/notifications.ts';
import { onePasswordConnectorEndpoints } from './ipc-endpoints/one-password-connector.ts';
import { pluginsEndpoints } from './ipc-endpoints/plugins.ts';
import { projectInvitesEndpoints } from './ipc-endpoints/project-invites.ts';
import { projectSpacesEndpoints } from './ipc-endpoints/project-spaces.ts';
import { projectsEndpoints } from './ipc-endpoints/projects.ts';
import { providerAdminEndpoints } from './ipc-endpoints/provider-admin.ts';
import { providerDetectionEndpoints } from './ipc-endpoints/provider-detection.ts';
import { providerRuntimesEndpoints } from './ipc-endpoints/provider-runtimes.ts';
import { providersEndpoints } from './ipc-endpoints/providers.ts';
import { remoteDesktopEndpoints } from './ipc-endpoints/remote-desktop.ts';
import { routineFeedEndpoints } from './ipc-endpoints/routine-feed.ts';
import { routineFlowsEndpoints } from './ipc-endpoints/routine-flows.ts';
import { serversEndpoints } from './ipc-endpoints/servers.ts';
import { sharedTablesEndpoints } from './ipc-endpoints/shared-tables.ts';
import { sharedToolsEndpoints } from './ipc-endpoints/shared-tools.ts';
import { skillsEndpoints } from './ipc-endpoints/skills.ts';
import { socialEndpoints } from './ipc-endpoints/social.ts';
import { socialWorkEndpoints } from './ipc-endpoints/social-work.ts';
import { storageEndpoints } from './ipc-endpoints/storage.ts';
import { taskQueuesEndpoints } from './ipc-endpoints/task-queues.ts';
import { terminalEndpoints } from './ipc-endpoints/terminal.ts';
import { usageStatsEndpoints } from './ipc-endpoints/usage-stats.ts';
import { vaultEndpoints } from './ipc-endpoints/vault.ts';
import { voiceEndpoints } from './ipc-endpoints/voice.ts';
import { workflowsEndpoints } from './ipc-endpoints/workflows.ts';

/** All groups, in the order in which the bridge builds them. */
export const IPC_ENDPOINTS = {
  app: appEndpoints,
  usageStats: usageStatsEndpoints,
  sharedTools: sharedToolsEndpoints,
  providers: providersEndpoints,
  servers: serversEndpoints,
  host: hostEndpoints,
  hostAdmin: hostAdminEndpoints,
  hostedServers: hostedServersEndpoints,
  localServers: localServersEndpoints,
  auth: authEndpoints,
  acpRegistry: acpRegistryEndpoints,
  agent: agentEndpoints,
  agentAdmin: agentAdminEndpoints,
  attachments: attachmentsEndpoints,
  attachmentImports: attachmentImportsEndpoints,
  delegation: delegationEndpoints,
  channelMemories: channelMemoriesEndpoints,
  sharedTables: sharedTablesEndpoints,
  mcpServers: mcpServersEndpoints,
  agentImport: agentImportEndpoints,
  instanceTransfer: instanceTransferEndpoints,
  browser: browserEndpoints,
  browserDock: browserDockEndpoints,
  computerUse: computerUseEndpoints,
  dynamicIsland: dynamicIslandEndpoints,
  customize: customizeEndpoints,
  notifications: notificationsEndpoints,
  skills: skillsEndpoints,
  social: socialEndpoints,
  socialWork: socialWorkEndpoints,
  storage: storageEndpoints,
  taskQueues: taskQueuesEndpoints,
  voice: voiceEndpoints,
  macAutomation: macAutomationEndpoints,
  vault: vaultEndpoints,
  workflows: workflowsEndpoints,
  routineFlows: routineFlowsEndpoints,
  events: eventsEndpoints,
  routineFeed: routineFeedEndpoints,
  projects: projectsEndpoints,
  projectSpaces: projectSpacesEndpoints,
  projectInvites: projectInvitesEndpoints,
  providerAdmin: providerAdminEndpoints,
  providerRuntimes: providerRuntimesEndpoints,
  providerDetection: providerDetectionEndpoints,
  customAgents: customAgentsEndpoints,
  customProviders: customProvidersEndpoints,
  remoteDesktop: remoteDesktopEndpoints,
  media: mediaEndpoints,
  bitwardenConnector: bitwardenConnectorEndpoints,
  onePasswordConnector: onePasswordConnectorEndpoints,
  githubConnector: githubConnectorEndpoints,
  plugins: pluginsEndpoints,
  terminal: terminalEndpoints,
  localMessaging: localMessagingEndpoints,
} as const;
/**
 * Taken from the value, so each row keeps its own scope, payload and answer for the helper types
 * in endpoint.ts. For example, PageMethod of the chooseAttachments row in attachments is a
 * function with an optional serverId that returns a promise of the decoded attachments. Annotating
 * the table with a general type such as a record of EndpointGroup would widen the rows, and the
 * helpers could no longer tell one from another.
 */
export type IpcEndpoints = typeof IPC_ENDPOINTS;
/**
 * The names of the groups, not of their rows: auth belongs to this union, getState does not.
 * Adding or removing an entry in the table changes the union, so code that still uses a removed
 * name stops compiling. For the rows of one group, apply RequestKey or EventKey to its entry in
 * IpcEndpoints; both leave out rows without decoders, so RequestKey of acpRegistry is never.
 */
export type IpcGroup = keyof IpcEndpoints;
