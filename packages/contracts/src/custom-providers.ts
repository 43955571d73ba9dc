/** Model servers that a person adds by their address. Pages see them without keys and header values. */

import { AGENT_PROVIDERS } from './agents.ts';
import {
  absent,
  boolean,
  filled,
  flag,
  integer,
  list,
  matching,
  oneOf,
  optional,
  type Predicate,
  type Rule,
  record,
  type TypeOf,
  text,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';

export const CUSTOM_PROVIDER_LIMITS = {
  baseUrl: 2048,
  models: 200,
  apiKey: 8192,
  headers: 32,
  contextWindowMin: 1024,
  contextWindowMax: 10_000_000,
  maxOutputMin: 1,
  maxOutputMax: 1_000_000,
} as const;

/**
 * The id is the first part of the endpoint's model ids, and a provider of its own in OpenCode's configuration: it must
 * not take the place of OpenCode's own one.
 */
export type CustomProviderId = string;
const customProviderId = matching(/^(?!opencode(?:-go)?$)[a-z0-9][a-z0-9-]{0,127}$/);
export const isCustomProviderId: Predicate<CustomProviderId> = customProviderId.is;

/** OpenCode keeps sign-ins under these ids, and would send them to an endpoint of the same name. */
const OPENCODE_SIGN_INS = ['openai', 'anthropic', 'google', 'github-copilot', 'azure', 'amazon-bedrock', 'google-vertex', 'xai'];
const TAKEN_IDS: ReadonlySet<string> = new Set([...AGENT_PROVIDERS, ...OPENCODE_SIGN_INS, 'custom']);
export const isNewCustomProviderId: Predicate<CustomProviderId> = where(customProviderId, (id) => !TAKEN_IDS.has(id)).is;

export const CUSTOM_PROVIDER_API_FORMATS = ['openai', 'anthropic'] as const;
export type CustomProviderApiFormat = (typeof CUSTOM_PROVIDER_API_FORMATS)[number];
const apiFormat = oneOf(CUSTOM_PROVIDER_API_FORMATS);
export const isCustomProviderApiFormat: Predicate<CustomProviderApiFormat> = apiFormat.is;

/** A name that HTTP allows; its length is checked apart, because a person is told another reason. */
export const isCustomProviderHeaderName: Predicate<string> = matching(/^[!#$%&'*+.^_`|~0-9A-Za-z-]+$/).is;

const unavailable = record({ tools: flag, vision: flag });
/** What a model lacks; absent means that nothing was reported. */
export interface CustomModelUnavailable extends TypeOf<typeof unavailable> {}
export const isCustomModelUnavailable: Predicate<CustomModelUnavailable> = unavailable.is;
const contextWindow = integer(CUSTOM_PROVIDER_LIMITS.contextWindowMin, CUSTOM_PROVIDER_LIMITS.contextWindowMax);
export const isCustomProviderContextWindow: Predicate<number> = contextWindow.is;
const maxOutput = integer(CUSTOM_PROVIDER_LIMITS.maxOutputMin, CUSTOM_PROVIDER_LIMITS.maxOutputMax);
export const isCustomProviderMaxOutput: Predicate<number> = maxOutput.is;

const model = record({
  id: text(INPUT_LIMITS.identifier),
  name: text(INPUT_LIMITS.modelName),
  contextWindow: optional(contextWindow),
  /** The local server that reported the window. */
  contextWindowSource: optional(oneOf(['ollama', 'lmstudio'])),
  unavailable: optional(unavailable as Rule<CustomModelUnavailable>),
  maxOutput: optional(maxOutput),
});
export interface CustomProviderModel extends TypeOf<typeof model> {}
export const customProviderModel: Rule<CustomProviderModel> = where(
  model as Rule<CustomProviderModel>,
  (row) => row.contextWindowSource === undefined || row.contextWindow !== undefined,
);
export const isCustomProviderModel: Predicate<CustomProviderModel> = customProviderModel.is;

const summary = record({
  apiKey: absent,
  headers: absent,
  id: customProviderId,
  name: text(INPUT_LIMITS.agentName),
  baseUrl: text(CUSTOM_PROVIDER_LIMITS.baseUrl),
  hasApiKey: boolean,
  headerNames: optional(list(filled(INPUT_LIMITS.identifier), CUSTOM_PROVIDER_LIMITS.headers)),
  /** Absent: the format follows from the address. */
  apiFormat: optional(apiFormat),
  models: list(customProviderModel, CUSTOM_PROVIDER_LIMITS.models),
});
export interface CustomProviderSummary extends TypeOf<typeof summary> {}
export const customProviderSummary: Rule<CustomProviderSummary> = summary;
export const isCustomProviderSummary: Predicate<CustomProviderSummary> = summary.is;

// Rules about addresses.

const parseHttpUrl = (address: string): URL | null => {
  const url = URL.canParse(address) ? new URL(address) : null;
  return url?.protocol === 'http:' || url?.protocol === 'https:' ? url : null;
};

/** Loopback, unique-local (fc00::/7) and link-local (fe80::/10) addresses, in the form that a parsed address has. */
const LOCAL_IPV6 = /^\[(?:::1\]|f[cd][0-9a-f]{2}:|fe[89ab][0-9a-f]:)/;
const IPV4 = /^(\d+)\.(\d+)\.\d+\.\d+$/;
const isLocalHost = (host: string): boolean => {
  if (host.startsWith('[')) return LOCAL_IPV6.test(host);
  if (!host.includes('.') || host.endsWith('.localhost') || host.endsWith('.local')) return true;
  const [a, b] = (IPV4.exec(host) ?? []).slice(1).map(Number);
  if (a === undefined || b === undefined) return false;
  return (
    a === 127 ||
    a === 10 ||
    (a === 192 && b === 168) ||
    (a === 169 && b === 254) ||
    (a === 172 && b >= 16 && b <= 31) ||
    (a === 100 && b >= 64 && b <= 127)
  );
};

/** Whether a key sent to this address would cross networks beyond this computer and its own one unencrypted. */
export const customProviderSendsSecretsInClear = (baseUrl: string): boolean => {
  const url = parseHttpUrl(baseUrl);
  return url?.protocol === 'http:' && !isLocalHost(url.hostname);
};

/**
 * The base address for the adapter of Anthropic's message format, or null when the endpoint speaks OpenAI's. The adapter
 * adds "/messages" by itself, while services document their address without the version, or with the whole path.
 */
export const customProviderAnthropicBaseUrl = (baseUrl: string, format?: CustomProviderApiFormat): string | null => {
  const url = URL.canParse(baseUrl) ? new URL(baseUrl) : null;
  if (!url || format === 'openai') return null;
  if (url.protocol === 'https:' && url.hostname === 'api.anthropic.com') return `${url.origin}/v1`;
  const segments = url.pathname.split('/').filter((segment) => segment !== '');
  if (format !== 'anthropic' && !segments.some((segment) => segment.toLowerCase() === 'anthropic')) return null;
  if (segments.at(-1) === 'messages') segments.pop();
  if (!/^v\d+$/.test(segments.at(-1) ?? '')) segments.push('v1');
  return `${url.origin}/${segments.join('/')}`;
};

const LOOPBACK_HOSTS: readonly string[] = ['localhost', '127.0.0.1', '[::1]'];
/** One key per model server, however its address is written; null for what is no web address. */
export const customProviderEndpointKey = (baseUrl: string): string | null => {
  const url = parseHttpUrl(baseUrl);
  if (!url) return null;
  const host = LOOPBACK_HOSTS.includes(url.hostname) ? '127.0.0.1' : url.hostname;
  return `${url.protocol}//${host}${url.port && `:${url.port}`}${url.pathname.replace(/\/+$/, '')}`;
};
