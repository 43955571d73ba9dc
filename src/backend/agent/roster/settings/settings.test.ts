import type { AgentModelOption, AgentSummary } from '@tevu/contracts/agents';
import type { ApprovalMode } from '@tevu/contracts/ipc-approvals';
import { Effect } from 'effect';
import { expect, test } from 'vitest';
import { runCauseEffect } from '../../../core/effect-boundary.ts';
import { newAgent } from '../stored-agent.ts';
import { createAgentAdminSettings } from './agent-admin-settings.ts';
import { creationModel } from './creation-model.ts';
import { ProfileClients } from './profile-clients.ts';
import { standingProfileChanged } from './standing-profile.ts';

const model = (provider: string, id: string): AgentModelOption => ({
  provider,
  id,
  name: id,
  description: '',
  defaultReasoningEffort: 'medium',
  supportedReasoningEfforts: ['medium'],
});
const models = [
  model('codex', 'gpt-6-sol'),
  model('claude', 'claude-opus-5'),
  model('claude', 'claude-sonnet-5'),
  model('acp', 'mine/one'),
];
const statuses = ['codex', 'claude', 'acp', 'grok'].map((id) => ({ id, state: 'available', version: null, message: null }));

test.each([
  [{}, null],
  [{ model: 'claude-opus-5' }, 'claude-opus-5'],
  [{ provider: 'claude' }, 'claude-sonnet-5'],
  [{ provider: 'codex' }, 'gpt-6-sol'],
] as const)('a new agent that asks for %j gets %s', (request, id) => {
  expect(creationModel(request, models, statuses)?.id ?? null).toBe(id);
});

test.each([
  [{ model: 'none' }, 'This model is not available.'],
  [{ provider: 'codex', model: 'claude-opus-5' }, 'Codex does not offer claude-opus-5.'],
  [{ provider: 'cursor', model: 'x' }, 'x is not available because Cursor is not connected.'],
  [{ provider: 'grok', model: 'x' }, 'x is not available because Grok lists no models.'],
  [{ provider: 'acp', model: 'mine/two' }, 'mine does not offer mine/two.'],
  [{ provider: 'acp', model: 'other/one' }, 'other/one is not available because other lists no models.'],
  [{ provider: 'grok' }, 'Grok offers no models right now.'],
] as const)('a new agent cannot have %j', (request, message) => {
  expect(() => creationModel(request, models, statuses)).toThrow(message);
});

test('a change of access and level never leaves an agent freer than before and after', async () => {
  const written: string[] = [];
  let agent: AgentSummary = newAgent('ann', () => '');
  let level: ApprovalMode = 'auto-edits';
  const settings = createAgentAdminSettings({
    agents: {
      listAgents: () => [agent],
      updateAgent: (change) =>
        Effect.sync(() => {
          written.push(`${change.access}`);
          agent = { ...agent, access: change.access ?? 'full' };
          return agent;
        }),
    },
    approvalAutomation: {
      current: () => ({ defaultApprovalMode: level, approvalModeOverrides: {} }),
      set: ({ approvalMode }) =>
        Effect.sync(() => {
          written.push(approvalMode);
          level = approvalMode;
        }),
    },
  });
  const update = (change: object) => runCauseEffect(settings.update({ agentId: 'ann', ...change }));
  expect(await update({ access: 'workspace', approvalMode: 'full' })).toMatchObject({ access: 'workspace', autoApprove: true });
  expect(await update({ access: 'full', approvalMode: 'ask' })).toMatchObject({ access: 'full', approvalMode: 'ask' });
  await update({ autoApprove: true });
  await update({ autoApprove: false });
  expect(written).toEqual(['workspace', 'full', 'ask', 'full', 'full', 'ask']);
  await expect(runCauseEffect(settings.update({ agentId: 'ben', access: 'full' }))).rejects.toThrow('no longer exists');
});

test('sessions start anew only for what they were told at their start', () => {
  const agent = newAgent('ann', () => '');
  const defaults = { allowAutomation: false, allowNewChat: false, quickAcknowledgement: true };
  expect(standingProfileChanged(null, agent, defaults)).toBe(true);
  expect(standingProfileChanged(agent, { ...agent, model: 'other', reasoningEffort: 'max' }, defaults)).toBe(false);
  expect(standingProfileChanged(agent, { ...agent, title: 'Editor' }, defaults)).toBe(true);
  expect(standingProfileChanged(agent, agent, defaults, { ...defaults, allowAutomation: true })).toBe(true);
});

test('one of the places for single texts stays free for a person', async () => {
  const clients = new ProfileClients<{ provider: 'opencode' | 'claude'; stop: () => Effect.Effect<void> }>();
  const waiting = Promise.withResolvers<void>();
  const run = (provider: 'opencode' | 'claude') =>
    runCauseEffect(
      clients.run({ provider, stop: () => Effect.void }, (isCancelled) =>
        Effect.map(
          Effect.promise(() => waiting.promise),
          isCancelled,
        ),
      ),
    );
  const texts = [run('opencode'), run('claude')];
  expect([clients.hasSpare, clients.busy]).toEqual([false, false]);
  texts.push(run('claude'));
  expect(clients.busy).toBe(true);
  await runCauseEffect(clients.stopOpenCode());
  waiting.resolve();
  expect(await Promise.all(texts)).toEqual([true, false, false]);
  expect(clients.hasSpare).toBe(true);
});
