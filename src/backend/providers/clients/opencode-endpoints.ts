/** Model servers of a person, as OpenCode reads them in its configuration. */

import { customModelKey } from '@tevu/contracts/custom-models';
import {
  type CustomProviderApiFormat,
  type CustomProviderModel,
  customProviderAnthropicBaseUrl,
} from '@tevu/contracts/custom-providers';

/** With its secrets: for the program alone. */
export interface ModelEndpoint {
  readonly id: string;
  readonly name: string;
  readonly baseUrl: string;
  readonly apiFormat?: CustomProviderApiFormat;
  readonly apiKey?: string;
  readonly headers: readonly { readonly name: string; readonly value: string }[];
  readonly models: readonly CustomProviderModel[];
}

const OPENCODE_ANTHROPIC_NPM = '@ai-sdk/anthropic';
const OPENCODE_OPENAI_NPM = '@ai-sdk/openai';
const OPENCODE_COMPATIBLE_NPM = '@ai-sdk/openai-compatible';

const DEFAULT_CONTEXT_WINDOW = 128_000;
const DEFAULT_OUTPUT_LIMIT = 32_000;

const isAzureOpenAiV1 = (baseUrl: string): boolean => {
  const url = URL.canParse(baseUrl) ? new URL(baseUrl) : null;
  return url !== null && /\.azure\.com$/.test(url.hostname) && /^\/openai\/v1(?:\/|$)/.test(url.pathname);
};

/** People also copy the whole address of a request. */
const openAiBaseUrl = (baseUrl: string): string => baseUrl.replace(/\/+$/, '').replace(/\/chat\/completions$/, '');

export const modelEntry = ({ contextWindow: context = DEFAULT_CONTEXT_WINDOW, id, maxOutput, name }: CustomProviderModel) => ({
  ...(customModelKey(id) !== id && { id }),
  name,
  limit: { context, output: maxOutput ?? Math.min(DEFAULT_OUTPUT_LIMIT, Math.floor(context / 2)) },
});

export const providerEntry = ({ apiFormat, apiKey, baseUrl, headers, models, name }: ModelEndpoint) => {
  const anthropic = customProviderAnthropicBaseUrl(baseUrl, apiFormat);
  const openAi = isAzureOpenAiV1(baseUrl) ? OPENCODE_OPENAI_NPM : OPENCODE_COMPATIBLE_NPM;
  return {
    npm: anthropic === null ? openAi : OPENCODE_ANTHROPIC_NPM,
    name,
    options: {
      baseURL: anthropic ?? openAiBaseUrl(baseUrl),
      ...(apiKey !== undefined && { apiKey }),
      ...(headers.length > 0 && { headers: Object.fromEntries(headers.map((header) => [header.name, header.value])) }),
    },
    models: Object.fromEntries(models.map((model) => [customModelKey(model.id), modelEntry(model)])),
  };
};

const OWN_PROVIDERS = ['opencode', 'opencode-go'];

/** Models are grouped by what stands before the slash: there a person looks for the name that they gave. */
export const openCodeModelName = (
  id: string,
  name: string,
  endpoints: () => readonly Pick<ModelEndpoint, 'id' | 'name'>[],
): string => {
  const provider = id.slice(0, Math.max(0, id.indexOf('/')));
  if (provider === '' || !name.startsWith(`${provider}/`)) return name;
  const rest = name.slice(provider.length);
  if (OWN_PROVIDERS.includes(provider)) return rest.slice(1);
  const endpoint = endpoints().find((one) => one.id === provider);
  return endpoint === undefined ? name : endpoint.name + rest;
};
