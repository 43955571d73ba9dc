import { readdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { AgentAccessChange } from '@tevu/contracts/agent-access';
import { expect, test } from 'vitest';
import { runCauseEffect } from '../../core/effect-boundary.ts';
import { temporaryFolder } from '../../core/testing/temporary-folder.ts';
import { AgentAccessStore, agentAccessLevel, agentAccessSnapshot } from './agent-access.ts';

const ben = { id: 'ben', role: 'member' } as const;
const cat = { id: 'cat', role: 'admin' } as const;
const role = (id: string, agents: AgentAccessChange['everyone'], memberIds = ['ben']) => ({ id, name: id, memberIds, agents });
const access: AgentAccessChange = {
  revision: 3,
  everyone: { seen: 'view', used: 'chat', hidden: 'none' },
  roles: [
    role('writers', { seen: 'chat', used: 'view', hidden: 'none' }),
    role('others', { hidden: 'manage' }, ['dan']),
    role('managers', { used: 'manage' }),
  ],
};

test.each([
  ['seen', 'chat'],
  ['used', 'manage'],
  ['hidden', 'none'],
  ['unlisted', 'manage'],
  ['__proto__', 'manage'],
])('a member who has roles may use the agent %s up to %s', (agentId, level) => {
  expect(agentAccessLevel(access, ben, agentId)).toBe(level);
  expect(agentAccessLevel(access, cat, agentId)).toBe('manage');
  expect(agentAccessLevel('closed', ben, agentId)).toBe('none');
});

test('only who administers the server reads what others may do, and never of an agent that they cannot see', () => {
  expect(agentAccessSnapshot(access, ben, ['used', 'hidden'])).toEqual({ revision: 3, mine: { used: 'manage' } });
  const { everyone, roles } = agentAccessSnapshot(access, cat, ['used']);
  expect(everyone).toEqual({ used: 'chat' });
  expect(roles?.map(({ agents }) => agents)).toEqual([{ used: 'view' }, {}, { used: 'manage' }]);
});

test('levels are changed as they are now, those of unseen agents stay, and a copy gets those of its source', async () => {
  const path = join(await temporaryFolder(), 'agent-access.json');
  const store = new AgentAccessStore(path);
  expect(store.of('host')).toBe('closed');
  await runCauseEffect(store.load());
  const existing = new Set(['ada', 'bob']);
  const everyone = { ada: 'view', bob: 'none', gone: 'none' } as const;
  await runCauseEffect(
    store.set('host', { revision: 0, everyone, roles: [] }, { shown: new Set([...existing, 'gone']), existing }),
  );
  const stale = store.set('host', { revision: 0, everyone: {}, roles: [] }, { shown: existing, existing });
  await expect(runCauseEffect(stale)).rejects.toMatchObject({ kind: 'conflict' });
  await runCauseEffect(store.set('host', { revision: 1, everyone: {}, roles: [] }, { shown: new Set(['ada']), existing }));
  await runCauseEffect(store.copyAgent('host', 'bob', 'copy'));
  const later = new AgentAccessStore(path);
  await runCauseEffect(later.load());
  expect(later.of('host')).toEqual({ revision: 3, everyone: { bob: 'none', copy: 'none' }, roles: [] });
  expect(later.of('another')).toMatchObject({ revision: 0, everyone: {} });
});

test('levels that cannot be read close every agent, until they are set anew', async () => {
  const folder = await temporaryFolder();
  const path = join(folder, 'agent-access.json');
  await writeFile(path, '{"version":1,"servers":{"host":{"revision":"x"}}}');
  const store = new AgentAccessStore(path);
  await runCauseEffect(store.load());
  expect(store.of('host')).toBe('closed');
  const existing = new Set(['ada']);
  await runCauseEffect(store.set('host', { revision: 0, everyone: {}, roles: [] }, { shown: existing, existing }));
  expect(store.of('host')).toMatchObject({ revision: 1 });
  expect(await readdir(folder)).toHaveLength(2);
});
