/** The last known limits of each provider's own sign-in. */
import { agentProviderDescriptor, agentProviderName } from '@tevu/contracts/agent-providers';
import type { ProviderId } from '@tevu/contracts/agents';
import type { UsageResetOutcome } from '@tevu/contracts/provider-administration';
import type { AccountUsage, UsageLimit } from '@tevu/contracts/provider-status';
import { isDynamicRecord } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect, Result } from 'effect';
import { createTevuLogger } from '../../core/logger.ts';
import { decodeAccountRateLimitsReadResult, decodeAccountRateLimitsUpdated } from '../clients/account-records.ts';
import type { AgentProviderClient, ProviderRateLimits } from '../clients/contract.ts';
import { normalizeAccountUsage } from './account-usage.ts';
import { ProviderOperationFailed } from './hooks.ts';
import type { ProviderTable } from './provider-table.ts';

const logger = createTevuLogger('provider-usage');

const hasWindow = ({ primary, secondary }: UsageLimit): boolean => primary !== null || secondary !== null;

export class ProviderUsage {
  readonly #providers: ProviderTable;
  readonly #readTimeoutMs: number;
  readonly #changed: (usage: AccountUsage) => void;
  readonly #last = new Map<ProviderId, UsageLimit>();

  constructor(providers: ProviderTable, readTimeoutMs: number, changed: (usage: AccountUsage) => void) {
    this.#providers = providers;
    this.#readTimeoutMs = readTimeoutMs;
    this.#changed = changed;
  }

  /** Of the connected providers that report limits. Pages replace all of theirs by it. */
  get current(): AccountUsage {
    return { limits: this.#providers.all.flatMap(({ id, isConnected }) => (isConnected ? (this.#last.get(id) ?? []) : [])) };
  }

  /** A program tells its limits while it works. It leaves out what did not change, and other buckets than its own don't count. */
  push(id: ProviderId, params: unknown): void {
    const pushed = Result.try(() => decodeAccountRateLimitsUpdated(params));
    if (Result.isFailure(pushed) || (pushed.success.limitId ?? id) !== id) return;
    const [limit] = normalizeAccountUsage({ rateLimits: pushed.success }).limits;
    if (!limit || !hasWindow(limit)) return;
    const last = this.#last.get(id);
    const primary = limit.primary ?? last?.primary ?? null;
    this.#last.set(id, { ...last, id, primary, secondary: limit.secondary ?? last?.secondary ?? null });
    this.#changed(this.current);
  }

  /** Asks the programs that run. One that does not answer keeps its last reading; one that has no limits loses it. */
  readonly read: Effect.Effect<AccountUsage> = Effect.suspend(() => {
    const running = this.#providers.all.flatMap(({ id, client }) =>
      client && agentProviderDescriptor(id).reportsUsage ? [{ id, client }] : [],
    );
    const readings = Effect.forEach(running, ({ id, client }) => Effect.ignore(this.#readOne(id, client)), {
      concurrency: 'unbounded',
      discard: true,
    });
    return Effect.map(readings, () => this.current);
  });

  #rateLimits(id: ProviderId, client: AgentProviderClient): Effect.Effect<ProviderRateLimits, Error> {
    const model = agentProviderDescriptor(id).defaultUsageModel;
    const options = { timeoutMs: this.#readTimeoutMs };
    return client.request('account/rateLimits/read', model ? { model } : {}, decodeAccountRateLimitsReadResult, options);
  }

  #readOne(id: ProviderId, client: AgentProviderClient): Effect.Effect<void, Error> {
    return Effect.map(this.#rateLimits(id, client), (rateLimits) => {
      const [limit] = normalizeAccountUsage(rateLimits, agentProviderDescriptor(id).defaultUsageModel).limits;
      if (limit && hasWindow(limit)) this.#last.set(id, { ...limit, id });
      else this.#last.delete(id);
    });
  }

  /** How often the limits of the provider's own sign-in can still be reset. */
  resetsLeft(id: ProviderId): Effect.Effect<number> {
    const provider = this.#providers.find(id);
    if (!provider?.client || !provider.driver.resetUsage) return Effect.succeed(0);
    return Effect.match(this.#rateLimits(id, provider.client), {
      onSuccess: ({ rateLimitResetCredits: credits }) => (isDynamicRecord(credits) && Number(credits.availableCount)) || 0,
      onFailure: () => 0,
    });
  }

  reset(id: ProviderId): Effect.Effect<UsageResetOutcome, ProviderOperationFailed> {
    return Effect.gen({ self: this }, function* () {
      const name = { provider: agentProviderName(id) };
      const fail = (cause: unknown) => new ProviderOperationFailed({ cause });
      const provider = this.#providers.find(id);
      const resetUsage = provider?.driver.resetUsage;
      if (!provider || !resetUsage)
        return yield* Effect.fail(fail(new Error(sourceText('error.provider.usageResetUnsupported', name))));
      yield* provider.ensure;
      const { client } = provider;
      if (!client) return yield* Effect.fail(fail(new Error(sourceText('error.provider.accountNeedsConnection', name))));
      const outcome = yield* Effect.mapError(resetUsage(client), ({ cause }) => fail(cause));
      yield* Effect.match(this.#readOne(id, client), {
        onSuccess: () => this.#changed(this.current),
        onFailure: (failure) => logger.warn('The limits could not be read after a reset.', { provider: id }, failure),
      });
      return outcome;
    });
  }
}
