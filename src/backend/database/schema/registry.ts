import { baseline } from './migrations/08-baseline.ts';
import { threadSummaries } from './migrations/09-thread-summaries.ts';
import { providerHistory } from './migrations/10-provider-history.ts';
import { mcpServers } from './migrations/11-mcp-servers.ts';
import { reactionActors } from './migrations/12-reaction-actors.ts';
import { agentIds } from './migrations/13-agent-ids.ts';
import { providerSessions } from './migrations/14-provider-sessions.ts';
import { agentUsage } from './migrations/15-agent-usage.ts';
import { channels } from './migrations/16-channels.ts';
import { channelMemories } from './migrations/17-channel-memories.ts';
import { messagingLinks } from './migrations/18-messaging-links.ts';
import { agentMemorySelection } from './migrations/19-agent-memory-selection.ts';
import { agentMemoryJournal } from './migrations/20-agent-memory-journal.ts';
import { agentThreads } from './migrations/21-agent-threads.ts';
import { agentWaits } from './migrations/22-agent-waits.ts';
import { messagePins } from './migrations/23-message-pins.ts';
import { repeatedReconciliations } from './migrations/24-repeated-reconciliations.ts';
import { delegation } from './migrations/25-delegation.ts';
import { turnStepDetails } from './migrations/26-turn-step-details.ts';
import { routineLimitPolicy } from './migrations/27-routine-limit-policy.ts';
import { routineWebhooks } from './migrations/28-routine-webhooks.ts';
import { computerUseName } from './migrations/29-computer-use-name.ts';
import { browserProfiles } from './migrations/30-browser-profiles.ts';
import { customize } from './migrations/31-customize.ts';
import { claudeProxy } from './migrations/32-claude-proxy.ts';
import { routineMissedRuns } from './migrations/33-routine-missed-runs.ts';
import { claudeSignIns } from './migrations/34-claude-sign-ins.ts';
import { routineRunSource } from './migrations/35-routine-run-source.ts';
import { routineChecks } from './migrations/36-routine-checks.ts';
import { routineFlows } from './migrations/37-routine-flows.ts';
import { workflows } from './migrations/38-workflows.ts';
import { workflowTriggers } from './migrations/39-workflow-triggers.ts';
import { messageOrder } from './migrations/40-message-order.ts';
import { workflowRuns } from './migrations/41-workflow-runs.ts';
import { workflowDeliveries } from './migrations/42-workflow-deliveries.ts';
import { spaces } from './migrations/43-spaces.ts';
import { projects } from './migrations/44-projects.ts';
import { taskQueues } from './migrations/45-task-queues.ts';
import { taskQueueRuns } from './migrations/46-task-queue-runs.ts';
import { taskQueueWaits } from './migrations/47-task-queue-waits.ts';
import { taskQueueContinuations } from './migrations/48-task-queue-continuations.ts';
import { taskQueueReceipts } from './migrations/49-task-queue-receipts.ts';
import { taskQueueRunAuthors } from './migrations/50-task-queue-run-authors.ts';
import { taskQueueChatSources } from './migrations/51-task-queue-chat-sources.ts';
import { routineCheckKinds } from './migrations/52-routine-check-kinds.ts';
import { routineRunAnswered } from './migrations/53-routine-run-answered.ts';
import { routineCheckHistory } from './migrations/54-routine-check-history.ts';
import { projectFiles } from './migrations/55-project-files.ts';
import { defaultSpace } from './migrations/56-default-space.ts';
import { mailboxLookups } from './migrations/57-mailbox-lookups.ts';
import { streamedText } from './migrations/58-streamed-text.ts';
import { stepTextSizes } from './migrations/59-step-text-sizes.ts';
import type { SchemaMigration } from './schema-migration.ts';

export const BASELINE_SCHEMA_VERSION = 8;

/** Every version in order. The files are frozen: a new database is made by the same steps. */
export const MIGRATIONS: readonly SchemaMigration[] = [
  baseline,
  threadSummaries,
  providerHistory,
  mcpServers,
  reactionActors,
  agentIds,
  providerSessions,
  agentUsage,
  channels,
  channelMemories,
  messagingLinks,
  agentMemorySelection,
  agentMemoryJournal,
  agentThreads,
  agentWaits,
  messagePins,
  repeatedReconciliations,
  delegation,
  turnStepDetails,
  routineLimitPolicy,
  routineWebhooks,
  computerUseName,
  browserProfiles,
  customize,
  claudeProxy,
  routineMissedRuns,
  claudeSignIns,
  routineRunSource,
  routineChecks,
  routineFlows,
  workflows,
  workflowTriggers,
  messageOrder,
  workflowRuns,
  workflowDeliveries,
  spaces,
  projects,
  taskQueues,
  taskQueueRuns,
  taskQueueWaits,
  taskQueueContinuations,
  taskQueueReceipts,
  taskQueueRunAuthors,
  taskQueueChatSources,
  routineCheckKinds,
  routineRunAnswered,
  routineCheckHistory,
  projectFiles,
  defaultSpace,
  mailboxLookups,
  streamedText,
  stepTextSizes,
];

export const LATEST_SCHEMA_VERSION = BASELINE_SCHEMA_VERSION + MIGRATIONS.length - 1;
