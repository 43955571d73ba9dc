/**
 * The table of contents of the main process. An area is one file in `areas/` that adds its services to `Services`, makes them in
 * `builders`, and connects them with the pages and with other areas in `register`. Keep the lines in the order of the alphabet.
 */
export * as account from './areas/account.ts';
export * as agentRuntime from './areas/agent-runtime.ts';
export * as agentService from './areas/agent-service.ts';
export * as agents from './areas/agents.ts';
export * as application from './areas/application.ts';
export * as channels from './areas/channels.ts';
export * as claudeProxy from './areas/claude-proxy.ts';
export * as compaction from './areas/compaction.ts';
export * as customAgents from './areas/custom-agents.ts';
export * as database from './areas/database.ts';
export * as desktop from './areas/desktop.ts';
export * as documents from './areas/documents.ts';
export * as externalLinks from './areas/external-links.ts';
export * as files from './areas/files.ts';
export * as images from './areas/images.ts';
export * as localServers from './areas/local-servers.ts';
export * as mcp from './areas/mcp.ts';
export * as memories from './areas/memories.ts';
export * as memoryHold from './areas/memory-hold.ts';
export * as notifications from './areas/notifications.ts';
export * as performanceTrace from './areas/performance-trace.ts';
export * as preferences from './areas/preferences.ts';
export * as providers from './areas/providers.ts';
export * as resourceMonitor from './areas/resource-monitor.ts';
export * as routines from './areas/routines.ts';
export * as serverMode from './areas/server-mode.ts';
export * as servers from './areas/servers.ts';
export * as spaces from './areas/spaces.ts';
export * as taskQueues from './areas/task-queues.ts';
export * as tasks from './areas/tasks.ts';
export * as teamHost from './areas/team-host.ts';
export * as usageLimits from './areas/usage-limits.ts';
