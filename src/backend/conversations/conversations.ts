import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { LinkRecoveryEvent } from '@tevu/contracts/conversation-snapshot';
import type { QueueHold } from '@tevu/contracts/queue';
import type { DatabaseCore } from '../database/database-core.ts';
import type { MailboxStore } from '../mailbox/mailbox-store.ts';
import type { RoutineScheduler } from '../neighbours/routines.ts';
import type { ConversationAgents } from './agents.ts';
import { ConversationQueries } from './conversation-queries.ts';
import { ConversationRuntime, type SnapshotParts } from './conversation-runtime.ts';
import { ConversationSearch } from './conversation-search.ts';
import { ConversationWriter } from './conversation-writer.ts';
import { DeltaBuffer } from './delta-buffer.ts';
import { MailboxSync, type SyncPorts } from './mailbox-sync.ts';
import { ProviderHistoryStore } from './provider-history-store.ts';
import { ProviderSessions } from './provider-sessions.ts';
import { ConversationReadStore } from './read-state.ts';
import { ThreadSummaries } from './thread-summaries.ts';
import { AgentUsage } from './usage/agent-usage.ts';

/** Read when something happens, never while the services are built. */
export interface ConversationHooks {
  readonly emit: (event: AgentEvent) => void;
  readonly emitError: (code: string, failure: unknown, agentId: string) => void;
  readonly queueHold: (agentId: string) => QueueHold | null;
  readonly linkRecoveries: (agentId: string, threadId: string) => LinkRecoveryEvent[];
  readonly routines: () => RoutineScheduler;
  readonly teammatePrompts: SyncPorts['teammatePrompts'];
}

export interface ConversationOptions {
  readonly database: DatabaseCore;
  readonly agents: ConversationAgents;
  readonly mailbox: MailboxStore;
  readonly hooks: ConversationHooks;
}

/** Everything about what was said: stored, in memory, on its way to the pages, and what it cost. */
export interface Conversations {
  readonly runtime: ConversationRuntime;
  readonly deltas: DeltaBuffer;
  readonly sync: MailboxSync;
  readonly queries: ConversationQueries;
  readonly search: ConversationSearch;
  readonly writer: ConversationWriter;
  readonly reads: ConversationReadStore;
  readonly sessions: ProviderSessions;
  readonly history: ProviderHistoryStore;
  readonly summaries: ThreadSummaries;
  readonly usage: AgentUsage;
  /** Stores text that still streams, then lets everything go. */
  dispose(): void;
}

export const createConversations = ({ database, agents, mailbox, hooks }: ConversationOptions): Conversations => {
  const queries = new ConversationQueries(database);
  const writer = new ConversationWriter(database, agents);
  const partsOf = (agentId: string, threadId: string): SnapshotParts => {
    const linkRecoveries = hooks.linkRecoveries(agentId, threadId);
    const durableApprovals = mailbox.durableApprovals(agentId, threadId);
    return {
      ...(linkRecoveries.length > 0 && { linkRecoveries }),
      ...(durableApprovals.length > 0 && { durableApprovals }),
    };
  };
  const runtime = new ConversationRuntime({ database, agents, writer, queries, partsOf, emit: hooks.emit });
  const deltas = new DeltaBuffer({ database, runtime, emit: hooks.emit, emitError: hooks.emitError });
  const search = new ConversationSearch(database);
  return {
    runtime,
    deltas,
    sync: new MailboxSync({ ...hooks, database, runtime, queries, mailbox, partsOf }),
    queries,
    search,
    writer,
    reads: new ConversationReadStore(database, queries),
    sessions: new ProviderSessions(database),
    history: new ProviderHistoryStore(database, writer),
    summaries: new ThreadSummaries(database),
    usage: new AgentUsage(database),
    dispose: () => {
      deltas.dispose();
      runtime.dispose();
      search.dispose();
    },
  };
};
