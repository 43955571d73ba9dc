import type { ProviderId } from '@tevu/contracts/agents';

/** US dollars for a million tokens. */
export interface Rates {
  readonly input: number;
  readonly cached: number;
  /** Absent: the maker names no price for writing to the cache. */
  readonly cacheWrite?: number;
  readonly output: number;
}

export interface ModelPrice {
  readonly short: Rates;
  /** Of a request with at least `from` tokens of input, for all its tokens. */
  readonly long?: Rates & { readonly from: number };
  readonly change?: { readonly on: string; readonly short: Rates };
  readonly source: string;
}

/** The day on which the makers asked these prices. */
export const PRICES_FROM = '2026-12-20';

const rates = (input: number, cached: number, output: number, cacheWrite?: number): Rates => ({
  input,
  cached,
  output,
  ...(cacheWrite !== undefined && { cacheWrite }),
});

type Price = Omit<ModelPrice, 'source'>;
const flat = (...short: Parameters<typeof rates>): Price => ({ short: rates(...short) });

/** From 272,001 tokens on, input costs twice as much and output half as much again. */
const openAi = (input: number, cached: number, output: number, cacheWrite?: number): Price => ({
  short: rates(input, cached, output, cacheWrite),
  long: {
    ...rates(input * 2, cached * 2, output * 1.5, cacheWrite && cacheWrite * 2),
    from: 272_001,
  },
});
/** Writing to the cache costs a quarter more than plain input. */
const anthropic = (input: number, cached: number, output: number): Price => flat(input, cached, output, input * 1.25);
const google = (input: number, cached: number, output: number): Price => ({
  short: rates(input, cached, output),
  long: { ...rates(input * 2, cached * 2, output * 1.5), from: 200_001 },
});
const xai = (input: number, cached: number, output: number): Price => ({
  short: rates(input, cached, output),
  long: { ...rates(input * 2, cached * 2, output * 2), from: 200_000 },
});

const MAKERS: Readonly<Record<string, { readonly source: string; readonly models: Readonly<Record<string, Price>> }>> = {
  openai: {
    source: 'https://developers.openai.com/api/docs/pricing',
    models: {
      'gpt-6-astra': openAi(10, 1, 50, 12.5),
      'gpt-6-sol': openAi(2, 0.2, 10, 2.5),
      'gpt-6.1-sol': openAi(2, 0.1, 10, 2.5),
      'gpt-6-luna': openAi(0.1, 0.01, 0.5, 0.125),
      'gpt-5.6-sol': openAi(4, 0.4, 20, 5),
      'gpt-5.6-terra': openAi(2, 0.2, 12, 2.5),
      'gpt-5.6-luna': openAi(0.2, 0.02, 1.2, 0.25),
      'gpt-5.5': openAi(5, 0.5, 30),
      'gpt-5.4': openAi(2.5, 0.25, 15),
      'gpt-5.4-mini': flat(0.75, 0.075, 4.5),
      'gpt-5.4-nano': flat(0.2, 0.02, 1.25),
      'gpt-5.3': flat(1.75, 0.175, 14),
      'gpt-5.3-codex': flat(1.75, 0.175, 14),
      'gpt-5.2': flat(1.75, 0.175, 14),
    },
  },
  anthropic: {
    source: 'https://platform.claude.com/docs/en/about-claude/pricing',
    models: {
      'claude-fable-5-1': anthropic(10, 0.25, 50),
      'claude-fable-5': anthropic(10, 1, 50),
      'claude-opus-5-5': anthropic(4, 0.2, 20),
      'claude-opus-5': anthropic(5, 0.5, 25),
      'claude-opus-4-8': anthropic(5, 0.5, 25),
      'claude-opus-4-7': anthropic(5, 0.5, 25),
      'claude-opus-4-6': anthropic(5, 0.5, 25),
      'claude-opus-4-5': anthropic(5, 0.5, 25),
      'claude-sonnet-5-5': anthropic(2, 0.1, 10),
      'claude-sonnet-5': anthropic(2, 0.2, 10),
      'claude-sonnet-4-6': anthropic(3, 0.3, 15),
      'claude-haiku-5-5': {
        short: rates(0.1, 0.01, 0.5, 0.125),
        long: { ...rates(0.5, 0.05, 2.5, 0.625), from: 100_001 },
      },
      'claude-haiku-4-5': anthropic(1, 0.1, 5),
    },
  },
  google: {
    source: 'https://ai.google.dev/gemini-api/docs/pricing',
    models: {
      'gemini-4-argon': flat(4, 0.2, 20),
      'gemini-3.8-flash': { ...flat(0.75, 0.075, 3.75), change: { on: '2027-01-01', short: rates(1.5, 0.15, 7.5) } },
      'gemini-3.5-flash': flat(1.5, 0.15, 9),
      'gemini-3.1-pro-preview': google(2, 0.2, 12),
      'gemini-2.5-pro': google(1.25, 0.125, 10),
      'gemini-2.5-flash': flat(0.3, 0.03, 2.5),
    },
  },
  'x-ai': {
    source: 'https://docs.x.ai/docs/models',
    models: {
      'grok-4.7': xai(2, 0.5, 6),
      'grok-4.6': xai(2, 0.5, 6),
      'grok-4.5': xai(2, 0.3, 6),
      'grok-4.3': xai(1.25, 0.2, 2.5),
      'grok-build-0.1': xai(1, 0.2, 2),
      'grok-code-fast-1': flat(0.2, 0.02, 1.5),
    },
  },
  moonshotai: {
    source: 'https://platform.moonshot.ai/docs/pricing',
    models: { 'kimi-k3': flat(3, 0.3, 15), 'kimi-k2.7-code': flat(0.95, 0.19, 4) },
  },
};

/** Whose models a program runs when it names them without their maker. */
const MAKER_OF: Partial<Record<ProviderId, string>> = {
  codex: 'openai',
  claude: 'anthropic',
  grok: 'x-ai',
  antigravity: 'google',
};
const RELEASE_DATE = /-\d{4}-?\d{2}-?\d{2}$/;

/** Nothing for a model whose price is not known. */
export const priceOf = (provider: string, model: string): ModelPrice | undefined => {
  const [name = '', maker = MAKER_OF[provider as ProviderId] ?? ''] = model.split('/').reverse();
  if (!Object.hasOwn(MAKERS, maker)) return undefined;
  const { models, source } = MAKERS[maker] ?? { models: {}, source: '' };
  const known = [name, name.replace(RELEASE_DATE, '')].find((id) => Object.hasOwn(models, id));
  const price = known === undefined ? undefined : models[known];
  return price && { ...price, source };
};
