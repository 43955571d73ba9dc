// Run by a test: makes, saves or deletes an agent, and ends itself without warning at the step that it is told.
import { randomUUID } from 'node:crypto';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Effect } from 'effect';
import { runCauseEffect } from '../../../core/effect-boundary.ts';
import { TevuDatabase } from '../../../database/tevu-database.ts';
import { SidebarLayoutStore } from '../../../spaces/sidebar-layouts/sidebar-layout-store.ts';
import { agentFolders } from '../agent-folders.ts';
import { createAgents } from '../agents.ts';

const [userDataPath = '', operation, step] = process.argv.slice(2);
const folders = agentFolders({ userData: userDataPath, home: join(userDataPath, 'Tevu') });
const { store: agents, profiles, workspaces } = createAgents(new TevuDatabase({ userDataPath }), folders);
const face = { avatarSeed: 'fox', avatarHue: 30 } as const;
const endAt = (reached: string): void => {
  if (reached === step) process.kill(process.pid, 'SIGKILL');
};
const steps = {
  prepare: ({ workspacePath }: { workspacePath: string }) =>
    Effect.sync(() => {
      writeFileSync(join(workspacePath, 'notes.md'), 'x');
      endAt('folder');
    }),
  atCommit: () => endAt('write'),
};
agents.subscribe(() => endAt('commit'));

if (operation === 'create') await runCauseEffect(workspaces.create({ name: 'New', ...face }, steps));
if (operation === 'delete') await runCauseEffect(workspaces.delete(agents.list()[0]?.id ?? ''));
if (operation === 'save') {
  const layouts = new SidebarLayoutStore(
    join(userDataPath, 'layout.json'),
    agents.list().map(({ id }) => id),
  );
  const sectionId = layouts.snapshot.sections[0]?.id ?? null;
  const draft = { name: 'New', title: '', description: '', ...face, sectionId };
  await runCauseEffect(profiles.save({ operationId: randomUUID(), draft, layouts }, steps));
}
