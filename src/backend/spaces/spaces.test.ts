import { randomUUID } from 'node:crypto';
import { PROJECT_SPACE_LIMITS } from '@tevu/contracts/project-spaces';
import { expect, test } from 'vitest';
import { face, temporaryAgents } from '../agent/roster/testing/temporary-agents.ts';
import { LOCAL_OWNER_ID } from '../core/caller.ts';
import { runCauseEffect } from '../core/effect-boundary.ts';
import { agentSpaceArchived, archivedSpaceResourceIds, requireSpaceOwner } from './ownership.ts';
import { localCapability, type SpacePrincipal } from './principal.ts';
import { ProjectSpaces } from './project-spaces.ts';
import { ShownSpaces } from './shown-spaces.ts';
import { SpaceAdministration } from './space-administration.ts';
import { noSpaceWork, type SpaceWork } from './space-work.ts';

const everyAgent = () => true;

const refusal = (run: () => unknown): string => {
  try {
    run();
  } catch (failure) {
    return (failure as { code: string }).code;
  }
  return 'none';
};

/** One agent with a chat, in the first space. */
const temporarySpaces = async (work: Partial<SpaceWork> = {}) => {
  const { database, store, workspaces } = temporaryAgents();
  const spaces = new ProjectSpaces({ database, hostId: 'local' });
  const administration = new SpaceAdministration({ database, spaces, work: { ...noSpaceWork, ...work } });
  const ann = await runCauseEffect(workspaces.create({ name: 'Ann', ...face }));
  const threadId = store.ensureThreadIdNow(ann.id);
  const first = spaces.defaultSpaceId!;
  const create = (name: string) => administration.create(localCapability, { name, operationId: randomUUID() });
  const setTurn = (turnId: string | null) => database.connection.run('UPDATE projection_threads SET active_turn_id = ?', turnId);
  return { database, store, workspaces, spaces, administration, ann, threadId, first, create, setTurn };
};

test('a space holds its agents with all that is theirs, and no other space reaches them', async () => {
  const { database, spaces, administration, workspaces, ann, threadId, first, create } = await temporarySpaces();
  const before = spaces.capture(localCapability, null);
  before.assertLegacyDefault();
  expect(spaces.permitsLegacyResourceEvents()).toBe(true);
  const { id: second } = create('Second');
  expect(refusal(() => before.assertActive())).toBe('update_required');
  expect(refusal(() => spaces.capture(localCapability, null))).toBe('update_required');

  const scope = spaces.capture(localCapability, second);
  const ben = await runCauseEffect(workspaces.create({ name: 'Ben', ...face }, { space: scope.writeScope }));
  expect([...scope.resourceIds('agent')]).toEqual([ben.id]);
  expect(refusal(() => scope.assertResource('agent', ann.id))).toBe('not_found');

  administration.moveResource(localCapability, { spaceId: second, kind: 'agent', resourceId: ann.id });
  scope.assertExecutionThread(ann.id, threadId);
  expect(refusal(() => scope.assertExecutionThread(ben.id, threadId))).toBe('not_found');
  expect(administration.ownership(localCapability).agents).toEqual({ [ann.id]: second, [ben.id]: second });
  expect(spaces.permitsLegacyResourceEvents()).toBe(false);
  expect([...spaces.legacyHiddenAgentIds()].sort()).toEqual([ann.id, ben.id].sort());
  administration.moveResource(localCapability, { spaceId: first, kind: 'agent', resourceId: ann.id });
  expect(spaces.spaceOf('agent', ann.id)).toBe(second);
  expect(() => requireSpaceOwner(database.connection, scope.writeScope, 'agent', ben.id)).not.toThrow();
  expect(refusal(() => spaces.resourceScope({ ...scope.context }))).toBe('permission_denied');
});

test('an archive stops what runs, ends what began before it and moves the default on', async () => {
  const stopped: unknown[] = [];
  let waiting = 1;
  const { database, spaces, administration, ann, first, create, setTurn } = await temporarySpaces({
    needsYou: () => waiting,
    stopTurns: async (turns) => {
      stopped.push(...turns);
      setTurn(null);
    },
  });
  const { id: second } = create('Second');
  const scope = spaces.capture(localCapability, first);
  const archive = (expectedRevision: number, stopTasks = false) =>
    runCauseEffect(administration.archive(localCapability, { spaceId: first, expectedRevision, stopTasks }));

  await expect(archive(0)).rejects.toMatchObject({ code: 'blocked' });
  waiting = 0;
  await expect(archive(1)).rejects.toMatchObject({ code: 'conflict' });
  setTurn('turn');
  await expect(archive(0)).rejects.toMatchObject({ code: 'running_tasks' });
  expect(administration.archiveImpact(localCapability, first)).toEqual({ runningTasks: 1, activeRoutines: 0 });
  const [archived, twice] = await Promise.allSettled([archive(0, true), archive(0, true)]);
  expect(archived).toMatchObject({ value: { id: first, revision: 1 } });
  expect(twice).toMatchObject({ reason: { code: 'conflict' } });
  expect(stopped).toEqual([{ agentId: ann.id, turnId: 'turn' }]);

  expect(spaces.defaultSpaceId).toBe(second);
  expect(agentSpaceArchived(database.connection, ann.id)).toBe(true);
  expect([...archivedSpaceResourceIds(database.connection, 'agent')]).toEqual([ann.id]);
  expect(administration.restore(localCapability, { spaceId: first, expectedRevision: 1 }).archivedAt).toBeNull();
  expect(refusal(() => scope.assertActive())).toBe('not_found');
  expect(scope.writeScope.validate()).toBe(false);
  spaces.capture(localCapability, first).assertResource('agent', ann.id);
});

test('people order spaces for themselves; only the owner changes them, and only as they are now', async () => {
  const { spaces, administration, first, create } = await temporarySpaces({ unread: (_, agentIds) => agentIds.length });
  let member: SpacePrincipal | null = { id: 'member', isOwner: false };
  const { id: second } = create('Second');
  const scope = spaces.capture(() => member, second);
  const order = { spaceIds: [second, first], expectedRevision: 0 };
  expect(administration.order(() => member, order).revision).toBe(1);
  expect(refusal(() => administration.order(() => member, order))).toBe('conflict');
  expect(refusal(() => administration.order(() => member, { ...order, spaceIds: [second, second] }))).toBe('invalid_input');
  expect(administration.snapshot(() => member, everyAgent)).toMatchObject({
    spaces: [{ id: second }, { id: first }],
    canManage: false,
  });
  expect(administration.snapshot(localCapability, everyAgent)).toMatchObject({
    spaces: [{ id: first }, { id: second }],
    badges: [{ unread: 1 }, { unread: 0 }],
    canManage: true,
  });
  const rename = { spaceId: second, name: ' Garden ', expectedRevision: 0 };
  expect(refusal(() => administration.rename(() => member, rename))).toBe('permission_denied');
  expect(administration.rename(localCapability, rename).name).toBe('Garden');
  expect(() => administration.rename(localCapability, rename)).toThrow(expect.objectContaining({ latestName: 'Garden' }));
  member = null;
  expect(refusal(() => scope.assertActive())).toBe('permission_denied');

  const again = { name: 'Third', operationId: 'one' };
  expect(administration.create(localCapability, again)).toEqual(administration.create(localCapability, again));
  expect(refusal(() => administration.create(localCapability, { ...again, name: 'Fourth' }))).toBe('conflict');
  for (let count = 3; count < PROJECT_SPACE_LIMITS.spaces; count += 1) create(`Space ${count}`);
  expect(refusal(() => create('One too many'))).toBe('limit');
});

test('a chat window stays in the space of its agent', async () => {
  const { spaces, ann, first, create } = await temporarySpaces();
  const { id: second } = create('Second');
  const shown = new ShownSpaces<string>({ spaces, agentOf: (window) => (window === 'chat' ? ann.id : undefined) });
  const seen = () => ['main', 'chat'].map((window) => shown.scopeOf(window).context.spaceId);
  expect(seen()).toEqual([first, first]);
  shown.show('main', second);
  expect(seen()).toEqual([second, first]);
  shown.show('chat', first);
  expect(seen()).toEqual([second, first]);
  expect(refusal(() => shown.show('main', 'gone'))).toBe('not_found');
  shown.show('main', null);
  expect(refusal(() => shown.scopeOf('main'))).toBe('not_found');
  expect(shown.scopeOf('chat').context).toEqual({ hostId: 'local', spaceId: first, principalId: LOCAL_OWNER_ID });
});
