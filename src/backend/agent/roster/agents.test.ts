import { randomUUID } from 'node:crypto';
import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { isAgentSummary } from '@tevu/contracts/agents';
import { Effect } from 'effect';
import { expect, test } from 'vitest';
import { runCauseEffect } from '../../core/effect-boundary.ts';
import { SidebarLayoutStore } from '../../spaces/sidebar-layouts/sidebar-layout-store.ts';
import type { CopyNaming } from './copy-names.ts';
import { face, temporaryAgents } from './testing/temporary-agents.ts';

const png = Uint8Array.of(137, 80, 78, 71, 13, 10, 26, 10, 1);

test('an agent is created whole, changed and deleted, and so it is after a restart', async () => {
  const { store: agents, workspaces, folders, database, restarted } = temporaryAgents();
  const first = await runCauseEffect(workspaces.create({ name: 'Ann', ...face }));
  const ben = await runCauseEffect(
    workspaces.create(
      { name: 'Ben', ...face, provider: 'claude', model: 'claude-sonnet-5', starterPrompts: ['Hello'] },
      { prepare: (agent) => Effect.sync(() => writeFileSync(join(agent.workspacePath, 'notes.md'), 'x')) },
    ),
  );
  expect(agents.list()).toEqual([ben, first]);
  expect(agents.list().every(isAgentSummary)).toBe(true);
  expect(existsSync(join(folders.workspaces, ben.id, 'notes.md'))).toBe(true);

  const announced: string[][] = [];
  agents.subscribe((list) => announced.push(list.map(({ name }) => name)));
  const threadId = database.transaction(() => {
    agents.update({ agentId: ben.id, busyMessageMode: 'steer', starterPrompts: null });
    return agents.ensureThreadIdNow(ben.id);
  });
  expect(() =>
    database.transaction(() => {
      agents.update({ agentId: ben.id, name: 'Nobody' });
      agents.ensureThreadIdNow(first.id);
      throw new Error('refused');
    }),
  ).toThrow('refused');
  agents.setHidden(first.id, '2026-01-01T00:00:00.000Z');
  agents.setHidden(first.id, '2027-01-01T00:00:00.000Z');
  expect(announced).toEqual([
    ['Ben', 'Ann'],
    ['Ben', 'Ann'],
  ]);
  const { starterPrompts: _gone, ...rest } = ben;
  const changed = { ...rest, busyMessageMode: 'steer', threadId };
  expect(agents.list()).toEqual([changed, { ...first, hiddenAt: '2026-01-01T00:00:00.000Z' }]);
  expect(restarted().store.list()).toEqual(agents.list());

  await runCauseEffect(workspaces.delete(ben.id));
  expect(restarted().store.list()).toEqual([agents.require(first.id)]);
  expect(readdirSync(folders.workspaces)).toEqual([first.id]);
  expect(readdirSync(folders.unsettled)).toEqual([]);
  expect(database.connection.rows('SELECT * FROM projection_threads')).toEqual([]);
  expect(database.connection.rows(`SELECT * FROM project_resource_ownership WHERE kind IN ('agent', 'thread')`)).toHaveLength(1);
});

test('what fails while an agent is made leaves nothing', async () => {
  const { store: agents, workspaces, folders } = temporaryAgents();
  const refuse = () => {
    throw new Error('refused');
  };
  const attempts = [
    workspaces.create({ name: 'Ann', ...face }, { prepare: () => Effect.fail(new Error('refused')) }),
    workspaces.create({ name: 'Ann', ...face }, { atCommit: refuse }),
    workspaces.create({ name: 'Ann', ...face }, { space: { spaceId: 'gone', validate: () => true } }),
    workspaces.create({ name: 'x'.repeat(81), ...face }),
  ];
  for (const attempt of attempts) await expect(runCauseEffect(attempt)).rejects.toThrow(/refused|unavailable|Invalid agent name/);
  expect(agents.list()).toEqual([]);
  expect([...readdirSync(folders.workspaces), ...readdirSync(folders.unsettled)]).toEqual([]);
});

test('there is room for a hundred agents, whoever makes them', async () => {
  const { store: agents, workspaces } = temporaryAgents();
  const [ann, ...others] = Array.from({ length: 100 }, () => workspaces.create({ name: 'Ann', ...face }));
  await runCauseEffect(Effect.all([ann!, ...others], { concurrency: 10 }));
  await expect(runCauseEffect(workspaces.create({ name: 'Ben', ...face }))).rejects.toThrow('100');
  expect(agents.list()).toHaveLength(100);
  expect(agents.update({ agentId: agents.list()[0]!.id, name: 'Ada' }).name).toBe('Ada');
});

test('a reviewed profile is saved once, with its place in the sidebar', async () => {
  const { store: agents, profiles, folders } = temporaryAgents();
  const layouts = new SidebarLayoutStore(join(folders.unsettled, '..', 'layout.json'), []);
  const { sections } = await runCauseEffect(layouts.mutate({ type: 'create', name: 'Work' }, []));
  const sectionId = sections[0]!.id;
  const draft = { name: 'Ann', title: 'Editor', description: '', ...face, sectionId };
  const save = { operationId: randomUUID(), draft, layouts };
  const refused = profiles.save(save, { atCommit: () => expect.fail('refused') });
  await expect(runCauseEffect(refused)).rejects.toThrow('refused');
  expect(layouts.snapshot.agentAssignments).toEqual({});

  const [one, other] = await Promise.all([runCauseEffect(profiles.save(save)), runCauseEffect(profiles.save(save))]);
  expect(one).toMatchObject({ agent: { name: 'Ann', title: 'Editor' }, previous: null });
  expect(other).toMatchObject({ agent: one.agent, layout: one.layout, previous: one.agent });
  expect(layouts.snapshot.agentAssignments).toEqual({ [one.agent.id]: sectionId });
  expect(readdirSync(folders.workspaces)).toEqual([one.agent.id]);

  const { agent, layout, previous } = await runCauseEffect(
    profiles.save({
      operationId: randomUUID(),
      agentId: one.agent.id,
      draft: { ...draft, name: 'Ada', sectionId: null, starterPrompts: ['Hi'] },
      layouts,
    }),
  );
  expect(agent).toMatchObject({ name: 'Ada', starterPrompts: ['Hi'] });
  expect(previous).toEqual(one.agent);
  expect(layout.agentAssignments).toEqual({});
  expect(agents.list()).toEqual([agent]);
});

test('a copy has the settings, files and picture of its source, but not its chat', async () => {
  const { store: agents, avatars, copies, workspaces, folders } = temporaryAgents();
  const { id, workspacePath } = await runCauseEffect(workspaces.create({ name: 'Ann', title: 'Editor', ...face }));
  await runCauseEffect(avatars.set(id, { mimeType: 'image/png', bytes: png }));
  agents.ensureThreadIdNow(id);
  agents.update({
    agentId: id,
    model: 'gpt-6-luna',
    pendingRuntime: { provider: 'claude', model: 'opus', reasoningEffort: 'high' },
  });
  mkdirSync(join(workspacePath, 'docs', 'closed'), { recursive: true });
  writeFileSync(join(workspacePath, 'docs', 'run.sh'), 'x', { mode: 0o755 });
  chmodSync(join(workspacePath, 'docs', 'closed'), 0o500);
  const links = { near: '../run.sh', far: '/etc/hosts', own: join(workspacePath, 'docs'), gone: '../nothing', up: '../../..' };
  mkdirSync(join(workspacePath, 'docs', 'links'));
  for (const [name, target] of Object.entries(links)) symlinkSync(target, join(workspacePath, 'docs', 'links', name));

  const naming: CopyNaming = (name, number) => (number === 1 ? `${name} copy` : `${name} copy ${number}`);
  const layouts = new SidebarLayoutStore(join(folders.unsettled, '..', 'layout.json'), []);
  const chatIds = () => agents.list().map((agent) => agent.id);
  const copy = (sourceId: string, prepare = Effect.void as Effect.Effect<void, Error>) =>
    runCauseEffect(copies.make({ sourceId, namings: [naming], layouts, chatIds, prepare: () => prepare }));
  await expect(copy(id, Effect.fail(new Error('refused')))).rejects.toThrow('refused');
  expect(readdirSync(folders.workspaces)).toEqual([id]);

  const { agent, layout } = await copy(id);
  const { agent: second } = await copy(agent.id);
  expect([agent.name, second.name]).toEqual(['Ann copy', 'Ann copy 2']);
  expect(layout.agentOrder).toEqual([id, agent.id]);
  expect(agent).toMatchObject({ title: 'Editor', provider: 'claude', model: 'opus', reasoningEffort: 'high', threadId: null });
  expect(agent.pendingRuntime).toBeUndefined();
  expect(readFileSync(avatars.at(agent.avatarUrl!)!.path)).toEqual(Buffer.from(png));
  const docs = join(agent.workspacePath, 'docs');
  expect([statSync(join(docs, 'run.sh')).mode & 0o777, statSync(join(docs, 'closed')).mode & 0o777]).toEqual([0o755, 0o500]);
  const copied = Object.keys(links).map((name) => [name, readlinkSync(join(docs, 'links', name))]);
  expect(Object.fromEntries(copied)).toEqual({ ...links, own: docs });
});

test('an uploaded picture takes the place of the one before', async () => {
  const { store: agents, avatars, workspaces, folders } = temporaryAgents();
  const { id } = await runCauseEffect(workspaces.create({ name: 'Ann', ...face }));
  const first = await runCauseEffect(avatars.set(id, { mimeType: 'image/png', bytes: png }));
  const second = await runCauseEffect(avatars.set(id, { mimeType: 'image/png', bytes: png }));
  await expect(runCauseEffect(avatars.set(id, { mimeType: 'image/png', bytes: Uint8Array.of(1) }))).rejects.toThrow('picture');
  expect(avatars.at(first.avatarUrl!)).toBeNull();
  expect(existsSync(avatars.at(second.avatarUrl!)!.path)).toBe(true);
  expect(readdirSync(join(folders.avatars, id))).toHaveLength(1);
  await runCauseEffect(avatars.set(id, null));
  expect(agents.require(id).avatarUrl).toBeNull();
  expect(readdirSync(join(folders.avatars, id))).toEqual([]);
  mkdirSync(join(folders.avatars, '..', 'other'));
  writeFileSync(join(folders.avatars, '..', 'other', 'file'), '');
  await expect(runCauseEffect(avatars.set('../other', null))).rejects.toThrow('no agent');
  expect(readdirSync(join(folders.avatars, '..', 'other'))).toEqual(['file']);
});

test('a damaged record costs only what is damaged, and a chat that nobody claims finds its agent', async () => {
  const { store: agents, workspaces, database, restarted } = temporaryAgents();
  const ann = await runCauseEffect(workspaces.create({ name: 'Ann', ...face }));
  const threadId = agents.ensureThreadIdNow(ann.id);
  const damaged = { ...ann, threadId: null, model: 7, provider: 'nobody', avatarUrl: 'https://example.org/', later: { more: 1 } };
  database.connection.run('UPDATE projection_agents SET thread_id = NULL, agent_json = ?', JSON.stringify(damaged));
  const again = restarted().store;
  expect(again.list()).toEqual([{ ...ann, threadId, later: { more: 1 } }]);

  database.connection.run('DELETE FROM projection_agents');
  expect(restarted().store.list()).toEqual(again.list());
  expect(database.connection.rows('SELECT agent_id FROM projection_agents')).toEqual([{ agent_id: ann.id }]);
});

test('agents of older builds come along with their files', async () => {
  const { database, folders, restarted } = temporaryAgents();
  const [one, two] = [randomUUID(), randomUUID()];
  const older = { title: '', description: '', notifications: true, reasoningEffort: 'high', threadId: null, preview: '' };
  const bots = [
    { ...older, id: `bot-${one}`, name: 'Ann', model: 'claude-sonnet-5', workspacePath: 'elsewhere', updatedAt: null },
    { ...older, id: `bot-${two}`, name: 'Ben', model: 'gpt-6-luna', workspacePath: 'elsewhere', updatedAt: null },
  ];
  const write = (file: object) => writeFileSync(join(database.userDataPath, 'agents.json'), JSON.stringify(file));
  for (const refused of [
    { version: 3, bots },
    { version: 1, bots: [...bots, bots[0]] },
    { version: 1, bots: [{ role: '' }] },
  ]) {
    write(refused);
    expect(restarted).toThrow(/The file with your agents/);
  }
  write({ version: 1, examplesInitialized: true, bots });
  for (const id of [one, two]) {
    mkdirSync(join(folders.olderWorkspaces, `bot-${id}`), { recursive: true });
    writeFileSync(join(folders.olderWorkspaces, `bot-${id}`, 'notes.md'), '');
  }

  const { store, workspaces } = restarted();
  await runCauseEffect(workspaces.recover());
  expect(store.list()).toMatchObject([
    { id: `agent-${one}`, provider: 'claude', avatarSeed: `bot-${one}`, workspacePath: folders.workspaceOf(`agent-${one}`) },
    { id: `agent-${two}`, provider: 'codex', access: 'full', computerUse: true },
  ]);
  for (const { workspacePath } of store.list()) expect(readdirSync(workspacePath)).toEqual(['notes.md']);
});
