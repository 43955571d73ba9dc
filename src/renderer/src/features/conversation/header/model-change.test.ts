/*
 * Lays partial changes over one running setup and checks the pair of labels that modelChange
 * returns, or null when nothing differs. Each label names the model, and adds other parts only
 * where the two sides differ; a changed provider leaves the account out.
 */
import { expect, it } from 'vitest';
import { modelChange, type Runtime, type RuntimeNames } from './model-change.ts';

const names: RuntimeNames = {
  provider: ({ provider }) => `The ${provider}`,
  account: ({ providerAccountId }) => `Account ${providerAccountId ?? 'one'}`,
  model: ({ model }) => model,
  effort: ({ reasoningEffort }) => reasoningEffort,
};
/**
 * No account is set here, so the first row, which sets 'default', must count as no change.
 */
const now: Runtime = { provider: 'codex', model: 'Luna', reasoningEffort: 'medium' };

it.each<[string, Partial<Runtime>, ReturnType<typeof modelChange>]>([
  ['nothing', { providerAccountId: 'default' }, null],
  ['the model', { model: 'Sol' }, { running: 'Luna', next: 'Sol' }],
  ['the effort', { reasoningEffort: 'high' }, { running: 'Luna · medium', next: 'Luna · high' }],
  ['the account', { providerAccountId: 'two' }, { running: 'Account one · Luna', next: 'Account two · Luna' }],
  [
    'the provider with its account',
    { provider: 'claude', model: 'Opus', providerAccountId: 'two' },
    { running: 'The codex · Luna', next: 'The claude · Opus' },
  ],
])('tells a change of %s', (_what, change, expected) => expect(modelChange(now, { ...now, ...change }, names)).toEqual(expected));
