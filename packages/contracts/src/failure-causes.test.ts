/*
 * Checks how failures are sorted into classes and what a report about one may tell. The first
 * table feeds sentences, codes and nested objects to the classifier, with near misses that must
 * stay unknown. The last one mixes invented private words into a report and expects them dropped
 * or replaced.
 */
import { expect, it } from 'vitest';
import { classifyFailure, safeProperties } from './failure-causes.ts';

it.each<[unknown, string]>([
  ['Error: 401 Unauthorized rate limit', 'authentication'],
  ['429 Too Many Requests', 'rate_limit'],
  ['Rate limited', 'unknown'],
  ['You hit your weekly limit', 'usage_limit'],
  ['Gateway Timeout', 'timeout'],
  ['timeout', 'unknown'],
  ['HTTP/1.1 502', 'provider_unavailable'],
  ['statuscode 500', 'unknown'],
  ['UNAVAILABLE: try later', 'provider_unavailable'],
  ['service is unavailable', 'unknown'],
  [Object.assign(new Error('open /home/zoe/notes'), { code: 'EACCES' }), 'permission'],
  [{ codexErrorInfo: { responseStreamDisconnected: {} }, message: 'usage limit' }, 'network'],
  [{ codexErrorInfo: { responseStreamDisconnected: { httpStatusCode: 400 } }, message: 'usage limit' }, 'usage_limit'],
  [{ error: { message: 'ENOSPC' } }, 'storage'],
  [null, 'unknown'],
])('%j is %s', (failure, cause) => {
  expect(classifyFailure(failure)).toBe(cause);
});

it('a failure that holds itself has a class too', () => {
  const failure: { error?: unknown; message: string } = { message: 'disk full' };
  // The classifier follows `error` until its depth limit stops it; the innermost call then reads
  // the message, and its class travels back up.
  failure.error = failure;
  expect(classifyFailure(failure)).toBe('storage');
});

it.each([
  ['claude', 'claude-sonnet-4-5[1m]', 'claude-sonnet-4-5[1m]'],
  ['codex', 'openai/gpt-5.1-codex-mini', 'openai/gpt-5.1-codex-mini'],
  ['codex', 'gpt-4o', 'custom'],
  ['codex', 'zoes-secret-model', 'custom'],
  ['acp', 'auto', undefined],
])('a report of %s with the model %s tells %s', (provider, model, told) => {
  // Holds just the four required fields, so the last check below fails for its operation alone.
  const report = { operation: 'turn', source: 'host', cause_code: 'network', severity: 'error' };
  const safe = safeProperties({ ...report, provider, model, failure_code: 'Zoe failed', path: '/home/zoe' });
  // When no model is told, the spread adds no key.
  expect(safe).toEqual({ ...report, provider, failure_code: 'unknown', ...(told && { model: told }) });
  expect(safeProperties({ ...report, operation: 'Zoe' })).toBeNull();
});
