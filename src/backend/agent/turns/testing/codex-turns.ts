/** Turns on a real child process, for tests that kill one or the other. */

import type { AgentEvent } from '@tevu/contracts/agent-events';
import { Effect } from 'effect';
import type { Conversations } from '../../../conversations/conversations.ts';
import { TevuDatabase } from '../../../database/tevu-database.ts';
import { createMailboxStore, type MailboxStore } from '../../../mailbox/mailbox-store.ts';
import { silentHooks } from '../../../mailbox/testing/silent-hooks.ts';
import { codexDriver } from '../../../providers/clients/drivers/codex.ts';
import { ProviderProcesses } from '../../../providers/clients/provider-processes.ts';
import { bareContext } from '../../../providers/clients/testing/bare-context.ts';
import { ProviderRuntime } from '../../../providers/runtime/provider-runtime.ts';
import type { Turns } from '../turns.ts';
import { scriptedTurns } from './scripted-turns.ts';

/**
 * All four parts stand on the same database, so none of them may be used once `stop` has closed
 * it.
 */
export interface CodexTurns {
  readonly database: TevuDatabase;
  readonly mailbox: MailboxStore;
  readonly conversations: Conversations;
  readonly turns: Turns;
  stop(): Promise<void>;
}

interface Options {
  readonly userDataPath: string;
  readonly executable: string;
  readonly agentIds: readonly string[];
  readonly emit?: (event: AgentEvent) => void;
  readonly emitError?: (code: string, failure: unknown) => void;
}

/** Starts as the application does: first the stored state, then what was cut off, then the programs. */
export const startCodexTurns = async (options: Options): Promise<CodexTurns> => {
  const { userDataPath, executable, agentIds, emit = () => {}, emitError = () => {} } = options;
  const database = new TevuDatabase({ userDataPath });
  await Effect.runPromise(database.initialize());
  // The thread id follows from the agent id alone: `ann` gets `chat-of-ann`. A second start on the
  // same folder therefore finds the chat of the first.
  const chatOf = (agentId: string) => `chat-of-${agentId}`;
  for (const agentId of agentIds) {
    // Rows that an earlier start left in the folder stay as they are, so a start after a kill does
    // not reset them.
    database.connection.run(
      `INSERT INTO projection_threads (thread_id, agent_id, title, created_at, updated_at, last_event_sequence)
       VALUES (?, ?, '', '', '', 0) ON CONFLICT DO NOTHING`,
      chatOf(agentId),
      agentId,
    );
    database.connection.run(
      `INSERT INTO projection_agents (agent_id, thread_id, model, sort_order, agent_json, last_event_sequence)
       VALUES (?, ?, '', 0, '{}', 0) ON CONFLICT DO NOTHING`,
      agentId,
      chatOf(agentId),
    );
  }
  // Messages have no files here: drafts come out as an empty list, and removing does nothing.
  const files = { initialize: () => Effect.void, prepareDrafts: () => Effect.succeed([]), removeFile: () => Effect.void };
  const mailbox = createMailboxStore({ database, files, hooks: silentHooks });
  await Effect.runPromise(mailbox.initialize());

  // The turns ask through a closure, so they see the change that `stop` makes later.
  let isStopping = false;
  // The runtime and the turns need each other, so these hooks name `turns` before its declaration
  // below. They may run only after that line; a hook called while the runtime is being built would
  // throw a ReferenceError.
  const providers = new ProviderRuntime({
    // The version is a fixed text, whatever executable the test passes.
    locate: () => Effect.succeed({ executable, version: '1.0.0', source: 'system' }),
    useSettings: { off: () => [], set: () => Effect.void },
    processes: new ProviderProcesses(),
    hooks: {
      isProviderAssigned: () => true,
      isProviderBusy: (provider) => turns.isProviderBusy(provider),
      isAgentBusy: (agentId) => turns.isAgentBusy(agentId),
      sharedRoot: () => userDataPath,
      // The client goes along with each notification, so the turns learn which process sent it.
      bindClient: (client) =>
        client.on('notification', (notification) => turns.lifecycle.handleNotification(notification, client)),
      onProviderReady: (provider) => turns.providerReady(provider),
      onProviderUnavailable: (provider) => turns.providerUnavailable(provider),
      onProviderLost: (client) => turns.clientLost(client),
      onClientStopped: (client) => turns.clientStopped(client),
      onProviderResumed: (provider) => turns.providerResumed(provider),
      onAgentClientLost: (agentId, client) => turns.agentClientLost(agentId, client),
    },
    clientContext: bareContext,
    drivers: [codexDriver],
    accounts: null,
    signIns: null,
    // What the runtime itself emits or reports is dropped. The caller's `emit` and `emitError` are
    // given only to the conversations and turns.
    emit: () => {},
    reportFailure: () => {},
    timing: { retryDelaysMs: [10, 100, 1000] },
  });
  const { conversations, turns } = scriptedTurns({
    database,
    mailbox,
    agents: {
      // The thread id must match the rows inserted above, hence the same `chatOf`.
      list: () => agentIds.map((id) => ({ id, threadId: chatOf(id), provider: 'codex', model: 'gpt-6-luna' })),
      ensureThreadIdNow: chatOf,
    },
    providers,
    emit,
    emitError,
    isStopping: () => isStopping,
    workspacePath: userDataPath,
  });
  // This must come before the programs start: from then on `onProviderReady` can reach the turns,
  // and turns cut off by the last run should be settled by then.
  turns.recovery.recoverPersistedTurns();
  await Effect.runPromise(providers.start);
  return {
    database,
    mailbox,
    conversations,
    turns,
    // The flag goes up before anything ends, so what fails from here on can be told from a real
    // loss. Turns stop while their programs still run, and the database closes last because the
    // mailbox and conversations were built on it.
    stop: async () => {
      isStopping = true;
      await Effect.runPromise(turns.stop);
      await Effect.runPromise(providers.stop);
      conversations.dispose();
      mailbox.dispose();
      database.close();
    },
  };
};
