import { Cause, Effect } from 'effect';
import { createTevuLogger } from '../../core/logger.ts';
import type { AgentSteps } from './agent-steps.ts';
import type { AgentUpdates } from './agent-updates.ts';
import type { AgentCollaborators } from './collaborators.ts';
import { type AgentOperationFailed, rewrap, sync } from './failures.ts';

const logger = createTevuLogger('agent-service');

/** A window that was closed in the middle of a send may ask for its message again after this long. */
const SEND_RETRY_WINDOW_MS = 30 * 24 * 60 * 60_000;

export interface Life {
  /** Before any page is there: the mail can be read, and what the last run left open is settled as far as it is known. */
  readonly open: Effect.Effect<void, AgentOperationFailed>;
  /** The programs start. What waits for one of them begins as soon as that one is ready. */
  readonly start: Effect.Effect<void, AgentOperationFailed>;
}

const runSteps = (steps: AgentSteps['open']) =>
  Effect.forEach(
    steps,
    (step) =>
      Effect.catchCause(step, (cause) =>
        Effect.sync(() => logger.error('An area did not start with the agents.', Cause.squash(cause))),
      ),
    { discard: true },
  );

export const life = (
  {
    agents: { store },
    conversations,
    delegations,
    events,
    mailbox,
    preferredRuntime,
    providers,
    startProviders,
    steps,
    turns,
  }: AgentCollaborators,
  updates: AgentUpdates,
  restoreFailures: Effect.Effect<void>,
): Life => ({
  open: Effect.gen(function* () {
    yield* rewrap(mailbox.initialize());
    yield* rewrap(turns.threads.reconcileProviderSessionFiles);
    yield* sync(() => {
      mailbox.forgetIdempotencyKeys('user-send:', new Date(Date.now() - SEND_RETRY_WINDOW_MS).toISOString());
      turns.recovery.recoverPersistedTurns();
      for (const { id } of store.list()) {
        updates.applyPendingRuntime(id);
        conversations.sync.emitQueue(id);
      }
    });
    yield* restoreFailures;
    yield* runSteps(steps.open);
  }).pipe(Effect.withSpan('AgentService.open')),

  start: Effect.gen(function* () {
    // Handoffs that a person had allowed when the application ended.
    yield* delegations
      .resume()
      .pipe(Effect.catch((failure) => Effect.sync(() => events.emitError('delegation_resume_failed', failure))));
    const { provider } = yield* preferredRuntime;
    providers.prefer(provider);
    yield* startProviders;
    yield* runSteps(steps.start);
  }).pipe(Effect.withSpan('AgentService.start')),
});
