/** Finds out which models a program has, and brings a session to the model, effort and settings that a turn asks for. */
import { setTimeout as delay } from 'node:timers/promises';
import { RequestError } from '@agentclientprotocol/sdk';
import type { ProviderId, ReasoningEffort, SessionSettingValue } from '@tevu/contracts/agents';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { createTevuLogger } from '../../../core/logger.ts';
import {
  type AcpConfigOption,
  type AcpModel,
  availableModels,
  currentListedModel,
  effortOptionOf,
  isAdditionalSetting,
  modelOptionOf,
  modelsFromSessionSetup,
  readConfigOptions,
  reasoningFromConfig,
} from './acp-models.ts';

/**
 * Two paths share the injected `request` function. Discovery opens a probe session, reads the
 * models from the setup answer, may select them one by one to learn their efforts, and closes the
 * probe if the program can. Configuration works on a caller's session: it sends the differences to
 * the wanted state in sequence and writes the answers back into the session object, so that later
 * steps see the options left by earlier ones. Waiting is bounded by `inTime`, which gives up on a
 * request without cancelling it. The class holds no state between calls; what must outlast a turn
 * lives in `ownSettings`.
 */
const logger = createTevuLogger('acp');

/** So that an answer leaves before the caller gives up. */
const RETURN_MARGIN_MS = 500;
const STILL_STARTING_PAUSE_MS = 500;
/**
 * Covers all models together, while `PROBE_TIMEOUT_MS` limits each one: five silent models use it
 * up, and the rest are not asked.
 */
const SWEEP_BUDGET_MS = 5000;
const CLEAN_UP_RESERVE_MS = 1000;
const PROBE_TIMEOUT_MS = 1000;

/** Failures that say nothing about the model. */
const NO_REJECTION = [-32_700, -32_600, -32_800];

/** The program refused the model or a setting of a turn. */
export class AcpTurnSetupRejectedError extends RequestError {
  override readonly name = 'AcpTurnSetupRejectedError';
  /**
   * The model the turn was to run on, even when the refused request was for an effort or another
   * setting.
   */
  readonly modelId: string;
  constructor(code: number, message: string, data: unknown, rejectedModelId: string) {
    super(code, message, data);
    this.modelId = rejectedModelId;
  }
}

export interface AcpConfigurationOptions {
  readonly request: (method: string, params: object) => Promise<unknown>;
  readonly label: string;
  readonly provider: ProviderId;
  /**
   * Limits each request of a turn, and by default the whole of a discovery.
   */
  readonly requestTimeoutMs: number;
  /** The folder of the session that lists the models. */
  readonly discoveryCwd: () => string;
  /** Whether the program closes sessions on request. */
  readonly canClose: () => boolean;
  /** Whether a failure means that the program is not ready yet. */
  readonly stillStarting?: (failure: unknown) => boolean;
}

export interface ConfiguredSession {
  readonly id: string;
  configOptions: readonly AcpConfigOption[];
  currentModelId: string | null;
  /** What the program itself had for the settings that a person changed. */
  readonly ownSettings: Map<string, SessionSettingValue>;
}
export interface WantedConfiguration {
  readonly model: string | null;
  readonly effort: ReasoningEffort | null;
  /**
   * A setting missing here goes back to its value in `ownSettings`, if it has one.
   */
  readonly settings: Readonly<Record<string, SessionSettingValue>>;
}

/**
 * Gives null when the deadline comes first; a failure before that passes through. A null result of
 * the work looks the same as lateness, so callers that must tell them apart wrap the value.
 */
const inTime = async <Value>(work: Promise<Value>, deadline: number): Promise<Value | null> => {
  const wait = new AbortController();
  const late = delay(Math.max(0, deadline - Date.now()), null, { signal: wait.signal, ref: false }).catch(() => null);
  try {
    return await Promise.race([work, late]);
  } finally {
    // Drops the timer once the work has settled. The aborted delay rejects, which its own `catch`
    // absorbs.
    wait.abort();
  }
};
const optionsIn = (answer: unknown): AcpConfigOption[] => readConfigOptions(isDynamicRecord(answer) ? answer.configOptions : []);

export class AcpConfiguration {
  readonly #options: AcpConfigurationOptions;

  constructor(options: AcpConfigurationOptions) {
    this.#options = options;
  }

  /**
   * The deadlines are nested. With 10000 ms, the sweep ends by 8500, the opening model is selected
   * again by 9500, and the caller gets an answer or an error by 10000.
   */
  async discoverModels(timeoutMs = this.#options.requestTimeoutMs): Promise<AcpModel[]> {
    const { label } = this.#options;
    const limit = Date.now() + timeoutMs;
    const discovery = this.#discover(limit - RETURN_MARGIN_MS);
    // It goes on when nobody waits any more, and puts the program back as it was.
    discovery.catch(() => {});
    const models = await inTime(discovery, limit);
    if (models !== null) return models;
    throw new Error(sourceText('error.provider.acpModelsTimedOut', { provider: label, seconds: Math.round(timeoutMs / 1000) }));
  }

  async #discover(deadline: number): Promise<AcpModel[]> {
    const { request } = this.#options;
    const answer = await this.#openProbe(deadline);
    const sessionId = isDynamicRecord(answer) && isString(answer.sessionId) ? answer.sessionId : null;
    try {
      const models = modelsFromSessionSetup(answer);
      // The `await` matters: without it, `finally` would close the session while the sweep still
      // uses it.
      return sessionId === null ? models : await this.#withEfforts(sessionId, answer, models, deadline);
    } finally {
      // Not awaited, and a failure is ignored, so closing can neither delay nor spoil the result.
      if (sessionId !== null && this.#options.canClose()) request('session/close', { sessionId }).catch(() => {});
    }
  }

  async #openProbe(deadline: number): Promise<unknown> {
    const { discoveryCwd, request, stillStarting } = this.#options;
    for (;;) {
      try {
        return await request('session/new', { cwd: discoveryCwd(), mcpServers: [] });
      } catch (failure) {
        // Gives up with the program's own failure when the pause would reach the deadline. Without
        // `stillStarting`, the first failure ends it.
        if (!stillStarting?.(failure) || Date.now() + STILL_STARTING_PAUSE_MS >= deadline) throw failure;
        await delay(STILL_STARTING_PAUSE_MS);
      }
    }
  }

  /** Some programs show the efforts of the selected model only, so each model is selected once. */
  async #withEfforts(sessionId: string, answer: unknown, models: readonly AcpModel[], deadline: number): Promise<AcpModel[]> {
    const option = modelOptionOf(optionsIn(answer));
    // No sweep without a model option, nor when the answer lists models separately and the option
    // is not grouped.
    if (!option || (availableModels(answer).length > 0 && !option.isGrouped)) return [...models];
    const { provider, request } = this.#options;
    const started = performance.now();
    const opening = (option.isGrouped ? currentListedModel(answer) : null) ?? option.currentValue;
    const end = Math.min(Date.now() + SWEEP_BUDGET_MS, deadline - CLEAN_UP_RESERVE_MS);
    // A refusal becomes null, the same as a timeout, so one bad model does not end the sweep.
    const select = (value: string) =>
      request('session/set_config_option', { sessionId, configId: option.id, value }).catch(() => null);
    let selected = opening;
    let answered = 0;
    const swept: AcpModel[] = [];
    for (const model of models) {
      const left = end - Date.now();
      const chosen = left <= 0 ? null : await inTime(select(model.id), Math.min(end, Date.now() + PROBE_TIMEOUT_MS));
      if (chosen === null) {
        // Nothing was learned about this model, so it counts as configurable rather than as one
        // without efforts.
        swept.push({ ...model, reasoningEffortConfigurable: true });
        continue;
      }
      selected = model.id;
      answered += 1;
      swept.push({ ...model, ...reasoningFromConfig(optionsIn(chosen)) });
    }
    // Nothing is sent when the last model that answered is the opening one.
    if (selected !== opening) await inTime(select(opening), Math.min(deadline, Date.now() + CLEAN_UP_RESERVE_MS));
    logger.info('An agent reported the reasoning efforts of its models.', {
      ...{ provider, models: models.length, answered, durationMs: Math.round(performance.now() - started) },
      withoutEffort: swept.filter(({ reasoningEffortConfigurable }) => !reasoningEffortConfigurable).length,
    });
    return swept;
  }

  /** Asks only for what does not hold yet. The model comes first, since the other settings can depend on it. */
  async applyConfig(session: ConfiguredSession, wanted: WantedConfiguration, models: readonly AcpModel[]): Promise<void> {
    const modelId = wanted.model ?? session.currentModelId ?? '';
    const set = async (option: AcpConfigOption, value: SessionSettingValue) => {
      if (option.currentValue === value) return;
      const params = { sessionId: session.id, configId: option.id, value, ...(option.type === 'boolean' && { type: 'boolean' }) };
      const answer = await this.timed('session/set_config_option', modelId, () =>
        this.#options.request('session/set_config_option', params),
      );
      const options = optionsIn(answer);
      // An answer without options keeps the old list; otherwise the lookups below would find
      // nothing.
      if (options.length > 0) session.configOptions = options;
    };
    if (wanted.model !== null && wanted.model !== session.currentModelId) {
      const option = modelOptionOf(session.configOptions);
      if (option) await set(option, wanted.model);
      else {
        await this.timed('session/set_model', modelId, () =>
          this.#options.request('session/set_model', { sessionId: session.id, modelId: wanted.model }),
        );
      }
      // Reached only after success, so a refused model is asked for again on the next turn.
      session.currentModelId = wanted.model;
    }
    const model = models.find(({ id }) => id === modelId);
    // Read after the model change, which may have replaced the options.
    const effort = effortOptionOf(session.configOptions);
    if (effort && wanted.effort !== null && model?.usesModelReasoningEffort !== false) {
      // The session's own values win over those found in discovery. An effort that the option does
      // not offer is skipped without an error.
      const value =
        reasoningFromConfig(session.configOptions).reasoningEffortWireValues.get(wanted.effort) ??
        model?.reasoningEffortWireValues.get(wanted.effort);
      if (value !== undefined && effort.choices.some((choice) => choice.value === value)) await set(effort, value);
    }
    const { ownSettings } = session;
    // Searches the current options on each call, since every `set` can replace them. The type must
    // match too: a stored text is not sent to a boolean option.
    const setting = (id: string, value: SessionSettingValue): AcpConfigOption | undefined =>
      session.configOptions.find(
        (option) => option.id === id && isAdditionalSetting(option) && typeof option.currentValue === typeof value,
      );
    for (const [id, value] of [...ownSettings]) {
      if (Object.hasOwn(wanted.settings, id)) continue;
      const option = setting(id, value);
      if (option) await set(option, value);
      // Comes after the request, so a failed reset is tried again next turn. An entry whose option
      // is gone is dropped as well.
      ownSettings.delete(id);
    }
    for (const [id, value] of Object.entries(wanted.settings)) {
      const option = setting(id, value);
      if (!option) continue;
      // Keeps the first value only. If the program had "a" and turns ask for "b", then "c", "a"
      // stays stored and returns when a turn omits the setting.
      if (!ownSettings.has(id)) ownSettings.set(id, option.currentValue);
      await set(option, value);
    }
  }

  /** A program that stopped answering must not hold a turn for ever. */
  async timed(method: string, modelId: string, request: () => Promise<unknown>): Promise<unknown> {
    const { label, requestTimeoutMs } = this.#options;
    const work = request().catch((failure: unknown) => {
      // Other errors, and codes in `NO_REJECTION`, pass unchanged, so they do not count against
      // the model.
      if (!(failure instanceof RequestError) || NO_REJECTION.includes(failure.code)) throw failure;
      throw new AcpTurnSetupRejectedError(failure.code, failure.message, failure.data, modelId);
    });
    work.catch(() => {});
    const answer = await inTime(
      work.then((value) => ({ value })),
      Date.now() + requestTimeoutMs,
    );
    if (answer === null) throw new Error(`${label} request timed out: ${method}`);
    return answer.value;
  }
}
