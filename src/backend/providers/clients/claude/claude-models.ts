/** The models of Claude. Its program lists them only to a session, so until the first one opens a list of our own stands in. */
import type { ModelInfo } from '@anthropic-ai/claude-agent-sdk';
import { claudeModelName, compareModelVersions } from './claude-messages.ts';

interface KnownModel {
  readonly id: string;
  readonly name: string;
  readonly description: string;
  readonly defaultEffort: string;
  /** Null: the program did not say. */
  readonly efforts: readonly string[] | null;
}

const ALL_EFFORTS = ['low', 'medium', 'high', 'xhigh', 'max'];
const CAPABLE = 'Most capable Claude model for complex work.';
const FALLBACK_MODELS: readonly KnownModel[] = [
  { id: 'claude-haiku-5-5', name: 'Claude Haiku 5.5', description: '', defaultEffort: 'medium', efforts: ['medium'] },
  { id: 'claude-opus-5-5', name: 'Claude Opus 5.5', description: CAPABLE, defaultEffort: 'high', efforts: ALL_EFFORTS },
  {
    ...{ id: 'claude-fable-5', name: 'Claude Fable 5', defaultEffort: 'high', efforts: ALL_EFFORTS },
    description: 'Fast Claude model for everyday agent work.',
  },
  { id: 'claude-opus-5', name: 'Claude Opus 5', description: CAPABLE, defaultEffort: 'high', efforts: ALL_EFFORTS },
  {
    ...{ id: 'claude-sonnet-5', name: 'Claude Sonnet 5', defaultEffort: 'high', efforts: ALL_EFFORTS },
    description: 'Balanced Claude model for general agent work.',
  },
];

/** As `model/list` answers them. */
const listed = ({ defaultEffort, description, efforts, id, name }: KnownModel): object => ({
  model: id,
  displayName: name,
  description,
  defaultReasoningEffort: defaultEffort,
  supportedReasoningEfforts: (efforts ?? ['medium']).map((reasoningEffort) => ({ reasoningEffort })),
  ...(efforts !== null && efforts.length === 0 && { reasoningEffortConfigurable: false }),
});

export class ClaudeModels {
  #known: readonly KnownModel[] = FALLBACK_MODELS;

  get list(): object[] {
    return this.#known.map(listed);
  }

  learn(models: readonly ModelInfo[]): void {
    const known = models.flatMap(({ value, resolvedModel, description, supportedEffortLevels, supportsEffort }): KnownModel[] => {
      const id = value.startsWith('claude-') ? value : resolvedModel;
      const name = id === undefined ? null : claudeModelName(id);
      if (id === undefined || name === null) return [];
      const efforts = supportsEffort === false ? [] : (supportedEffortLevels ?? null);
      return [{ id, name, description, efforts, defaultEffort: efforts?.includes('high') ? 'high' : (efforts?.[0] ?? 'medium') }];
    });
    const distinct = [...new Map(known.map((model) => [model.id, model])).values()];
    if (distinct.length === 0) return;
    const missing = this.#known.filter(({ id }) => !distinct.some((model) => model.id === id));
    this.#known = [...distinct, ...missing].sort(compareModelVersions);
  }

  /** An effort that the model does not know gives way to its own; one without efforts gets none. */
  effortFor(model: string | null, effort: string | null): string | null {
    const known = this.#known.find(({ id }) => id === model);
    if (effort === null || !known || known.efforts === null || known.efforts.includes(effort)) return effort;
    return known.efforts.length === 0 ? null : known.defaultEffort;
  }
}
