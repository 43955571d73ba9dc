import { join } from 'node:path';
import { decoder, identifier, mapOf, record } from '@tevu/contracts/decoder-kit';
import type { TurnReference } from '@tevu/contracts/message-requests';
import { Effect } from 'effect';
import { createTevuLogger } from '../../core/logger.ts';
import { PreferenceFile } from '../../core/preference-file.ts';
import type { AgentCollaborators } from './collaborators.ts';

const logger = createTevuLogger('failed-turns');

export interface FailedTurns {
  /** A message came to no turn; the try has an id of its own. */
  noteFailedStart(attempt: TurnReference): void;
  /** The person has seen to the failure. */
  acknowledgeFailedTurn(turn: TurnReference): void;
}

/** By agent, what last went wrong in its own chat, until somebody sees to it or the agent works again. */
export type CurrentFailures = ReadonlyMap<string, string>;

const MOST_AGENTS = 10_000;
const decodeSeen = decoder(record({ seen: mapOf(identifier, MOST_AGENTS) }), 'Invalid list of seen failures.');

export const failedTurns = (
  { agents: { store }, database, events, mailbox }: Pick<AgentCollaborators, 'agents' | 'database' | 'events' | 'mailbox'>,
  acknowledged: () => void,
): FailedTurns & { readonly currentFailures: CurrentFailures; readonly restoreFailures: Effect.Effect<void> } => {
  const currentFailures = new Map<string, string>();
  /** The messages still say that they failed; this says which of the failures the person knows of. */
  const file = new PreferenceFile<{ readonly seen: Readonly<Record<string, string>> }>({
    path: join(database.userDataPath, 'seen-failures.json'),
    defaultValue: { seen: {} },
    decode: decodeSeen,
  });
  events.subscribe((event) => {
    if (event.type !== 'turn-started' && event.type !== 'turn-completed') return;
    const { agentId, threadId, turnId } = event;
    if (store.get(agentId)?.threadId !== threadId) return;
    if (event.type === 'turn-started') currentFailures.delete(agentId);
    else if (event.status === 'failed') currentFailures.set(agentId, turnId);
  });
  const keepSeen = (agentId: string, turnId: string) =>
    file
      .update(({ seen }) => ({
        seen: { ...Object.fromEntries(Object.entries(seen).filter(([id]) => store.get(id) !== null)), [agentId]: turnId },
      }))
      .pipe(Effect.catch((failure) => Effect.sync(() => logger.warn('A failure will show again after a restart.', failure))));
  return {
    currentFailures,
    restoreFailures: Effect.gen(function* () {
      yield* file.load().pipe(Effect.catch((failure) => Effect.sync(() => logger.warn('Seen failures show again.', failure))));
      const { seen } = file.get();
      for (const { id } of store.list()) {
        const last = mailbox.lastEndedInChat(id);
        if (last?.status === 'failed' && last.attemptId && seen[id] !== last.attemptId) currentFailures.set(id, last.attemptId);
      }
    }),
    noteFailedStart: ({ agentId, turnId }) => void currentFailures.set(agentId, turnId),
    acknowledgeFailedTurn: ({ agentId, turnId }) => {
      if (currentFailures.get(agentId) !== turnId) return;
      currentFailures.delete(agentId);
      Effect.runFork(keepSeen(agentId, turnId));
      acknowledged();
    },
  };
};
