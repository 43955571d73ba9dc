import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { Effect } from 'effect';
import { expect, it } from 'vitest';
import { temporaryFolder } from '../../core/testing/temporary-folder.ts';
import { normalizeAccountUsage } from './account-usage.ts';
import { runtimeInstallFailure } from './install-failure.ts';
import { ProviderUseSettingsStore } from './provider-use-settings.ts';

const answer = Effect.runPromise;

it('remembers the providers that are off in the order in which that happened', async () => {
  const path = join(await temporaryFolder(), 'preferences/provider-use.json');
  const store = new ProviderUseSettingsStore(path);
  await answer(store.load);
  const changes = [
    ['codex', false],
    ['grok', false],
    ['codex', true],
    ['codex', false],
    ['codex', false],
    ['pi', true],
  ] as const;
  await Promise.all(changes.map(([provider, isOn]) => answer(store.set(provider, isOn))));
  const later = new ProviderUseSettingsStore(path);
  await answer(later.load);
  expect([store.off(), later.off()]).toEqual(Array(2).fill(['grok', 'codex']));
});

it.each(['{ no JSON', '{"version":2,"off":[]}', '{"version":1,"off":["codex","codex"]}'])(
  'leaves a file alone that holds %s',
  async (text) => {
    const path = join(await temporaryFolder(), 'provider-use.json');
    await writeFile(path, text);
    const store = new ProviderUseSettingsStore(path);
    await answer(store.load);
    expect(store.off()).toEqual([]);
    await expect(answer(store.set('codex', false))).rejects.toThrow(/^The file with these settings is damaged/);
    expect(await readFile(path, 'utf8')).toBe(text);
  },
);

const limit = (usedPercent?: number, more = {}) => ({ primary: { usedPercent }, ...more });
const read = (usedPercent: number) => ({ primary: { usedPercent, windowDurationMins: null, resetsAt: null }, secondary: null });
const buckets = { codex: limit(1), luna: limit(130, { limitName: ' GPT-Luna ' }), gone: limit() };
it.each([
  ['the account’s own limit', { rateLimits: limit(-5), rateLimitsByLimitId: buckets }, null, [{ id: 'codex', ...read(0) }]],
  ['the limit of a model', { rateLimits: limit(1), rateLimitsByLimitId: buckets }, 'gpt-luna', [{ id: 'luna', ...read(100) }]],
  ['the general one for a model without', { rateLimitsByLimitId: buckets }, 'other', [{ id: 'codex', ...read(1) }]],
  [
    'what it shares',
    { rateLimits: limit(1), sharedQuotaWith: 'grok' } as const,
    null,
    [{ id: 'codex', ...read(1), sharedQuotaWith: 'grok' }],
  ],
  ['nothing', {}, null, []],
])('reads %s', (_name, limits, model, expected) => expect(normalizeAccountUsage(limits, model)).toEqual({ limits: expected }));

const full = new Error('write /home/ada/x', { cause: Object.assign(new Error('disk'), { code: 'ENOSPC' }) });
it.each([
  [full, true, 'The program was not installed. There is not enough free space.', 'install/ENOSPC'],
  [full, false, 'Codex was not updated. Try again.', null],
  [Object.assign(new Error('/home/ada'), { code: 'EBUSY' }), true, 'The program was not installed. Try again.', 'install/EBUSY'],
  [new Error('/home/ada'), true, 'The program was not installed. Try again.', null],
])('tells without private paths why %s stopped an installation (the first: %s)', (failure, isFirst, message, detail) =>
  expect(runtimeInstallFailure(failure, isFirst, 'Codex')).toEqual({ message, detail }),
);
