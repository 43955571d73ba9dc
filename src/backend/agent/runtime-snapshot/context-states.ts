import { randomUUID } from 'node:crypto';
import { anyText, decoder, list, record } from '@tevu/contracts/decoder-kit';
import { type AgentContextState, type AgentContextUsage, agentContextUsage } from '@tevu/contracts/runtime-snapshot';
import { Effect, Semaphore } from 'effect';
import type { ProviderSessions } from '../../conversations/provider-sessions.ts';
import { createTevuLogger } from '../../core/logger.ts';
import { isMissing, readPreferenceFile, writePreferenceFile } from '../../core/preference-file.ts';
import type { ProviderNotificationParams } from '../../providers/clients/contract.ts';
import type { StoredAgent } from '../roster/stored-agent.ts';

const logger = createTevuLogger('context-states');

/** Programs tell this after every answer of their model, which can be many times in a second. */
const COLLECT_MS = 500;

const decodeFile = decoder(
  record({ sessions: list(record({ externalSessionId: anyText, usage: agentContextUsage })) }),
  'Invalid context states.',
);

export interface ContextStatesOptions {
  readonly file: string;
  readonly sessions: Pick<ProviderSessions, 'activeProviderSession' | 'listExternalSessionIds'>;
  readonly changed: () => void;
}

type ShownCompaction = NonNullable<AgentContextState['compaction']>;

/** How full the context of each session is, as its program told last. After a restart it is known before the program runs. */
export class ContextStates {
  readonly #options: ContextStatesOptions;
  readonly #usages = new Map<string, AgentContextUsage>();
  readonly #compactions = new Map<string, ShownCompaction>();
  /** How long the last one of each session took. */
  readonly #durations = new Map<string, number>();
  /** One after the other: an earlier write that ends later would bring back what it knew. */
  readonly #writes = Semaphore.makeUnsafe(1);
  #change: NodeJS.Timeout | undefined;

  constructor(options: ContextStatesOptions) {
    this.#options = options;
  }

  readonly load = Effect.fn('ContextStates.load')({ self: this }, function* () {
    const { file, sessions, changed } = this.#options;
    const stored = yield* readPreferenceFile(file, decodeFile).pipe(
      Effect.catch((failure) => {
        if (!isMissing(failure)) logger.warn('How full the chats are is not known until their programs tell it.', failure);
        return Effect.succeed({ sessions: [] });
      }),
    );
    const known = new Set(sessions.listExternalSessionIds());
    for (const { externalSessionId, usage } of stored.sessions) {
      if (known.has(externalSessionId) && !this.#usages.has(externalSessionId)) this.#usages.set(externalSessionId, usage);
    }
    if (this.#usages.size > 0) changed();
  });

  observe(externalSessionId: string, { tokenUsage }: ProviderNotificationParams['thread/tokenUsage/updated']): void {
    const { last, modelContextWindow, estimated, categories } = tokenUsage;
    const usage = {
      usedTokens: last.totalTokens,
      windowTokens: modelContextWindow,
      nativeManaged: true,
      autoCompactAt: null,
      ...(estimated !== undefined && { estimated }),
      ...(categories !== undefined && { categories }),
    };
    if (!agentContextUsage.is(usage)) return;
    this.#usages.set(externalSessionId, usage);
    const compaction = this.#compactions.get(externalSessionId);
    if (compaction?.status === 'completed' && compaction.afterTokens === undefined) {
      this.#compactions.set(externalSessionId, { ...compaction, afterTokens: usage.usedTokens });
    }
    this.#changed();
  }

  /** A compaction begins, or the one that runs has ended. */
  observeCompaction(externalSessionId: string, status: ShownCompaction['status']): void {
    const known = this.#compactions.get(externalSessionId);
    if (status === 'running' && known?.status === 'running') return;
    const expectedMs = this.#durations.get(externalSessionId);
    const beforeTokens = this.#usages.get(externalSessionId)?.usedTokens;
    const begun: ShownCompaction = {
      id: randomUUID(),
      startedAt: Date.now(),
      status,
      ...(expectedMs !== undefined && { expectedMs }),
      ...(beforeTokens !== undefined && { beforeTokens }),
    };
    const next = status === 'running' || known === undefined ? begun : { ...known, status };
    if (status === 'completed' && known?.status === 'running') {
      this.#durations.set(externalSessionId, Math.max(1, Date.now() - known.startedAt));
    }
    this.#compactions.set(externalSessionId, next);
    this.#options.changed();
  }

  /** A new session goes on with what the old one had become too long for. */
  moveCompaction(from: string, to: string): void {
    const compaction = this.#compactions.get(from);
    if (compaction) this.#compactions.set(to, { ...compaction, status: 'completed' });
  }

  forget(externalSessionId: string): void {
    this.#compactions.delete(externalSessionId);
    this.#durations.delete(externalSessionId);
    if (this.#usages.delete(externalSessionId)) this.#changed();
  }

  /** The states of the agents' own chats. */
  of(agents: readonly StoredAgent[]): AgentContextState[] {
    if (this.#usages.size === 0) return [];
    return agents.flatMap(({ id: agentId, threadId, provider }) => {
      const session = threadId && this.#options.sessions.activeProviderSession(threadId, provider);
      const usage = session && this.#usages.get(session.externalSessionId);
      const compaction = this.#compactions.get((session || null)?.externalSessionId ?? '') ?? null;
      return usage ? [{ agentId, threadId, usage, compaction }] : [];
    });
  }

  /** Writes what has not been written yet, and ends when everything is. */
  readonly stop: Effect.Effect<void> = Effect.suspend(() =>
    this.#change ? this.#save() : this.#writes.withPermits(1)(Effect.void),
  );

  #changed(): void {
    this.#change ??= setTimeout(() => {
      this.#options.changed();
      Effect.runFork(this.#save());
    }, COLLECT_MS).unref();
  }

  #save(): Effect.Effect<void> {
    clearTimeout(this.#change);
    this.#change = undefined;
    const write = Effect.suspend(() => {
      const sessions = Array.from(this.#usages, ([externalSessionId, usage]) => ({ externalSessionId, usage }));
      return writePreferenceFile(this.#options.file, { sessions });
    });
    return Effect.catch(this.#writes.withPermits(1)(write), (failure) =>
      Effect.sync(() => logger.warn('How full the chats are could not be kept.', failure)),
    );
  }
}
