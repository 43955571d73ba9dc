import { mkdir, realpath, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { temporaryFolder } from '../../../core/testing/temporary-folder.ts';
import { codexServerProfileArguments, readableAround } from '../server-reads.ts';
import { codexApprovalPolicy, codexServiceTier, codexTurnReach, sessionSettingsOverrides } from './codex-turn-settings.ts';

const confined = { type: 'workspaceWrite', writableRoots: ['/work', '/shared'], networkAccess: true };
it.each([
  ['full', 'full', 'never', { type: 'dangerFullAccess' }, 'user'],
  ['full', 'ask', 'on-request', confined, 'user'],
  ['full', 'approve-for-me', 'on-request', confined, 'auto_review'],
  ['workspace', 'full', 'on-request', confined, 'user'],
] as const)('an agent with %s access in the mode %s asks %s', (access, mode, policy, sandboxPolicy, approvalsReviewer) => {
  const agent = { access, workspacePath: '/work' };
  expect(codexApprovalPolicy(agent, mode)).toBe(policy);
  expect(codexTurnReach(agent, '/shared', mode)).toMatchObject({ sandboxPolicy, approvalsReviewer });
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
  expect(codexServerProfileArguments(null)).toEqual([]);
  const [, , , profile] = codexServerProfileArguments({ closed: ['/'], open: ['/tmp', '/a "b"'], sharedRoot: '/shared' });
  expect(profile).toMatch(
    /\{":minimal"="read",.*"\/a \\"b\\""="read",":tmpdir"="write","\/tmp"="write",":project_roots"="write"/,
  );
  expect(profile).not.toContain('"/tmp"="read"');
});
