import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, readdir, readFile, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { createInterface } from 'node:readline';
import { setTimeout as sleep } from 'node:timers/promises';
import { emptySidebarLayout, isSidebarLayoutSnapshot, type SidebarLayoutSnapshot } from '@tevu/contracts/sidebar-layout';
import { expect, test } from 'vitest';
import { runCauseEffect } from '../../core/effect-boundary.ts';
import { seededRandom } from '../../core/testing/seeded-random.ts';
import { temporaryFolder } from '../../core/testing/temporary-folder.ts';
import { applySidebarLayoutAction } from './layout-actions.ts';
import { SidebarLayoutStore } from './sidebar-layout-store.ts';

const [work, home] = ['5f2b7c1e-0000-4000-8000-000000000001', '5f2b7c1e-0000-4000-8000-000000000002'];
const chats = ['a', 'b', 'c', 'd'];
const arranged: SidebarLayoutSnapshot = {
  revision: 7,
  sections: [
    { id: work, name: 'Work' },
    { id: home, name: 'Home' },
  ],
  order: ['people', work, home, 'unassigned'],
  agentAssignments: { a: work, c: work },
  agentOrder: ['c', 'b'],
};
/** The chats of a section as the sidebar shows them. */
const shown = ({ agentAssignments, agentOrder }: SidebarLayoutSnapshot, sectionId: string | null) =>
  [...new Set([...agentOrder, ...chats])].filter((id) => (agentAssignments[id] ?? null) === sectionId);

test.each([
  ['before another', { sectionId: work, beforeAgentId: 'a' }, work, ['c', 'd', 'a']],
  ['to the end of a section', { sectionId: work, beforeAgentId: null }, work, ['c', 'a', 'd']],
  ['before one that is elsewhere by now', { sectionId: work, beforeAgentId: 'b' }, work, ['c', 'a', 'd']],
  ['into an empty section', { sectionId: home, beforeAgentId: null }, home, ['d']],
  ['to the top of the others', { sectionId: null, beforeAgentId: 'b' }, null, ['d', 'b']],
])('a chat moves %s', (_name, place, sectionId, expected) => {
  const layout = applySidebarLayoutAction(arranged, { type: 'move-agent', agentId: 'd', ...place }, chats);
  expect(shown(layout, sectionId)).toEqual(expected);
  expect(isSidebarLayoutSnapshot(layout)).toBe(true);
});

test('sections are made, named, moved and deleted', () => {
  const apply = (action: Parameters<typeof applySidebarLayoutAction>[1]) => applySidebarLayoutAction(arranged, action, chats);
  const created = apply({ type: 'create', name: ' Garden ', agentId: 'b' });
  const garden = created.sections[2]!;
  expect(garden.name).toBe('Garden');
  expect(created.order).toEqual(['people', work, home, garden.id, 'unassigned']);
  expect(created.agentAssignments.b).toBe(garden.id);
  expect(apply({ type: 'move', sectionId: home, direction: 'up', steps: 9 }).order[0]).toBe(home);
  expect(apply({ type: 'move', sectionId: 'people', direction: 'down', steps: 9 }).order.at(-1)).toBe('people');
  expect(apply({ type: 'delete', sectionId: work })).toMatchObject({
    order: ['people', home, 'unassigned'],
    agentAssignments: {},
  });
  expect(apply({ type: 'rename', sectionId: work, name: 'WORK' }).sections[0]?.name).toBe('WORK');
  for (const name of [' ', 'x'.repeat(41), 'hOME ']) expect(() => apply({ type: 'rename', sectionId: work, name })).toThrow();
  expect(() => apply({ type: 'assign', agentId: 'b', sectionId: 'gone' })).toThrow('no longer exists');
  expect(() => apply({ type: 'assign', agentId: 'foreign', sectionId: work })).toThrow('Unknown agent.');
});

test('a copy comes right after its source, in the same section', async () => {
  const path = join(await temporaryFolder(), 'layout.json');
  await writeFile(path, JSON.stringify({ version: 2, ...arranged }));
  const layouts = new SidebarLayoutStore(path, chats);
  const place = async (source: string, copy: string) => {
    const placed = layouts.placeDuplicateAfter(
      source,
      copy,
      () => [...chats, 'copy', 'other'],
      () => null,
    );
    return (await runCauseEffect(placed)).layout;
  };
  expect(shown(await place('c', 'copy'), work)).toEqual(['c', 'copy', 'a']);
  expect(shown(await place('a', 'other'), work)).toEqual(['c', 'copy', 'a', 'other']);
  await runCauseEffect(layouts.removeAgent('copy'));
  const { revision } = layouts.snapshot;
  expect((await runCauseEffect(layouts.removeAgent('copy'))).revision).toBe(revision);
  expect(new SidebarLayoutStore(path, [...chats, 'other']).snapshot).toEqual(layouts.snapshot);
});

test('only a damaged file is set aside', async () => {
  const folder = await temporaryFolder();
  const path = join(folder, 'layout.json');
  const write = (change: object) => writeFile(path, JSON.stringify({ version: 2, ...arranged, ...change }));
  await write({});
  // Chats that are gone lose their places; nothing else is touched.
  const left = { ...arranged, agentAssignments: { a: work }, agentOrder: ['b'] };
  expect(new SidebarLayoutStore(path, ['a', 'b']).snapshot).toEqual(left);
  for (const damage of [{ sections: [] }, { agentAssignments: { a: 'gone' } }, { agentOrder: ['a', 'a'] }, { order: [work] }]) {
    await write(damage);
    expect(new SidebarLayoutStore(path, chats).snapshot).toEqual(emptySidebarLayout());
    expect(await readdir(folder)).toEqual(expect.not.arrayContaining(['layout.json']));
    expect(await readdir(folder)).toContainEqual(expect.stringMatching(/^layout\.json\.corrupt-\d+$/));
  }
  await mkdir(path);
  expect(() => new SidebarLayoutStore(path, chats)).toThrow('EISDIR');
  expect(await readdir(folder)).toContain('layout.json');
});

test('killed in the middle of changes, a layout is whole', async () => {
  const path = join(await temporaryFolder(), 'layout.json');
  const script = join(import.meta.dirname, 'testing/killed-arranger.ts');
  const random = seededRandom();
  for (let kill = 0; kill < 3; kill += 1) {
    const arranger = spawn(process.execPath, [script, path], { stdio: ['ignore', 'pipe', 'inherit'] });
    const ended = once(arranger, 'exit');
    const killAfterMs = random() * 200;
    let last = 0;
    for await (const line of createInterface(arranger.stdout)) {
      if (last === 0) void sleep(killAfterMs).then(() => arranger.kill('SIGKILL'));
      last = Number(line);
    }
    await ended;
    const content = JSON.parse(await readFile(path, 'utf8'));
    expect([last, last + 1]).toContain(content.revision);
    expect(new SidebarLayoutStore(path, Object.keys(content.agentAssignments)).snapshot.revision).toBe(content.revision);
    expect((await readdir(dirname(path))).filter((name) => name.includes('.corrupt-'))).toEqual([]);
  }
});
