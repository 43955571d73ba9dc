import { agentProviderName } from '@tevu/contracts/agent-providers';
import type { ProviderId } from '@tevu/contracts/agents';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { createTevuLogger } from '../../core/logger.ts';
import { BackgroundWork } from '../../providers/runtime/background.ts';
import type { RunningTurn } from './running-turns.ts';

const logger = createTevuLogger('turns');

/** A program without a network retries for minutes. People should not have to wait for that. */
const SILENCE_MS = 8000;
const RECHECK_MS = 5000;

/** Whether this computer reaches the network on which the provider depends. */
export type NetworkProbe = (provider: ProviderId) => Effect.Effect<'online' | 'offline', unknown>;

/** Where the application keeps that a provider's models cannot be reached. */
export interface OutageMarks {
  modelRecoveryPaused(provider: ProviderId): boolean;
  modelUnreachable(provider: ProviderId): void;
  modelReachable(provider: ProviderId): void;
}

interface Ports {
  readonly probe: NetworkProbe;
  readonly outages: OutageMarks;
  readonly stop: (turn: RunningTurn, message: string) => void;
}

/** Stops turns that stay silent because this computer is offline, and says when it is online again. */
export class OfflineWatch {
  readonly #ports: Ports;
  readonly #watched = new Set<ProviderId>();
  readonly #background = new BackgroundWork();

  constructor(ports: Ports) {
    this.#ports = ports;
  }

  watch(turn: RunningTurn): void {
    const { probe, stop } = this.#ports;
    const { provider } = turn.client;
    this.#background.open();
    const isSilent = () => turn.firstOutputAt === null && !turn.isEnding;
    const check = Effect.gen({ self: this }, function* () {
      yield* Effect.sleep(SILENCE_MS);
      if (!isSilent() || (yield* probe(provider)) !== 'offline') return;
      // A network that changes is away for a moment.
      yield* Effect.sleep(RECHECK_MS);
      if (!isSilent() || (yield* probe(provider)) !== 'offline' || !isSilent()) return;
      logger.info('A turn stopped because the computer is offline.', { provider });
      this.#publish(provider, probe);
      stop(turn, sourceText('error.provider.turnOffline', { provider: agentProviderName(provider) }));
    });
    this.#background.run(
      Effect.catchCause(check, (cause) =>
        Effect.sync(() => logger.warn('The offline check of a turn failed.', { provider }, cause)),
      ),
    );
  }

  dispose(): void {
    Effect.runFork(this.#background.close);
  }

  /** Shows the provider's models as unreachable until the network is back. */
  #publish(provider: ProviderId, probe: NetworkProbe): void {
    const { outages } = this.#ports;
    if (this.#watched.has(provider)) return;
    this.#watched.add(provider);
    outages.modelUnreachable(provider);
    const isBack = Effect.gen(function* () {
      if (outages.modelRecoveryPaused(provider)) return false;
      return (yield* probe(provider)) !== 'offline' && !outages.modelRecoveryPaused(provider);
    });
    const wait = Effect.gen(function* () {
      while (!(yield* isBack)) yield* Effect.sleep(RECHECK_MS);
      outages.modelReachable(provider);
    });
    this.#background.run(
      Effect.ensuring(
        Effect.ignore(wait),
        Effect.sync(() => this.#watched.delete(provider)),
      ),
    );
  }
}
