/*
 * Tests the controller of a server's spaces against a host played in memory. `scriptedHost` keeps
 * the host's state and builds a port on it, and `windowOn` starts a controller on that port and
 * records the scopes it publishes. The tests hold answers back, take the host away or change its
 * spaces behind the window, then compare what the controller says, what it published and what the
 * host was told to show.
 */
import type { BridgeObject } from '@tevu/contracts/bridge-object';
import type { ProjectSpaceResult, Space } from '@tevu/contracts/project-spaces';
import { createRoot } from 'solid-js';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { createHostSpaces, type HostSpaces, type SpaceScope } from './host-spaces.ts';

type Port = BridgeObject['projectSpaces'];

/** A host that keeps spaces and, while it is held, answers nobody. */
const scriptedHost = (...names: string[]) => {
  // The id is the first name in lower case and outlives a rename: 'Work' stays 'work' when it is
  // called 'Job'.
  const space = (name: string): Space => ({
    id: name.toLowerCase(),
    name,
    revision: 0,
    createdAt: '',
    updatedAt: '',
    archivedAt: null,
  });
  const host = {
    open: names.map(space),
    archived: [] as Space[],
    /** What the window shows, as the host was told. */
    shown: [] as (string | null)[],
    calls: [] as string[],
    /** Answers of these methods wait. */
    held: new Map<string, Promise<unknown>>(),
    isAway: false,
  };
  // The order inside matters. A call is counted even when the host is away, and the work is done
  // before the wait, so a held call has already changed the host while its caller still knows
  // nothing.
  const method =
    <Payload, Value>(name: string, work: (payload: Payload) => ProjectSpaceResult<Value>) =>
    async (payload: Payload): Promise<ProjectSpaceResult<Value>> => {
      host.calls.push(name);
      if (host.isAway) throw new Error('No answer');
      const result = work(payload);
      await host.held.get(name);
      return result;
    };
  const done = <Value>(value: Value): ProjectSpaceResult<Value> => ({ ok: true, value });
  // Changes a space only for a caller that knows its present revision. Asking with 0 for a space
  // at revision 1 gives `conflict` with the present name. Success raises the revision and answers
  // with a copy, so later changes on the host do not show through.
  const changeable = (
    spaces: Space[],
    id: string,
    revision: number,
    change: (found: Space) => void,
  ): ProjectSpaceResult<Space> => {
    const found = spaces.find((one) => one.id === id);
    if (!found) return { ok: false, failure: 'not_found' };
    if (found.revision !== revision) return { ok: false, failure: 'conflict', latestName: found.name };
    change(found);
    found.revision += 1;
    return done({ ...found });
  };
  // `splice` hands over the removed space, which lands at the end of the other list and not at its
  // former place.
  const move = (found: Space, from: Space[], to: Space[]) => to.push(...from.splice(from.indexOf(found), 1));
  const port = {
    snapshot: method('snapshot', () =>
      done({
        spaces: host.open.map((one) => ({ ...one })),
        orderRevision: 0,
        archived: host.archived.map((one) => ({ ...one })),
        badges: host.open.map(({ id }) => ({ spaceId: id, unread: 1, needsYou: 0 })),
        canManage: true,
        limit: 100,
      }),
    ),
    ownership: method('ownership', () => done({ agents: { otto: 'work', pip: 'home' }, channels: {} })),
    show: method('show', ({ spaceId }: { spaceId: string | null }) => done(void host.shown.push(spaceId))),
    rename: method('rename', (wish: { spaceId: string; name: string; expectedRevision: number }) =>
      changeable(host.open, wish.spaceId, wish.expectedRevision, (found) => {
        found.name = wish.name;
      }),
    ),
    archive: method('archive', (wish: { spaceId: string; expectedRevision: number }) =>
      changeable(host.open, wish.spaceId, wish.expectedRevision, (found) => move(found, host.open, host.archived)),
    ),
    restore: method('restore', (wish: { spaceId: string; expectedRevision: number }) =>
      changeable(host.archived, wish.spaceId, wish.expectedRevision, (found) => move(found, host.archived, host.open)),
    ),
  } satisfies Partial<Port>;
  // `satisfies` checks the methods above against the real port; the cast then lets this part stand
  // for the whole.
  return { host, port: port as unknown as Port };
};

let disposeRoot = (): void => {};
// The controller remembers the shown space in `localStorage`, so a choice left by one test would
// decide where the next one starts.
beforeEach(() => localStorage.clear());
afterEach(() => disposeRoot());

/** A window, with every scope that it published. */
const windowOn = async (port: Port) => {
  const scopes: (SpaceScope | null)[] = [];
  const spaces = createRoot((dispose): HostSpaces => {
    disposeRoot = dispose;
    return createHostSpaces({ port: () => port, serverId: 'local', publish: (scope) => scopes.push(scope) });
  });
  // Without this first read there is no snapshot, and `select` would refuse any id.
  await spaces.refresh();
  return { spaces, scopes, shownSpace: () => scopes.at(-1)?.spaceId };
};

it('shows the last of many quick choices, however slowly the host answers the others', async () => {
  const { host, port } = scriptedHost('Work', 'Home', 'Club');
  const { spaces, scopes, shownSpace } = await windowOn(port);
  expect(scopes).toEqual([
    { serverId: 'local', spaceId: 'work', soleSpace: false, agents: { otto: 'work', pip: 'home' }, channels: {} },
  ]);

  const slow = Promise.withResolvers<void>();
  host.held.set('show', slow.promise);
  const first = spaces.select('home');
  // The host notes the id before it waits, so the request has arrived here while its answer is
  // still out.
  await vi.waitFor(() => expect(host.shown.at(-1)).toBe('home'));
  // Nothing of the former space may stay while nobody knows what the host shows.
  expect([spaces.pendingId(), scopes.at(-1)]).toEqual(['home', null]);
  // Only later calls go through now. The first `show` already waits on its promise and stays held
  // until `resolve`.
  host.held.clear();
  await spaces.select('club');
  slow.resolve();
  // An overtaken choice ends without an error and without publishing its space.
  await first;
  expect([spaces.currentId(), shownSpace(), host.shown.at(-1), spaces.pendingId()]).toEqual(['club', 'club', 'club', null]);
  expect(scopes.some((scope) => scope?.spaceId === 'home')).toBe(false);
  // The host reports one unread for each space, but the shown one counts as read: Club is last,
  // hence 1, 1, 0.
  expect(spaces.spaces().map(({ unread }) => unread)).toEqual([1, 1, 0]);

  // A second window starts from the remembered choice, not from the first space in the list.
  expect((await windowOn(port)).shownSpace()).toBe('club');
});

it('stays where it was when the host does not answer, and changes nothing until it does', async () => {
  const { host, port } = scriptedHost('Work', 'Home');
  const { spaces, shownSpace } = await windowOn(port);
  host.isAway = true;
  await expect(spaces.select('home')).rejects.toMatchObject({ failure: 'offline' });
  // Once offline, a change is refused before the port is called, so this count must not grow.
  const asked = host.calls.length;
  await expect(spaces.rename('work', 'Job')).rejects.toMatchObject({ failure: 'offline' });
  expect([host.calls.length, spaces.currentId(), shownSpace()]).toEqual([asked, 'work', 'work']);
  host.isAway = false;
  // Coming back online counts as new, so the host is told again which space is shown even though
  // it is the same one.
  await spaces.refresh();
  expect([spaces.offline(), shownSpace(), host.shown.at(-1)]).toEqual([false, 'work', 'work']);
});

it('follows what others do: another name, an archived space, and the last one', async () => {
  const { host, port } = scriptedHost('Work', 'Home', 'Club');
  const { spaces, scopes, shownSpace } = await windowOn(port);
  Object.assign(host.open[0]!, { name: 'Job', revision: 1 });
  // The window still holds revision 0. The conflict makes it refresh before it rejects, which is
  // why the next line sees 'Job'.
  await expect(spaces.rename('work', 'Office')).rejects.toMatchObject({ failure: 'conflict', latestName: 'Job' });
  expect(spaces.spaces()[0]?.name).toBe('Job');
  await spaces.rename('work', 'Office', { force: true });
  expect(spaces.spaces()[0]?.name).toBe('Office');

  await spaces.select('home');
  // The neighbour after the archived space takes over: in Work, Home, Club the place after Home is
  // Club.
  await spaces.archive('home', { stopTasks: false });
  expect(shownSpace()).toBe('club');

  // Club is the shown space and vanishes on the host alone. The window must first publish null,
  // then go to Work.
  host.archived.push(host.open.pop()!);
  await spaces.refresh();
  expect(scopes.slice(-2)).toMatchObject([null, { spaceId: 'work', soleSpace: true }]);

  await spaces.archive('work', { stopTasks: false });
  expect([spaces.currentId(), scopes.at(-1)]).toEqual([null, { serverId: 'local' }]);
  // Nothing is shown at this moment, so the refresh after the restore goes to the only open space.
  await spaces.restore('club');
  expect(shownSpace()).toBe('club');
});
