/*
 * Checks the pure functions that judge endpoints, agent programs and models which a person added.
 * Addresses come first, then the summaries that pages receive, then agent ids, and last the model
 * ids that are built from an owner and a key. No case depends on another: the sample records are
 * copied with changes and never altered. Many inputs sit right beside a boundary, so a rule that
 * is slightly too wide or too narrow fails here.
 */
import { describe, expect, it } from 'vitest';
import { isAgentModel } from './agents.ts';
import { isCustomAgentId, isCustomAgentSummary, isNewCustomAgentId } from './custom-agents.ts';
import {
  composedCustomModelId,
  customModelIdOfKey,
  customModelKey,
  customModelToolsUnavailable,
  effortVariant,
  isCustomAgentDefaultModel,
} from './custom-models.ts';
import {
  customProviderAnthropicBaseUrl,
  customProviderEndpointKey,
  customProviderSendsSecretsInClear,
  isCustomProviderSummary,
} from './custom-providers.ts';

describe('an endpoint address', () => {
  it.each([
    ['http://127.0.0.1:11434', false],
    ['http://2130706433/', false],
    ['http://100.100.1.1', false],
    ['http://studio', false],
    ['http://studio.local', false],
    ['http://[::1]:1234', false],
    ['http://[fd12:3456::1]', false],
    ['http://[fe80::1]', false],
    ['https://example.com', false],
    ['no address', false],
    ['http://100.128.0.1', true],
    ['http://192.169.1.1', true],
    ['http://010.0.0.1', true],
    ['http://example.com', true],
    ['http://[::1234]', true],
    ['http://[2001:db8::1]', true],
  ])('%s sends secrets in clear: %s', (address, inClear) => expect(customProviderSendsSecretsInClear(address)).toBe(inClear));

  // A stated format wins over the address: "openai" gives null even on Anthropic's own host, and
  // "anthropic" accepts a bare localhost. With no format, the host or a path part "anthropic" in
  // any case decides. A version in the path is kept, a missing one becomes "/v1", and whatever
  // follows it is dropped.
  it.each([
    ['https://api.anthropic.com/any/path', undefined, 'https://api.anthropic.com/v1'],
    ['https://host.example/api/anthropic', undefined, 'https://host.example/api/anthropic/v1'],
    ['https://host.example/api/anthropic/v1/messages?key=1', undefined, 'https://host.example/api/anthropic/v1'],
    ['https://host.example/Anthropic/v2', undefined, 'https://host.example/Anthropic/v2'],
    ['http://localhost:8080', 'anthropic', 'http://localhost:8080/v1'],
    ['https://host.example/v1', undefined, null],
    ['https://api.anthropic.com', 'openai', null],
  ] as const)('%s as %s has the Anthropic base %s', (address, format, base) =>
    expect(customProviderAnthropicBaseUrl(address, format)).toBe(base),
  );

  it('has one key however it is written', () => {
    const key = customProviderEndpointKey('http://127.0.0.1:11434/v1');
    // Three names of the loopback share one key; the case of the host, extra slashes at the end
    // and the query don't count.
    expect(customProviderEndpointKey('http://LOCALHOST:11434/v1//?a=1')).toBe(key);
    expect(customProviderEndpointKey('http://[::1]:11434/v1')).toBe(key);
    expect(customProviderEndpointKey('https://a.example:443')).toBe(customProviderEndpointKey('https://a.example/'));
    expect(customProviderEndpointKey('ftp://a.example')).toBeNull();
  });
});

describe('a summary for pages', () => {
  // `hasApiKey` tells that there is a key without carrying it.
  const endpoint = { id: 'mine', name: 'Mine', baseUrl: 'http://localhost', hasApiKey: true, models: [{ id: 'a', name: 'A' }] };
  const agent = { id: 'mine', name: 'Mine', command: 'mine', args: [], envNames: ['KEY'], resolvedCommand: null };
  it('is refused when it carries a secret, even an empty one', () => {
    expect(isCustomProviderSummary(endpoint)).toBe(true);
    expect(isCustomProviderSummary({ ...endpoint, apiKey: null })).toBe(false);
    expect(isCustomProviderSummary({ ...endpoint, headers: [] })).toBe(false);
    expect(isCustomAgentSummary(agent)).toBe(true);
    // Null is tried because the mere presence of the key must be enough for refusal.
    for (const key of ['env', 'secret', 'value']) expect(isCustomAgentSummary({ ...agent, [key]: null })).toBe(false);
  });
  it('tells the source of a context window only with the window', () => {
    const withModel = (model: object) => ({ ...endpoint, models: [{ id: 'a', name: 'A', ...model }] });
    expect(isCustomProviderSummary(withModel({ contextWindowSource: 'ollama' }))).toBe(false);
    expect(isCustomProviderSummary(withModel({ contextWindowSource: 'ollama', contextWindow: 8192 }))).toBe(true);
  });
});

it('keeps an agent whose id became a provider later, and refuses a new one', () => {
  // "cursor" passes because the reserved list is fixed and lacks it, while "claude" is on that
  // list. The other three break the pattern: an underscore, a slash, a hyphen at the start.
  expect(['cursor', 'claude', 'my_agent', 'a/b', '-a'].map((id) => isCustomAgentId(id))).toEqual([
    true,
    false,
    false,
    false,
    false,
  ]);
  expect(isNewCustomAgentId('cursor')).toBe(false);
});

describe('a model of a person’s own', () => {
  it('gets an id that agents may store and that leads back to it', () => {
    expect(customModelKey('llama3.1:8b')).toBe('llama3.1:8b');
    // Chosen to collide under a careless escape: "a_b" becomes "a::5fb", which is itself the
    // next-but-two id. That one becomes "a::3a:5fb", so the two stay apart and both lead back.
    const ids = ['a_b', 'a-b', 'a:_b', 'a::5fb', 'a:b', ':::', 'org/model@2025+x', '~'];
    const keys = ids.map(customModelKey);
    expect(keys.map(customModelIdOfKey)).toEqual(ids);
    expect(new Set(keys).size).toBe(ids.length);
    for (const id of ids) expect(isAgentModel(composedCustomModelId('mine', id))).toBe(true);
  });

  it('has no tools only when its server said so', () => {
    const providers = [
      {
        id: 'mine',
        models: [
          { id: 'a_b', name: 'A', unavailable: { tools: true as const } },
          { id: 'c', name: 'C' },
        ],
      },
    ];
    // The underscore is escaped in the composed id, "mine/a::5fb", so the lookup has to compare
    // composed ids, not the raw ones.
    expect(customModelToolsUnavailable('opencode', composedCustomModelId('mine', 'a_b'), providers)).toBe(true);
    expect(customModelToolsUnavailable('opencode', 'mine/c', providers)).toBe(false);
    expect(customModelToolsUnavailable('codex', composedCustomModelId('mine', 'a_b'), providers)).toBe(false);
    expect(isCustomAgentDefaultModel('mine/default')).toBe(true);
    // The owner ends at the first slash, so only "mine/default" is the default model of "mine".
    expect(isCustomAgentDefaultModel('mine/other/default')).toBe(false);
  });
});

it('finds a model again under another effort', () => {
  const option = (id: string, ...efforts: ('low' | 'high')[]) => ({
    id,
    supportedReasoningEfforts: efforts,
    defaultReasoningEffort: efforts[0] ?? ('medium' as const),
  });
  // "pro-low" has its effort in its id and lists none; "flash" is one model that lists two.
  const listed = [option('pro-low'), option('flash', 'low', 'high')];
  expect(effortVariant(listed, 'pro-high')).toMatchObject({ model: { id: 'pro-low' }, effort: 'low' });
  expect(effortVariant(listed, 'flash-high')).toMatchObject({ model: { id: 'flash' }, effort: 'high' });
  // "flash" doesn't list "max", so its default effort, "low", is used.
  expect(effortVariant(listed, 'flash-max')).toMatchObject({ model: { id: 'flash' }, effort: 'low' });
  expect(effortVariant(listed, 'ultra-high')).toBeUndefined();
});
