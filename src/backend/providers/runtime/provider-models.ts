/** The models that the running programs offer. */
import type { AgentModelOption, ProviderId } from '@tevu/contracts/agents';
import { isReasoningEffort, modelId } from '@tevu/contracts/agents';
import { clipText } from '@tevu/contracts/clip-text';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { Effect } from 'effect';
import { createTevuLogger } from '../../core/logger.ts';
import { type CodexModel, type CodexModelPage, decodeModelListResponse } from '../clients/codex/codex-records.ts';
import type { AgentProviderClient } from '../clients/contract.ts';
import type { SharedProvider } from './shared-provider.ts';

const logger = createTevuLogger('provider-models');

/** More pages than any program has; a program that pages in a circle ends here. */
const PAGES = 50;

/**
 * A tier may be found by its name, but its id is what counts: { id: 'priority', name: 'Fast' }
 * gives "priority". The additional tiers are searched only when no service tier matches; without
 * either the result is undefined.
 */
const fastTier = ({ serviceTiers = [], additionalSpeedTiers = [] }: CodexModel): string | undefined =>
  serviceTiers.find(({ id, name }) => id === 'fast' || name?.toLowerCase() === 'fast')?.id ??
  additionalSpeedTiers.find((tier) => tier === 'fast');

/**
 * Gives a list of one or none, so that flatMap drops hidden models and those with an unusable id.
 */
const modelOption = (provider: ProviderId, model: CodexModel): AgentModelOption[] => {
  // These defaults replace only undefined; a null displayName falls back to the id further down.
  const { model: id, displayName = id, description = '', defaultReasoningEffort, reasoningEffortConfigurable } = model;
  if (model.hidden || !modelId.is(id)) return [];
  // Efforts that the application does not know are dropped. If the default is unknown too, the
  // first one left takes its place, or "medium" when none is left.
  const efforts = (model.supportedReasoningEfforts ?? []).map(({ reasoningEffort }) => reasoningEffort).filter(isReasoningEffort);
  const fastServiceTier = fastTier(model);
  return [
    {
      provider,
      id,
      name: clipText(displayName ?? id, INPUT_LIMITS.modelName),
      description: clipText(description, INPUT_LIMITS.agentDescription),
      defaultReasoningEffort: isReasoningEffort(defaultReasoningEffort) ? defaultReasoningEffort : (efforts[0] ?? 'medium'),
      supportedReasoningEfforts: efforts,
      ...(reasoningEffortConfigurable !== undefined && { reasoningEffortConfigurable }),
      ...(fastServiceTier !== undefined && { fastServiceTier }),
    },
  ];
};

export class ProviderModels {
  readonly #providers: readonly SharedProvider[];
  readonly #timeoutMs: number;
  /**
   * Replaced per provider only after a complete read. The list of a disconnected provider stays
   * here, and the getter below hides it until the provider is connected again.
   */
  readonly #models = new Map<ProviderId, readonly AgentModelOption[]>();

  constructor(providers: readonly SharedProvider[], timeoutMs: number) {
    this.#providers = providers;
    this.#timeoutMs = timeoutMs;
  }

  /** As last read, of the connected providers. */
  get current(): AgentModelOption[] {
    return this.#providers.flatMap(({ id, isConnected }) => (isConnected ? (this.#models.get(id) ?? []) : []));
  }

  /** A program that does not answer keeps the models that it listed last. */
  readonly read: Effect.Effect<AgentModelOption[]> = Effect.suspend(() =>
    Effect.map(
      Effect.forEach(this.#providers, (provider) => this.readOf(provider), { concurrency: 'unbounded', discard: true }),
      () => this.current,
    ),
  );

  /**
   * Does not fail: a failed listing is logged, so one provider cannot spoil the read of the
   * others. Without a client the stored list stays as it is.
   */
  readOf({ id, client }: SharedProvider): Effect.Effect<void> {
    if (!client) return Effect.void;
    return Effect.match(this.#list(client), {
      onSuccess: (models) => {
        this.#models.set(
          id,
          models.flatMap((model) => modelOption(id, model)),
        );
      },
      onFailure: (failure) => logger.warn('A provider did not list its models.', { provider: id }, failure),
    });
  }

  /**
   * Collects the pages in order. If the third request fails, the first two pages are dropped with
   * it, so half a list never replaces a whole one.
   */
  #list(client: AgentProviderClient) {
    const options = { timeoutMs: this.#timeoutMs };
    return Effect.gen(function* () {
      const models: CodexModel[] = [];
      let cursor: string | undefined;
      // Ends at the first page without a cursor. After 50 pages it returns what it has gathered,
      // without a failure.
      for (let read = 0; read < PAGES; read++) {
        // The first request carries no cursor key at all.
        const params = cursor === undefined ? {} : { cursor };
        const page: CodexModelPage = yield* client.request('model/list', params, decodeModelListResponse, options);
        models.push(...page.data);
        cursor = page.nextCursor;
        if (cursor === undefined) break;
      }
      return models;
    });
  }
}
