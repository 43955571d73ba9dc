import type { AgentModelOption } from '@tevu/contracts/agents';
import type { AgentProviderStatus } from '@tevu/contracts/provider-status';
import { expect, test } from 'vitest';
import {
  type BackupModelSource,
  backupModelOption,
  backupModelOptions,
  readyBackupModels,
  rememberedBackupModels,
} from './backup-models.ts';

const model = (provider: string, id: string): AgentModelOption => ({
  provider: provider as AgentModelOption['provider'],
  id,
  name: id.toUpperCase(),
  description: '',
  supportedReasoningEfforts: [],
  defaultReasoningEffort: 'medium',
});
const provider = (id: string, accounts?: readonly [id: string, state: string][]): AgentProviderStatus => ({
  id,
  state: 'available',
  version: null,
  message: null,
  ...(accounts && {
    accounts: accounts.map(([account, state]) => ({ id: account, state, label: null, email: null, message: null })),
  }),
});
const second = 'account-00000000-0000-4000-8000-000000000002';

const source: BackupModelSource = {
  modelOptions: [model('codex', 'sol'), model('claude', 'opus'), model('of-a-newer-host', 'x')],
  providers: [
    provider('codex', [
      ['default', 'connected'],
      [second, 'signed-out'],
    ]),
    provider('claude'),
  ],
  limited: [{ provider: 'claude', model: 'opus' }],
};

test('every account of every known model is offered, but for what is taken', () => {
  const offered = backupModelOptions(source, [{ provider: 'codex', model: 'sol', providerAccountId: 'default' }]);
  expect(offered.map(({ choice, state }) => [choice.model, choice.providerAccountId, state])).toEqual([
    ['sol', second, 'unavailable'],
    ['opus', undefined, 'limited'],
  ]);
  expect(offered.map(({ account }) => account?.number)).toEqual([2, undefined]);
});

test('a saved model that the host no longer has keeps its place under its id', () => {
  expect(backupModelOption({ provider: 'claude', model: 'gone' }, source)).toMatchObject({ model: 'gone', state: 'unavailable' });
  const ofAccount = { provider: 'claude', model: 'opus', providerAccountId: second } as const;
  expect(backupModelOption(ofAccount, source).state).toBe('unavailable');
});

test('what was chosen for a spent limit is proposed first, and what is remembered is tried first', () => {
  const own = { provider: 'codex', model: 'sol' } as const;
  const sonnet = { provider: 'claude', model: 'sonnet' } as const;
  const haiku = { provider: 'claude', model: 'haiku' } as const;
  const modelOptions = [...source.modelOptions, model('claude', 'sonnet'), model('claude', 'haiku')];
  const ready = readyBackupModels(own, [own, haiku], { ...source, modelOptions });
  expect(ready.map(({ choice }) => choice)).toEqual([haiku, sonnet]);
  expect(rememberedBackupModels(sonnet, { automatic: false, order: [haiku, sonnet] })).toEqual({
    automatic: true,
    order: [sonnet, haiku],
  });
});
