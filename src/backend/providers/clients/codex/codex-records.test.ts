import { describe, expect, it } from 'vitest';
import { decodeAccountRateLimitsReadResult, decodeAccountReadResult } from '../account-records.ts';
import { createAcpRequestEchoReader } from '../acp-request-echo.ts';
import { codexNotification } from './codex-notifications.ts';
import {
  decodeAccountDeviceCodeLoginStartResult,
  decodeAccountLoginCompletedResult,
  decodeAccountLoginStartResult,
  decodeModelListResponse,
} from './codex-records.ts';

describe('what a program says of its account', () => {
  it('is kept as far as it is known', () => {
    expect(decodeAccountReadResult({ account: { type: 'chatgpt', email: null, planType: 'plus' } })).toEqual({
      account: { type: 'chatgpt', planType: 'plus' },
      requiresOpenaiAuth: false,
    });
    const primary = { usedPercent: 5, windowDurationMins: null, resetsAt: 9 };
    const limits = {
      rateLimits: null,
      rateLimitsByLimitId: { codex: { limitId: 'codex', primary, secondary: null }, gone: null },
    };
    expect(decodeAccountRateLimitsReadResult(limits)).toEqual({
      rateLimits: null,
      rateLimitsByLimitId: { codex: { limitId: 'codex', primary: { usedPercent: 5, resetsAt: 9 }, secondary: null } },
    });
  });
  it.each([
    [decodeAccountReadResult, null, 'Invalid account response.'],
    [decodeAccountReadResult, { account: [] }, 'Invalid account.'],
    [decodeAccountRateLimitsReadResult, { groups: {} }, 'Invalid rate limit groups.'],
    [decodeAccountRateLimitsReadResult, { groups: [{ name: 'a', models: [1] }] }, 'Invalid rate limit group models.'],
    [decodeAccountRateLimitsReadResult, { sharedQuotaWith: 'x' }, 'Invalid rate limit shared quota provider.'],
    [decodeAccountRateLimitsReadResult, { rateLimits: { primary: 1 } }, 'Invalid rate limit window.'],
    [decodeAccountLoginStartResult, { type: 'chatgptDeviceCode' }, 'Unexpected Codex login type.'],
    [
      decodeAccountLoginStartResult,
      { type: 'chatgpt', loginId: 'a', authUrl: 'http://a.b' },
      'Codex returned an unsafe login URL.',
    ],
    [decodeAccountDeviceCodeLoginStartResult, { type: 'chatgptDeviceCode', loginId: 'a' }, 'Invalid userCode.'],
    [decodeAccountLoginCompletedResult, { loginId: 'a' }, 'Invalid success.'],
  ])('%o refuses %j', (decode, value, message) => expect(() => decode(value)).toThrow(message));
});

it('keeps of a model list what it recognises', () => {
  const model = { model: 'a', hidden: 'no', serviceTiers: [{ id: 'fast' }, { name: 'x' }, 3], additionalSpeedTiers: ['a', 1] };
  expect(decodeModelListResponse({ data: [model, 7], nextCursor: '' })).toEqual({
    data: [{ model: 'a', serviceTiers: [{ id: 'fast' }], additionalSpeedTiers: ['a'] }],
  });
  expect(decodeModelListResponse(null)).toEqual({ data: [] });
});

it('passes on what the application does not know under another name', () => {
  const unknown = [
    ['thread/status/changed', { threadId: 'a' }],
    ['turn/completed', { threadId: 'a', turn: null }],
    ['constructor', {}],
  ] as const;
  for (const [method, params] of unknown)
    expect(codexNotification(method, params)).toEqual({ method: `other:${method}`, params });
});

it('takes the copies of refused requests out of a program’s log', () => {
  const read = createAcpRequestEchoReader();
  const echo = [
    'Error handling request {',
    '  message: "not the error",',
    '  method: "session/new",',
    '  params: { mcpServers: [ {',
    '    headers: "a } in a text",',
    '  } ] }',
    '} {',
    '  code: -32000,',
    '  message: "Authentication required",',
  ];
  expect(echo.map(read)).toEqual(echo.map(() => null));
  expect(read('}')).toEqual({ method: 'session/new', error: 'Authentication required' });
  expect(read('Error handling notification {')).toBeUndefined();
  expect(read('Error handling request { }')).toEqual({ method: null, error: null });
});
