import { describe, expect, it } from 'vitest';
import {
  decodeHostProviderAccounts,
  decodeProviderCodeLoginStart,
  decodeProviderRuntimeSnapshot,
  decodeProviderRuntimeSnapshotV8,
  decodeProviderUsageResets,
} from './provider-administration.ts';

describe('a started sign-in', () => {
  const page = { verificationUrl: 'https://a.example/', expiresAt: 1 };
  it.each([
    [{ kind: 'connected', verificationUrl: 'http://a.example' }, { kind: 'connected' }],
    [
      { kind: 'paste', ...page, userCode: 'A' },
      { kind: 'paste', ...page },
    ],
    [
      { kind: 'code', userCode: 'A-B', ...page },
      { kind: 'code', userCode: 'A-B', ...page },
    ],
  ])('reads as what its kind names: %j', (value, read) => expect(decodeProviderCodeLoginStart(value)).toEqual(read));
  it.each([
    [{ kind: 'link', ...page, verificationUrl: 'http://a.example' }],
    [{ kind: 'code', ...page }],
    [{ kind: 'code', userCode: 'A', ...page, verificationUrlComplete: null }],
    [{ kind: 'other', ...page }],
  ])('is refused: %j', (value) => expect(() => decodeProviderCodeLoginStart(value)).toThrow('Invalid code login.'));
});

it('leaves out sound rows of providers that only the host knows, and refuses unsound ones', () => {
  const account = { id: 'default', label: null, email: null, state: 'connected', message: null };
  const answer = (provider: string, accounts: number) => ({
    providers: [
      { provider: 'codex', accounts: [account] },
      { provider, accounts: Array(accounts).fill(account) },
    ],
    agents: [],
  });
  expect(decodeHostProviderAccounts(answer('later', 10)).providers).toEqual([{ provider: 'codex', accounts: [account] }]);
  expect(() => decodeHostProviderAccounts(answer('later', 11))).toThrow('Invalid provider accounts.');
  const reset = { provider: 'codex', accountId: 'default', available: 1 };
  expect(decodeProviderUsageResets([reset, { ...reset, provider: 'later' }])).toEqual([reset]);
  expect(() => decodeProviderUsageResets([{ ...reset, provider: 'later', available: -1 }])).toThrow(
    'Invalid provider usage resets.',
  );
});

describe('the state of the downloaded programs', () => {
  const ready = { phase: 'ready', progress: null, message: null, version: '1.0' };
  const providers = { codex: ready, claude: ready, grok: ready, opencode: ready, later: 1 };
  const snapshot = { revision: 4, providers, toolRuntimes: { bun: ready } };
  it('fills in what an older host left out', () => {
    const read = decodeProviderRuntimeSnapshot(snapshot);
    expect(read.providers.codex).toEqual({ ...ready, availableVersion: null });
    expect(read.providers.cline.phase).toBe('not-downloaded');
    expect(Object.keys(read.providers)).not.toContain('later');
  });
  it('needs the programs that every host has', () => {
    const { codex: _, ...others } = providers;
    expect(() => decodeProviderRuntimeSnapshot({ ...snapshot, providers: others })).toThrow('Invalid provider runtime.');
  });
  it('also comes as rows', () => {
    const rows = (record: object) => Object.entries(record).map(([id, status]) => ({ id, ...status }));
    const answer = { revision: 4, providers: rows({ ...providers, later: ready }), toolRuntimes: rows({ bun: ready }) };
    expect(decodeProviderRuntimeSnapshotV8(answer)).toEqual(decodeProviderRuntimeSnapshot(snapshot));
    expect(() => decodeProviderRuntimeSnapshotV8(snapshot)).toThrow('Invalid provider runtimes.');
  });
});
