/** Free models that a program runs, but does not list. */
import { isAgentModel } from '@tevu/contracts/agents';
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { createTevuLogger } from '../../../core/logger.ts';
import type { AcpModel } from './acp-models.ts';

const logger = createTevuLogger('acp');

/**
 * The signal also covers reading the body, so a slow answer is cut off as well as a slow
 * connection.
 */
const FETCH_TIMEOUT_MS = 5000;
const recommendedModelsUrl = (): string =>
  process.env.CLINE_RECOMMENDED_MODELS_URL || 'https://api.cline.bot/api/v1/ai/cline/recommended-models';

/**
 * Spread into models whose effort cannot be chosen. `free` below lays its own values over three of
 * these fields.
 */
const ONE_EFFORT = {
  defaultReasoningEffort: 'medium',
  supportedReasoningEfforts: ['medium'],
  reasoningEffortConfigurable: false,
  reasoningEffortWireValues: new Map([['medium', 'medium']] as const),
  usesModelReasoningEffort: null,
} as const;

export const freeModel = ({ description, id, name }: DynamicRecord): AcpModel => {
  // A name that is missing or blank gives way to the id. The mark is added just once: "Nemotron
  // 3.5 Lightning" becomes "Nemotron 3.5 Lightning (free)", and a name that already ends in
  // "(Free)" stays.
  const label = (isString(name) && name.trim()) || String(id);
  return {
    ...{ id: String(id), name: /\(free\)$/i.test(label) ? label : `${label} (free)` },
    description: isString(description) ? description.trim() : '',
    ...ONE_EFFORT,
    // Only the service of that name has it.
    unlisted: { config: { provider: 'cline' } },
  };
};

const CLINE_FREE_MODEL_FALLBACKS = [
  { id: 'cline-free/nemotron-3.5-super-vl', name: 'Nemotron 3.5 Super VL' },
  { id: 'nvidia/nemotron-3.5-lightning-free', name: 'Nemotron 3.5 Lightning' },
];

/** Reads the list anew each time. When that fails, the last one that could be read stands in. */
export const clineFreeModels = (): (() => Promise<readonly AcpModel[]>) => {
  // Kept per returned function. Until a first read succeeds, the built-in models are the answer.
  let known = CLINE_FREE_MODEL_FALLBACKS.map(freeModel);
  return async () => {
    try {
      const signal = AbortSignal.timeout(FETCH_TIMEOUT_MS);
      const response = await fetch(recommendedModelsUrl(), { headers: { accept: 'application/json' }, signal });
      // `fetch` does not reject on an error status, so this has to be turned into a failure by
      // hand.
      if (!response.ok) throw new Error(`HTTP ${response.status}`);
      const answer: unknown = await response.json();
      if (!isDynamicRecord(answer) || !Array.isArray(answer.free)) throw new Error('The answer has no free models.');
      // Replaced only once the whole list is built, so a failure on the way leaves the former one
      // in place. An empty list counts as a good answer and replaces it, too. Single entries
      // without a valid id are dropped.
      known = answer.free.filter((entry) => isDynamicRecord(entry) && isAgentModel(entry.id)).map(freeModel);
    } catch (failure) {
      logger.warn("Cline's free models could not be read.", { error: String(failure) });
    }
    // Reached after a failure as well: callers get a list and never a rejection.
    return known;
  };
};

/**
 * The order of the spreads matters: the efforts must come after `ONE_EFFORT` to win over it. The
 * default stays "medium" even then, so a list given here has to contain it. `free('big-pickle',
 * …)` has the id `opencode/big-pickle` and one fixed effort.
 */
const free = (id: string, name: string, efforts?: AcpModel['supportedReasoningEfforts']): AcpModel => ({
  ...{ id: `opencode/${id}`, name, description: 'Free OpenCode model.' },
  ...ONE_EFFORT,
  ...(efforts && {
    supportedReasoningEfforts: efforts,
    reasoningEffortConfigurable: true,
    reasoningEffortWireValues: new Map(efforts.map((effort) => [effort, effort])),
  }),
});
const THREE = ['low', 'medium', 'high'] as const;

/** For somebody who is signed in while the program lists nothing. */
export const OPENCODE_FREE_MODEL_FALLBACKS: readonly AcpModel[] = [
  free('big-pickle', 'Big Pickle'),
  free('ling-3.0-flash-fin-free', 'Ling 3.0 Flash Fin Free', THREE),
  free('longcat-2.5-preview-free', 'LongCat 2.5 Preview Free', THREE),
  free('mimo-v2.6-flash-free', 'MiMo-V2.6-Flash Free'),
  free('muse-spark-1.3-contributor-free', 'Muse Spark 1.3 Free', [...THREE, 'xhigh']),
  free('nemotron-3-ultra-free', 'Nemotron 3 Ultra Free'),
  free('nemotron-3.5-lightning-free', 'Nemotron 3.5 Lightning Free'),
  free('space-bunny-free', 'Space Bunny Free', [...THREE, 'xhigh', 'max']),
];
