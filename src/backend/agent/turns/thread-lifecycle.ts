import type { AgentSummary } from '@tevu/contracts/agents';
import { decodeRecord, requiredString } from '@tevu/contracts/decoder-kit';
import { Effect } from 'effect';
import type { Conversations } from '../../conversations/conversations.ts';
import { causeHelpers } from '../../core/effect-boundary.ts';
import { createTevuLogger } from '../../core/logger.ts';
import type { DatabaseCore } from '../../database/database-core.ts';
import type { MailboxStore } from '../../mailbox/mailbox-store.ts';
import type { ContextCompaction } from '../../neighbours/context-compaction.ts';
import { isArchivedCodexThread } from '../../providers/clients/codex/codex-diagnostics.ts';
import { providerIdentity } from '../../providers/clients/codex/codex-turn-settings.ts';
import type { AgentProviderClient } from '../../providers/clients/contract.ts';
import { isMissingProviderSessionError } from '../../providers/clients/provider-diagnostics.ts';
import { agentOf, namesOf, type PromptTexts, type TurnAgents } from './collaborators.ts';
import { handoffText } from './handoff-text.ts';
import type { IdleSessions } from './idle-sessions.ts';
import { SessionFiles, ThreadOperationFailed } from './session-files.ts';
import type { SessionParameters } from './session-parameters.ts';

export { ThreadOperationFailed } from './session-files.ts';

const logger = createTevuLogger('threads');
const { rewrap, sync } = causeHelpers(ThreadOperationFailed);

export interface ThreadLifecycleOptions {
  readonly database: DatabaseCore;
  readonly agents: TurnAgents;
  readonly mailbox: MailboxStore;
  readonly conversations: Conversations;
  readonly compaction: ContextCompaction;
  readonly idleSessions: IdleSessions;
  readonly prompts: PromptTexts;
  readonly parameters: SessionParameters;
}

/** Once can be chance. Then a new session is better than a chat that ends the program for all. */
const DEADLY = 2;

type SessionOperation<Value> = Effect.Effect<Value, ThreadOperationFailed>;
type IdleSessionState = 'gone' | 'held' | 'idle';

const decodeStartedThread = (value: unknown): string =>
  requiredString(decodeRecord(decodeRecord(value, 'thread answer').thread, 'thread'), 'id');

/**
 * Gives every chat its one session of an agent program. A session that is gone, or no longer fits, gives way to a new one,
 * which first reads what was said so far.
 */
export class ThreadLifecycle {
  readonly #options: ThreadLifecycleOptions;
  readonly #files: SessionFiles;
  /** What sessions must still read, by their external ids. */
  readonly #handoffs = new Map<string, string>();
  readonly #refreshHolds = new Map<string, { all: number; ofChat: number }>();
  readonly #toRefresh = new Set<string>();
  /** How often a program ended while it loaded a session. */
  readonly #deaths = new Map<string, number>();

  constructor(options: ThreadLifecycleOptions) {
    this.#options = options;
    this.#files = new SessionFiles(options.database.userDataPath);
  }

  /** The program's own id of the session for the thread's next turn, which the client then has loaded. */
  readonly ensureProviderThread = Effect.fn('ThreadLifecycle.ensureProviderThread')(
    { self: this },
    function* (agent: AgentSummary, client: AgentProviderClient, threadId: string) {
      const { conversations } = this.#options;
      const { threads } = conversations.runtime;
      const session = conversations.sessions.activeProviderSession(threadId, client.provider);
      if (session === null) return yield* this.#start(agent, client, threadId);
      const { externalSessionId: externalThreadId } = session;
      threads.bindThread(externalThreadId, agent.id, threadId);
      if (!this.#handoffs.has(externalThreadId)) {
        const text = yield* this.#files.read('handoffs', externalThreadId);
        if (text !== null) this.#handoffs.set(externalThreadId, text);
      }
      if (client.provider === 'codex' && !(yield* this.#beganAsNow(agent, externalThreadId))) {
        return yield* this.#replace(agent, client, threadId, externalThreadId, 'configuration-change');
      }
      if (threads.loadedClientFor(externalThreadId) === client) return externalThreadId;
      const isLoaded =
        (this.#deaths.get(externalThreadId) ?? 0) < DEADLY && (yield* this.#resume(agent, client, threadId, externalThreadId));
      return isLoaded ? externalThreadId : yield* this.#replace(agent, client, threadId, externalThreadId, 'missing-session');
    },
  );

  /** What the session's next turn must read before anything else. It stays until `handoffTaken`. */
  pendingHandoff(externalThreadId: string): string | null {
    return this.#handoffs.get(externalThreadId) ?? null;
  }

  /** The program has the turn that began with the text. */
  handoffTaken(externalThreadId: string): void {
    if (!this.#handoffs.delete(externalThreadId)) return;
    this.#forgetFile(this.#files.remove('handoffs', externalThreadId));
  }

  readonly #start = Effect.fn('ThreadLifecycle.start')(
    { self: this },
    function* (agent: AgentSummary, client: AgentProviderClient, threadId: string) {
      const { agents, conversations, database, parameters, prompts } = this.#options;
      const { runtime, sessions, queries } = conversations;
      const isContinued = sessions.listProviderSessions(threadId).length > 0;
      const text = isContinued
        ? yield* sync(() => handoffText({ queries, prompts, names: namesOf(agents) }, agent.id, threadId))
        : null;
      const place = { threadId, isSideThread: runtime.isTaskThread(threadId) };
      const params = yield* parameters.start(agent, client, place);
      const externalThreadId = yield* rewrap(client.request('thread/start', params, decodeStartedThread));
      // Before anybody can find the session: it must never be without its past.
      yield* this.#files.write('toolsets', externalThreadId, parameters.startFingerprint(agent));
      if (text !== null) yield* this.#files.write('handoffs', externalThreadId, text);
      yield* sync(() =>
        database.transaction(() => {
          // A session of another program does not know what is said from now on.
          sessions.deactivateProviderSessions(threadId);
          sessions.bindProviderSession({
            threadId,
            provider: client.provider,
            externalSessionId: externalThreadId,
            model: agent.model,
            effort: agent.reasoningEffort,
          });
        }),
      );
      if (text !== null) this.#handoffs.set(externalThreadId, text);
      runtime.threads.bindThread(externalThreadId, agent.id, threadId);
      runtime.threads.loadThread(externalThreadId, client);
      return externalThreadId;
    },
  );

  #replace(
    agent: AgentSummary,
    client: AgentProviderClient,
    threadId: string,
    externalThreadId: string,
    reason: 'configuration-change' | 'missing-session' | 'full-context',
  ): SessionOperation<string> {
    return Effect.tap(this.#start(agent, client, threadId), () =>
      Effect.sync(() => {
        logger.info('A session was replaced.', { agentId: agent.id, provider: client.provider, reason });
        this.#forget(externalThreadId);
      }),
    );
  }

  /** False when the program no longer has the session. */
  #resume(
    agent: AgentSummary,
    client: AgentProviderClient,
    threadId: string,
    externalThreadId: string,
  ): SessionOperation<boolean> {
    const { conversations, parameters } = this.#options;
    const { runtime } = conversations;
    const place = { threadId, isSideThread: runtime.isTaskThread(threadId) };
    return Effect.flatMap(parameters.resume(agent, client, place, externalThreadId), (params) => {
      const resume = client.request('thread/resume', params, () => null);
      const unarchive = client.request('thread/unarchive', { threadId: externalThreadId }, () => null);
      return resume.pipe(
        // Somebody put it away in the program itself.
        Effect.catchIf(
          ({ message }) => client.provider === 'codex' && isArchivedCodexThread(message),
          () => Effect.andThen(unarchive, resume),
        ),
        Effect.map(() => {
          runtime.threads.loadThread(externalThreadId, client);
          return true;
        }),
        Effect.catch((failure) =>
          isMissingProviderSessionError(failure, client.provider)
            ? Effect.succeed(false)
            : Effect.fail(new ThreadOperationFailed({ cause: failure.cause })),
        ),
      );
    });
  }

  /** Whether a session that starts now would be told the same. */
  #beganAsNow(agent: AgentSummary, externalThreadId: string): SessionOperation<boolean> {
    return Effect.map(
      this.#files.read('toolsets', externalThreadId),
      (fingerprint) => fingerprint === this.#options.parameters.startFingerprint(agent),
    );
  }

  #forget(externalThreadId: string): void {
    const { compaction, conversations, idleSessions } = this.#options;
    const { threads } = conversations.runtime;
    const client = threads.loadedClientFor(externalThreadId);
    threads.unbindThread(externalThreadId);
    if (client !== null) idleSessions.over(externalThreadId, client);
    compaction.forgetThread(externalThreadId);
    this.#handoffs.delete(externalThreadId);
    this.#forgetFile(this.#files.removeAll(externalThreadId));
  }

  /** What is left over goes with the next start. */
  #forgetFile(removal: SessionOperation<void>): void {
    Effect.runFork(
      Effect.catch(removal, (failure) => Effect.sync(() => logger.warn('A file of a session could not be removed.', failure))),
    );
  }

  // Sessions that end.

  /** The session is used no more; the thread's next turn starts another. Nothing happens when another one is active already. */
  retireProviderSession(externalThreadId: string): void {
    const { conversations } = this.#options;
    const threadId = conversations.runtime.threads.publicThreadId(externalThreadId);
    if (threadId === null || !this.#isActive(threadId, externalThreadId)) return;
    conversations.sessions.deactivateProviderSessions(threadId);
    this.#forget(externalThreadId);
  }

  /** The person cleared the context: the next session of the thread reads nothing from before the mark in the chat. */
  endThreadContext(threadId: string): void {
    const { sessions } = this.#options.conversations;
    const active = sessions.listProviderSessions(threadId).filter(({ state }) => state === 'active');
    sessions.deactivateProviderSessions(threadId);
    for (const { externalSessionId } of active) this.#forget(externalSessionId);
  }

  /** The conversation goes on in a new session, which first reads a short account of it. Answers the new session's id. */
  rotateSession(agentId: string, client: AgentProviderClient, externalThreadId: string): SessionOperation<string> {
    return Effect.suspend(() => {
      const threadId = this.#options.conversations.runtime.threads.publicThreadId(externalThreadId);
      const agent = agentOf(this.#options.agents, agentId);
      if (threadId === null || agent === null) {
        return Effect.fail(new ThreadOperationFailed({ cause: new Error('The session serves no chat.') }));
      }
      return this.#replace(agent, client, threadId, externalThreadId, 'full-context');
    });
  }

  /** A fresh session can take the place of this one with nothing lost. */
  rotatesSession(agentId: string, externalThreadId: string): boolean {
    const { runtime } = this.#options.conversations;
    const threadId = runtime.threads.publicThreadId(externalThreadId);
    if (threadId === null || agentOf(this.#options.agents, agentId) === null || runtime.isTaskThread(threadId)) return false;
    return this.#isActive(threadId, externalThreadId);
  }

  /** The thread of a side task is deleted, with everything that its sessions left. */
  deleteProviderSessionFiles(externalThreadId: string): SessionOperation<void> {
    this.#forget(externalThreadId);
    return this.#files.removeAll(externalThreadId);
  }

  /** At start, before anything uses a session. */
  readonly reconcileProviderSessionFiles: SessionOperation<void> = Effect.suspend(() =>
    this.#files.keepOnly(this.#options.conversations.sessions.listExternalSessionIds()),
  );

  #isActive(threadId: string, externalThreadId: string): boolean {
    return this.#options.conversations.sessions
      .listProviderSessions(threadId)
      .some(({ externalSessionId, state }) => externalSessionId === externalThreadId && state === 'active');
  }

  // Sessions that must load anew, because what their agent is told has changed.

  /** Keeps the agent's sessions loaded until it is released: somebody is about to use one. */
  holdRuntimeRefresh(agentId: string, isSideThread = false): () => void {
    const holds = this.#refreshHolds.get(agentId) ?? { all: 0, ofChat: 0 };
    this.#refreshHolds.set(agentId, holds);
    const count = (change: number) => {
      holds.all += change;
      if (!isSideThread) holds.ofChat += change;
    };
    count(1);
    let isOpen = true;
    return () => {
      if (isOpen) count(-1);
      isOpen = false;
    };
  }

  /** The agent's sessions load anew before their next turns. */
  markForRefresh(agentId: string): void {
    this.#toRefresh.add(agentId);
  }

  /** Called before a turn starts; `starting` are the deliveries that it will read. */
  applyPendingRuntimeRefresh(agent: AgentSummary, starting: ReadonlySet<string> = new Set()): void {
    const { agents, compaction, conversations, mailbox } = this.#options;
    const { runtime, sessions } = conversations;
    const identity = providerIdentity(agent);
    const isReset = agent.sessionSettingResets?.includes(identity) === true;
    if (!isReset && !this.#toRefresh.has(agent.id)) return;
    const isHeld =
      this.#refreshHolds.get(agent.id)?.all ||
      compaction.heldThreads(agent.id).length > 0 ||
      mailbox.startingDeliveriesForAgent(agent.id).some(({ delivery }) => !starting.has(delivery.id));
    if (isHeld) return;
    const working = new Set(runtime.activeSnapshots().map(({ threadId }) => threadId));
    const threadIds = sessions.activeProviderSessionThreads(agent.id);
    for (const threadId of threadIds.filter((id) => !working.has(id))) {
      for (const session of sessions.listProviderSessions(threadId)) runtime.threads.unloadThread(session.externalSessionId);
    }
    if (threadIds.some((id) => working.has(id))) return;
    this.#toRefresh.delete(agent.id);
    if (isReset) agents.clearSessionSettingReset(agent.id, identity);
  }

  /** Whether the context of the agent's own chat must stay as it is for now. */
  mainContextBusy(agent: Pick<AgentSummary, 'id'>): boolean {
    const { compaction, conversations, mailbox } = this.#options;
    const { runtime } = conversations;
    const isOfChat = (externalThreadId: string) => !runtime.isTaskThread(runtime.threads.publicThreadId(externalThreadId) ?? '');
    return (
      (this.#refreshHolds.get(agent.id)?.ofChat ?? 0) > 0 ||
      compaction.heldThreads(agent.id).some(isOfChat) ||
      mailbox.startingDeliveriesForAgent(agent.id).some(({ taskId }) => taskId === undefined) ||
      runtime.workingSnapshot(agent.id) !== null
    );
  }

  /** What may be done with a loaded session that nobody used for a while. */
  idleSessionState(
    externalThreadId: string,
    client: AgentProviderClient,
    isHeld: (agentId: string) => boolean,
  ): IdleSessionState {
    const { compaction, conversations, mailbox } = this.#options;
    const { runtime } = conversations;
    const { threads } = runtime;
    const scope = threads.openThreadScope(externalThreadId, client);
    if (scope === null || threads.isRoutineSession(externalThreadId) || !this.#isActive(scope.threadId, externalThreadId)) {
      return 'gone';
    }
    const { agentId, threadId } = scope;
    const isUsed =
      isHeld(agentId) ||
      (this.#refreshHolds.get(agentId)?.all ?? 0) > 0 ||
      compaction.heldThreads(agentId).length > 0 ||
      mailbox.startingDeliveriesForAgent(agentId).length > 0 ||
      runtime.activeSnapshots().some((snapshot) => snapshot.threadId === threadId);
    return isUsed ? 'held' : 'idle';
  }
}
