import type { ServerSummary } from '@tevu/contracts/servers';
import { expect, it } from 'vitest';
import {
  olderAppSide,
  remoteAdminServer,
  serverCanAdminister,
  serverCodeRouteProviders,
  serverSpaceMode,
  serverSupportsCapability,
} from './server-capabilities.ts';

const local = { kind: 'local', role: null, compatibility: null } as ServerSummary;
const joined = (capabilities: readonly string[] | null, more: Partial<ServerSummary> = {}, negotiatedProtocol = 3) =>
  ({
    kind: 'remote',
    role: 'member',
    compatibility: capabilities && { capabilities, negotiatedProtocol },
    ...more,
  }) as ServerSummary;

it('asks a joined server for what it has, and this computer for nothing', () => {
  expect(serverSupportsCapability(local, 'never-heard-of')).toBe(true);
  expect(serverSupportsCapability(joined(null), 'a')).toBe(false);
  expect(serverSupportsCapability(joined(['a-v1']), 'a')).toBe(false);
  const owned = joined(['host-admin-v1'], { role: 'owner' });
  expect([local, owned, joined(['host-admin-v1'])].map((server) => serverCanAdminister(server, 'host-admin-v1'))).toEqual([
    true,
    true,
    false,
  ]);
  expect([local, owned].map((server) => remoteAdminServer(server, 'host-admin-v1'))).toEqual([undefined, owned]);
});

it.each([
  ['scoped', undefined],
  ['scoped', local],
  ['pending', joined(null)],
  ['pending', joined(['project-spaces-v1'], { capabilitiesPending: true })],
  ['pending', joined([], {}, 0)],
  ['legacy', joined([])],
  ['scoped', joined(['project-space-scope-v1'])],
] as const)('knows how far spaces reach: %s', (mode, server) => {
  expect(serverSpaceMode(server)).toBe(mode);
});

it.each([
  [
    ['providers-v4', 'providers-v3'],
    ['codex', 'claude', 'grok', 'cursor', 'cline'],
  ],
  [['providers-v4'], ['codex', 'grok', 'cursor', 'cline']],
  [
    ['providers-v3', 'providers-v1'],
    ['codex', 'claude', 'grok'],
  ],
  [['providers-v1'], ['codex']],
  [[], []],
])('signs a host with %j in to %j', (capabilities, providers) => {
  expect(serverCodeRouteProviders(joined(capabilities))).toEqual(providers);
});

it.each([
  ['1.10.0', '1.9.5', 'host'],
  ['v1.2.3', '1.3.0', 'client'],
  ['2.0.0', '2.0.0-beta.1', null],
  ['2.0', '2.0.1', null],
])('between %s and %s, the older one is the %s', (client, host, older) => {
  expect(olderAppSide(client, host)).toBe(older);
});
