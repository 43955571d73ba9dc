import { mkdir, realpath, symlink, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { expect, it, onTestFinished, vi } from 'vitest';
import { temporaryFolder } from '../../../core/testing/temporary-folder.ts';
import { closedPlaces } from '../closed-places.ts';
import { readableAround } from '../server-reads.ts';
import { codexProfileArguments } from './codex-profiles.ts';
import { codexApprovalPolicy, codexServiceTier, codexTurnReach, sessionSettingsOverrides } from './codex-turn-settings.ts';

it.each([
  ['full', 'full', 'never', { sandboxPolicy: { type: 'dangerFullAccess' } }, 'user'],
  ['full', 'ask', 'on-request', { permissions: 'tevu-personal' }, 'user'],
  ['full', 'approve-for-me', 'on-request', { permissions: 'tevu-personal' }, 'auto_review'],
  ['workspace', 'full', 'on-request', { permissions: 'tevu-personal' }, 'user'],
] as const)('an agent with %s access in the mode %s asks %s', (access, mode, policy, reach, approvalsReviewer) => {
  const agent = { access, workspacePath: '/work' };
  expect(codexApprovalPolicy(agent, mode)).toBe(policy);
  expect(codexTurnReach(agent, '/shared', mode, false)).toEqual({ ...reach, approvalsReviewer });
  expect(codexTurnReach(agent, '/shared', mode, true)).toEqual({ permissions: 'tevu-server', approvalsReviewer });
});

it('an agent’s choices belong to its model', () => {
  const agent = { provider: 'codex', model: 'a', fastMode: true, sessionSettingOverrides: { 'codex:a': { tone: 'dry' } } };
  const option = { provider: 'codex', id: 'a', name: '', description: '', defaultReasoningEffort: 'low' } as const;
  const models = [{ ...option, supportedReasoningEfforts: [], fastServiceTier: 'priority' }];
  expect(sessionSettingsOverrides(agent)).toEqual({ tone: 'dry' });
  expect(sessionSettingsOverrides({ ...agent, model: 'constructor' })).toEqual({});
  expect(codexServiceTier(agent, models)).toEqual({ serviceTier: 'priority' });
  expect(codexServiceTier({ ...agent, fastMode: false }, models)).toEqual({ serviceTier: null });
});

it('a server opens what lies around its closed places, and never a way into them', async () => {
  const root = await realpath(await temporaryFolder());
  const at = (path: string) => join(root, path);
  for (const folder of ['home/ada/secret', 'home/ben', 'opt']) await mkdir(at(folder), { recursive: true });
  await writeFile(at('file'), '');
  await symlink(at('home/ada'), at('link'));
  expect(readableAround([at('home/ada')], root).sort()).toEqual([at('file'), at('home/ben'), at('opt')]);
  const [, , , profile] = codexProfileArguments({ closed: ['/'], open: ['/tmp', '/a "b"'], sharedRoot: '/shared' }, []);
  expect(profile).toMatch(
    /\{":minimal"="read",.*"\/a \\"b\\""="read",":tmpdir"="write","\/tmp"="write",":project_roots"="write"/,
  );
  expect(profile).not.toContain('"/tmp"="read"');
});

it('a personal computer closes sign-ins and what the application keeps for itself, but not what people attach', async () => {
  const userData = await temporaryFolder();
  for (const folder of ['Transfers', 'Tevu', 'something-new']) await mkdir(join(userData, folder));
  const account = await temporaryFolder();
  vi.stubEnv('CODEX_HOME', account);
  vi.stubEnv('CLAUDE_CONFIG_DIR', join(account, 'missing'));
  onTestFinished(() => void vi.unstubAllEnvs());
  const [, , , profile = ''] = codexProfileArguments(null, closedPlaces(userData));
  const closed = ['tevu.db', 'tevu.db-wal', 'logs', 'browser', 'secret-storage.key', 'something-new'].map((name) =>
    join(userData, name),
  );
  for (const path of [join(account, 'auth.json'), join(homedir(), '.claude.json'), ...closed]) {
    expect(profile).toContain(`${JSON.stringify(path)}="deny"`);
  }
  for (const path of ['Transfers', 'Tevu']) expect(profile).not.toContain(JSON.stringify(join(userData, path)));
  expect(profile).not.toContain(JSON.stringify(userData));
  expect(profile).not.toContain('missing');
});
