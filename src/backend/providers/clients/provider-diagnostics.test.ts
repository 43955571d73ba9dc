import { RequestError } from '@agentclientprotocol/sdk';
import { composedCustomModelId } from '@tevu/contracts/custom-models';
import { describe, expect, it } from 'vitest';
import { bracketBalance, ignoredCodexSettings, isCodexCredentialFallbackDiagnostic } from './codex/codex-diagnostics.ts';
import { ProviderClientOperationError } from './contract.ts';
import { geminiRequestFailure, geminiTurnFailure } from './gemini-failures.ts';
import { customEndpointFailure, freeModelFailure } from './opencode-failures.ts';
import { isMissingProviderSessionError, refusedSessionFailure, serverReason, serverWords } from './provider-diagnostics.ts';
import { AgentProcessExitError, MissingProviderSessionError } from './provider-failures.ts';
import { isOpenCodeFreeLimit, isUsageLimitDiagnostic } from './usage-limit-text.ts';

it.each([
  ['insufficient_quota', true],
  ['Insufficient credits. Add more.', true],
  ['You exceeded your current quota, please check your plan', true],
  ['We reached the usage limit', true],
  ['Your credit balance is too low', true],
  ['Billing hard limit has been reached', true],
  ['5-hour limit reached ∙ resets 3pm', true],
  ["You've hit your weekly limit", true],
  ['It is too low, your credit balance', false],
  [`quota ${'x'.repeat(80)} exceeded`, false],
  ['quota\nexceeded', false],
  ['Rate limit reached for requests', false],
  ['HTTP 429', false],
])('%j tells that something is used up: %s', (text, isSpent) => expect(isUsageLimitDiagnostic(text)).toBe(isSpent));

describe('a turn on a person’s own endpoint fails with', () => {
  const endpoint = { name: 'Studio', host: 'localhost:1234' };
  const model = composedCustomModelId('studio', 'my_model');
  const failure = (error: unknown, text = (error as Error).message) =>
    customEndpointFailure({ error, detail: text, redact: (value) => value, model }, endpoint);
  // The words are those of real servers, in the form in which OpenCode passes them on.
  it.each([
    ['Incorrect API key provided: [redacted].', 'Studio did not accept the API key. Incorrect API key provided: [redacted].'],
    ['model "my_model" not found, try pulling it first', 'Studio does not know the model my_model.'],
    ['The model `my_model` does not exist or you do not have access to it.', 'Studio does not know the model my_model.'],
    ['Session too large to compact - context exceeds model limit even after stripping media', /^The chat is longer than/],
    ["This model's maximum context length is 8192 tokens. However, your messages resulted in 9000.", /^The chat is longer than/],
    ['max_tokens is too large: 32000. This model supports at most 16384 completion tokens.', /^Studio allows shorter answers/],
    ['registry.ollama.ai/library/m does not support tools', /^This model cannot use tools/],
    ['Rate limit reached, invalid API key', /^There were too many requests/],
    ['Not Found: not found', /^Studio could not be reached at localhost:1234/],
    ['connect ECONNREFUSED 127.0.0.1:1234', /^Studio could not be reached/],
    ['You exceeded your current quota, please check your plan.', /You exceeded your current quota/],
    ['Invalid content type. image_url is only supported by certain models.', /^The model cannot read something/],
    ['Insufficient Balance', /because of its bill\. Insufficient Balance$/],
    ['Could not process image: billing', /^Studio refused the request/],
    ['OpenCode service failure', /^Studio has a problem/],
    ['Something else', /^Studio refused the request\. Something else$/],
  ])('%j', (words, message) => expect(failure(RequestError.internalError(undefined, words))).toMatch(message));

  it('a wanted sign-in, or the provider’s own text', () => {
    expect(failure(new RequestError(-32_000, 'Sign in'))).toMatch(/^Studio did not accept the API key/);
    expect(failure('The model refused this.', 'The model refused this.')).toBe('The model refused this.');
  });
});

describe('a turn on OpenCode’s models fails with', () => {
  const lines: string[] = [];
  const failure = (error: Error, model = 'opencode/big-pickle') =>
    freeModelFailure({ error, detail: error.message, redact: (value) => value, model, log: (line) => lines.push(line) });
  it.each([
    [new RequestError(-32_000, 'Authentication required'), 'openrouter/auto', 'OpenCode needs a sign-in for openrouter.'],
    [new RequestError(-32_000, 'Authentication required'), 'opencode-go/a', 'OpenCode needs a sign-in for this model.'],
    [new RequestError(-32_000, 'Authentication required'), 'plain', 'OpenCode needs a sign-in for this model.'],
    [new RequestError(-32_603, 'Internal error: Unauthorised'), 'a/b', 'OpenCode’s sign-in was not accepted. Unauthorised'],
    [new RequestError(-32_603, 'Internal error: OpenCode service failure'), 'a/b', 'OpenCode has a problem. Try again.'],
    [new RequestError(-32_603, 'Internal error: Over', { errorName: 'provider.free-limit' }), 'a/b', /^The free use of OpenCode/],
    [new RequestError(-32_603, 'Internal error: insufficient credits'), 'a/b', 'insufficient credits'],
    [new RequestError(-32_602, 'Invalid params'), 'a/b', 'Invalid params'],
    [new Error('ended'), 'a/b', 'ended'],
  ])('%s on %s', (error, model, message) => expect(failure(error, model)).toMatch(message));
  it('a note in the log when the chat’s content was refused', () => {
    expect(failure(new RequestError(-32_603, 'Internal error: unsupported file type'))).toMatch(
      /^The model cannot read something/,
    );
    expect(lines).toEqual(['OpenCode model refused the chat content: unsupported file type']);
    expect(isOpenCodeFreeLimit({ data: { errorName: 'provider.free-limit' } })).toBe(true);
  });
});

it('tells Google’s refusals apart', () => {
  expect(geminiTurnFailure('400: API key not valid. Pass a valid one.')).toMatch(/saved Gemini API key/);
  expect(geminiTurnFailure('  other\n words ')).toBe('other words');
  const overloaded = new RequestError(-32_603, 'Internal error: The model is overloaded.');
  expect(geminiRequestFailure(overloaded, `RequestError: ${overloaded.message}`)).toMatch(
    /too much to do right now\. The model is/,
  );
  expect(geminiRequestFailure(new Error('overloaded'), 'overloaded')).toBe('overloaded');
});

describe('a session', () => {
  it.each([
    ['codex', new Error('no rollout found for thread id 0199a213'), true],
    ['codex', new Error('session not found'), false],
    ['grok', new Error('Unknown Grok session'), true],
    ['acp', new Error('The session does not exist.'), true],
    ['acp', new Error('session\nnot found'), false],
    ['cline', new RequestError(-32_603, 'session not found'), false],
    ['pi', new MissingProviderSessionError('gone'), true],
    ['claude', new Error('session not found'), false],
    ['claude', new ProviderClientOperationError({ cause: new MissingProviderSessionError('gone') }), true],
    ['opencode', 'session not found', false],
  ] as const)('of %s is missing after %s: %s', (provider, error, isMissing) =>
    expect(isMissingProviderSessionError(error, provider)).toBe(isMissing),
  );
  it('is refused for what another model wrote', () => {
    expect(refusedSessionFailure('codex', 'The encrypted content could not be verified')).toMatch(
      /^Codex cannot continue a chat/,
    );
    expect(refusedSessionFailure('opencode', 'messages: roles must alternate')).toMatch(/^The model refuses this chat/);
    expect(refusedSessionFailure('codex', 'messages: roles must alternate')).toBeNull();
  });
});

it('keeps a server’s reason short and whole', () => {
  expect(serverReason({ message: 'no', data: { details: ' Too \n many ' } })).toBe('Too many');
  expect(serverReason(new Error('😀'.repeat(201)))).toBe(`${'😀'.repeat(199)}…`);
  expect(serverReason({ message: ' ' })).toBeNull();
  expect(serverReason('text')).toBeNull();
});

it.each([
  ['{"error":{"message":"The model is gone."}}', 'The model is gone.'],
  ['{"error":"No credit."}', 'No credit.'],
  ['{"message":"No."}', 'No.'],
  ['{"code":7}', '{"code":7}'],
  ['Too many requests', 'Too many requests'],
])('of %s a person reads: %s', (text, words) => expect(serverWords(text)).toBe(words));

it('cuts the last words of a program only after secrets are out', () => {
  const ended = new AgentProcessExitError('Grok stopped.', { detail: `${'a'.repeat(495)} secret` });
  expect(ended.message).toBe('Grok stopped.');
  expect(ended.withDetail((text) => text.replace('secret', '***')).message).toBe(`Grok stopped. ${'a'.repeat(495)} ***`);
});

describe('Codex', () => {
  const fallback = (more = {}, level = 'WARN') =>
    JSON.stringify({
      level,
      target: 'codex_otel::auth_storage',
      fields: { message: 'credential storage file fallback completed', secure_error: 'none', outcome: 'not_found', ...more },
    });
  const line = (outcome: string) =>
    `2026-12-26T06:15:05Z  WARN codex_otel::auth_storage: credential storage file fallback completed secure_error="none" outcome="${outcome}"`;
  it.each([
    [fallback(), true],
    [line('success'), true],
    [fallback({}, 'ERROR'), false],
    [fallback({ outcome: 'failed' }), false],
    [fallback({ secure_error: 'locked' }), false],
    [line('failed'), false],
    ['secure_error="none"', false],
  ])('may keep its sign-in in a file: %s', (text, isFallback) =>
    expect(isCodexCredentialFallbackDiagnostic(text)).toBe(isFallback),
  );

  it('reports settings that it ignores', () => {
    const report =
      'Codex is ignoring 2 unrecognized configuration settings. Check for typos or deprecated settings.\n  user (/a/config.toml): `one` is ignored.\n  user (/a/config.toml): `two.three` is ignored.';
    expect(ignoredCodexSettings(report)).toEqual({ count: 2, keys: ['one', 'two.three'] });
    expect(ignoredCodexSettings('Codex is ready.')).toBeNull();
  });

  it.each([
    ['{"a": [', 2],
    ['"}\\"]" {', 1],
    [']}', -2],
    ['{ "open [', 1],
  ])('leaves brackets open in %s: %d', (text, balance) => expect(bracketBalance(text)).toBe(balance));
});
