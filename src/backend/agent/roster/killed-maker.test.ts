import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { runCauseEffect } from '../../core/effect-boundary.ts';
import { SidebarLayoutStore } from '../../spaces/sidebar-layouts/sidebar-layout-store.ts';
import { face, temporaryAgents } from './testing/temporary-agents.ts';

test.each([
  ['create', 'commit', ['New', 'Old']],
  ['save', 'folder', ['Old']],
  ['save', 'write', ['Old']],
  ['save', 'commit', ['New', 'Old']],
  ['delete', 'commit', []],
])('killed while an agent is %sd, at the %s: it is whole or gone', async (operation, step, names) => {
  const { database, workspaces, restarted } = temporaryAgents();
  const { userDataPath } = database;
  const layoutPath = join(userDataPath, 'layout.json');
  await runCauseEffect(workspaces.create({ name: 'Old', ...face }));
  const { sections } = await runCauseEffect(new SidebarLayoutStore(layoutPath, []).mutate({ type: 'create', name: 'Work' }, []));

  const maker = spawn(process.execPath, [join(import.meta.dirname, 'testing/killed-maker.ts'), userDataPath, operation, step], {
    stdio: ['ignore', 'inherit', 'inherit'],
  });
  expect(await once(maker, 'exit')).toEqual([null, 'SIGKILL']);

  const after = restarted();
  await runCauseEffect(after.workspaces.recover());
  const agents = after.store.list();
  expect(agents.map(({ name }) => name)).toEqual(names);
  expect(readdirSync(after.folders.workspaces).sort()).toEqual(agents.map(({ id }) => id).sort());
  expect(readdirSync(after.folders.unsettled)).toEqual([]);
  const made = agents.find(({ name }) => name === 'New');
  if (made) expect(readdirSync(made.workspacePath)).toEqual(['notes.md']);
  const layout = new SidebarLayoutStore(
    layoutPath,
    agents.map(({ id }) => id),
  ).snapshot;
  expect(layout.sections).toEqual(sections);
  expect(layout.agentAssignments).toEqual(made && operation === 'save' ? { [made.id]: sections[0]?.id } : {});
});
