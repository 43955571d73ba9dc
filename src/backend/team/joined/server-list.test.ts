import type { ServerSummary } from '@tevu/contracts/servers';
import { expect, it } from 'vitest';
import { noJoinedServers } from './joined-servers.ts';
import { ServerList } from './server-list.ts';

const openList = () => {
  const ids = ['north', 'east'];
  const changed = new Set<() => void>();
  const summaries = () => ids.map((id) => ({ id, name: id, kind: 'remote' }) as ServerSummary);
  const list = new ServerList({
    ...noJoinedServers,
    summaries,
    subscribe: (listener) => {
      changed.add(listener);
      return () => changed.delete(listener);
    },
  });
  const leave = (id: string) => {
    ids.splice(ids.indexOf(id), 1);
    for (const listener of changed) listener();
  };
  return { list, leave };
};

it('carries out a prepared choice unless another one came first', () => {
  const { list, leave } = openList();
  const prepare = (serverId: string) => {
    const prepared = list.prepare({ serverId, expectedActiveRevision: list.list()[0]?.activeRevision ?? -1 });
    if (prepared.status !== 'prepared') throw new Error('Not prepared.');
    return prepared;
  };
  const inBetween: [what: string, act: (intentId: string) => unknown, outcome: string, active: string][] = [
    ['nothing', () => {}, 'committed', 'north'],
    ['an older wish', () => list.prepare({ serverId: 'east', expectedActiveRevision: 0 }), 'committed', 'north'],
    ['another prepared choice', () => prepare('east'), 'superseded', 'local'],
    ['a choice', () => list.select('east'), 'superseded', 'east'],
    ['an end of all expectations', () => list.cancel({}), 'superseded', 'local'],
    ['its own end', (intentId) => list.cancel({ intentId }), 'superseded', 'local'],
    ['the end of another one', () => list.cancel({ intentId: 'other' }), 'committed', 'north'],
    ['the loss of its server', () => leave('north'), 'superseded', 'local'],
  ];
  for (const [what, act, outcome, active] of inBetween) {
    list.select('local');
    const intent = prepare('north');
    act(intent.intentId);
    expect([what, list.commit(intent).status, list.activeId]).toEqual([what, outcome, active]);
  }
});

it('tells every window, and goes back to this computer when the active server is gone', () => {
  const { list, leave } = openList();
  const heard: unknown[] = [];
  const stop = list.subscribe((servers) => {
    const active = servers.filter((server) => server.active);
    heard.push(...active.map(({ id, activeRevision }) => [id, activeRevision]));
  });
  list.select('north');
  leave('north');
  stop();
  list.select('east');
  // A window takes another active server only from a newer list.
  expect(heard).toEqual([
    ['north', 1],
    ['local', 2],
  ]);
  expect(() => list.select('north')).toThrow('You have no access to this server.');
});
