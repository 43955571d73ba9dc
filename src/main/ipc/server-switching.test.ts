import type { BridgeObject } from '@tevu/contracts/bridge-object';
import type { PageTransport } from '@tevu/contracts/page-transport';
import type { ServerSummary } from '@tevu/contracts/servers';
import type { Page } from '@tevu/shell/page';
import { expect, it } from 'vitest';
import type { TeamChatStore } from '../../backend/team/host/team-chat.ts';
import { noJoinedServers } from '../../backend/team/joined/joined-servers.ts';
import { ServerList } from '../../backend/team/joined/server-list.ts';
import { createBridge } from '../../preload/create-bridge.ts';
import { FileImports } from '../../preload/file-imports.ts';
import { ServerSelection } from '../../preload/server-selection.ts';
import type { TeamPeople } from '../team-api/team-people.ts';
import { RequestDoor } from './requests.ts';
import { serversHandlers } from './servers-handlers.ts';
import { teamPeopleHandlers } from './team-people-handlers.ts';

const JOINED = ['north', 'east', 'south'];
const summary = (id: string): Omit<ServerSummary, 'active' | 'activeRevision'> => ({
  id,
  name: id,
  kind: 'remote',
  state: 'online',
  role: 'member',
  apiUrl: null,
  logoUrl: null,
  remoteDesktopAvailable: false,
  notificationLevel: 'all',
  notificationsMuted: false,
  notificationsMutedUntil: null,
  compatibility: null,
  issue: null,
});

/** The same "random" numbers in every run. */
const dice = (seed: number) => (sides: number) => {
  seed = (seed * 48_271) % 2_147_483_647;
  return seed % sides;
};

/** Pages with their bridges, and a main process that takes its time with every message. */
const openApplication = (roll: (sides: number) => number) => {
  const pause = async () => {
    for (let turn = roll(4); turn > 0; turn -= 1) await new Promise(setImmediate);
  };
  const copy = (value: unknown): unknown => (value === undefined ? undefined : JSON.parse(JSON.stringify(value)));
  const joined = {
    ...noJoinedServers,
    summaries: () => JOINED.map(summary),
    presence: async (serverId: string) => ({ serverId, members: [], updatedAt: '2026-01-01T00:00:00Z' }),
  };
  const list = new ServerList(joined);
  const ownServers = new Map<Page, string>();
  const door = new RequestDoor<Page>({
    isTrusted: () => true,
    callersOf: () => ['main'],
    shownServerId: (page) => ownServers.get(page) ?? list.activeId,
  });
  const ownTeam = { presence: { serverId: null, members: [], updatedAt: '2026-01-01T00:00:00Z' } } as unknown as TeamPeople;
  door.register('servers', {
    ...serversHandlers({ list, joined, takeInvite: () => null }),
    ...teamPeopleHandlers(joined, ownTeam, {} as TeamChatStore),
  });

  const openPage = (ownServerId: string | null): BridgeObject => {
    const page = {} as Page;
    if (ownServerId !== null) ownServers.set(page, ownServerId);
    const transport: PageTransport = {
      request: async (channel, ...values) => {
        await pause();
        const answer = await door.answer({ window: page, isMainFrame: true, origin: '' }, channel, copy(values) as unknown[]);
        await pause();
        return copy(answer);
      },
      listen: (channel, listener) => {
        let earlier = Promise.resolve();
        const tell = (servers: unknown) => {
          earlier = earlier.then(pause).then(() => listener(copy(servers)));
        };
        return channel === 'servers:event' ? list.subscribe(tell) : () => {};
      },
      pathForFile: async () => '',
    };
    const selection = new ServerSelection(ownServerId, () => transport.request('servers:list'));
    const report = (failure: Error) => expect.unreachable(failure.message);
    const bridge = createBridge({ transport, selection, report }, new FileImports(transport, () => selection.serverId));
    bridge.servers.onEvent(() => {});
    return bridge;
  };
  return { list, openPage };
};

it('lets no request reach another server than the one that its page showed, through 200 switches', async () => {
  const roll = dice(7);
  const { list, openPage } = openApplication(roll);
  const main = openPage(null);
  const chat = openPage('east');

  let shown: string | null = 'local';
  const show = (servers: readonly ServerSummary[]): void => {
    shown = servers.find(({ active }) => active)?.id ?? null;
  };
  main.servers.onEvent(show);
  const reached: [asked: string | null, answered: string | null][] = [];
  const refusals = new Set<string>();
  const ask = async (): Promise<void> => {
    const asked = shown;
    try {
      const { serverId } = await main.servers.getPresence();
      reached.push([asked, serverId ?? 'local']);
    } catch (failure) {
      refusals.add((failure as Error).message);
    }
  };

  const work: Promise<unknown>[] = [];
  for (let round = 0; round < 200; round += 1) {
    const target = ['local', ...JOINED][roll(4)] as string;
    // Now the page itself, now another window or the application
    if (roll(3) > 0) work.push(main.servers.select(target).then(show));
    else list.select(target);
    work.push(ask(), ask());
    work.push(chat.servers.getPresence().then(({ serverId }) => expect(serverId).toBe('east')));
    if (roll(2) > 0) await new Promise(setImmediate);
    work.push(ask());
  }
  await Promise.all(work);

  expect(reached.filter(([asked, answered]) => asked !== answered)).toEqual([]);
  expect(reached.length).toBeGreaterThan(20);
  const expected = [
    'Rejected IPC request for a server that is no longer active.',
    'The active server changed before the request.',
  ];
  expect(expected).toEqual(expect.arrayContaining([...refusals]));
  const servers = await chat.servers.list();
  expect(servers.filter(({ active }) => active).map(({ id }) => id)).toEqual(['east']);
});
