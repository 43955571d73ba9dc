import type { AgentModelOption } from '@tevu/contracts/agents';
import type { ProviderRuntimeStatus } from '@tevu/contracts/provider-administration';
import type { AgentProviderStatus, AgentStatus, ProviderAccountStatus } from '@tevu/contracts/provider-status';
import { expect, test } from 'vitest';
import { CUSTOM_RAIL, entryState, type PickerSource, pickerEntries } from './picker-entries.ts';
import { groupPickerModels, pickerModels, providerLabel } from './picker-models.ts';

const option = (provider: string, id: string, name = id) =>
  ({ provider, id, name, description: '', supportedReasoningEfforts: [] }) as unknown as AgentModelOption;
const row = (id: string, state: string, more: object = {}) =>
  ({ id, state, version: null, message: null, ...more }) as AgentProviderStatus;
const account = (id: string, state: string) =>
  ({ id, state, label: null, email: null, message: `${id} says` }) as ProviderAccountStatus;
const host = (providers: AgentProviderStatus[], more: Partial<PickerSource> = {}): PickerSource => ({
  provider: 'codex',
  model: 'gpt',
  modelOptions: [],
  agentStatus: { phase: 'ready', providers } as AgentStatus,
  accountChoice: true,
  ...more,
});
const statesOf = (source: PickerSource) =>
  Object.fromEntries(pickerEntries(source, false).map((entry) => [entry.key, entryState(entry, source)]));

test('an added account is signed in or not by itself, and so is the own one of Claude', () => {
  const accounts = [account('default', 'disconnected'), account('work', 'connecting')];
  const states = statesOf(host([row('codex', 'available', { accounts }), row('claude', 'available', { accounts })]));
  expect(Object.entries(states).map(([key, { status }]) => [key, status.state, status.message])).toEqual([
    ['codex', 'available', null],
    ['codex work', 'checking', 'work says'],
    ['claude', 'sign-in-required', 'default says'],
    ['claude work', 'checking', 'work says'],
  ]);
});

test('own endpoints and own agent programs share one place, which works as long as one of them does', () => {
  const providers = [row('opencode', 'error'), row('acp', 'available')];
  const endpoints = { customProviders: ['mine'], modelOptions: [option('opencode', 'mine/large')] };
  const programs = { modelOptions: [...endpoints.modelOptions, option('acp', 'helper')] };
  const stateOf = (more: Partial<PickerSource>) => statesOf(host(providers, more))[CUSTOM_RAIL]?.status.state;
  expect([stateOf(endpoints), stateOf({ ...endpoints, ...programs }), stateOf({})]).toEqual(['error', 'available', undefined]);
});

test.each([
  ['available', 'downloading', 'cancel'],
  ['not-installed', 'not-downloaded', 'download'],
  ['sign-in-required', 'not-downloaded', 'connect'],
  ['error', 'download-error', 'retry'],
  ['available', 'not-downloaded', null],
  ['checking', 'ready', null],
  ['not-installed', 'ready', 'connect'],
  ['not-installed', undefined, null],
  ['outdated', undefined, null],
  ['error', undefined, 'connect'],
])('a program that is %s and %s offers: %s', (state, phase, action) => {
  const runtimeStatuses = phase === undefined ? {} : { codex: { phase, version: null, message: null } as ProviderRuntimeStatus };
  expect(statesOf(host([row('codex', state)], { runtimeStatuses })).codex?.action).toBe(action);
});

test('models stand under who made them, one row for all efforts, and are found by both names', () => {
  const models = pickerModels([
    option('cursor', 'openai/gpt-low', 'GPT Low'),
    option('cursor', 'openai/gpt-high', 'GPT High'),
    option('openrouter', 'meta-llama/four', 'Meta: Four'),
  ]);
  expect(groupPickerModels(models, '').map(({ name, models: [first] }) => [name, first?.name, first?.variants.length])).toEqual([
    ['OpenAI', 'GPT', 2],
    ['Meta', 'Four', 0],
  ]);
  expect(groupPickerModels(models, '  OPENAI gpt ')).toHaveLength(1);
  expect(['meta-llama', 'some_lab', 'foo-', 'codex'].map(providerLabel)).toEqual(['Meta Llama', 'Some Lab', 'Foo', 'OpenAI']);
});
