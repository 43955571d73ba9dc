import type { AgentAccessLevel } from '@tevu/contracts/agent-access';
import { TEAM_HEADERS } from '@tevu/contracts/team-protocol/headers';
import { TEAM_API_ROUTES } from '@tevu/contracts/team-protocol/routes';
import type { TeamRoute } from '@tevu/contracts/team-protocol/routes/route';
import { expect, test } from 'vitest';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { localCapability } from '../../backend/spaces/principal.ts';
import { SpaceAdministration } from '../../backend/spaces/space-administration.ts';
import { PASSWORD, TeamClient } from './testing/team-client.ts';
import { temporaryHost } from './testing/temporary-host.ts';

const { agent, agents, auth, host: about, messages, team } = TEAM_API_ROUTES;
const statusOf = (asked: Promise<unknown>): Promise<number> =>
  asked.then(
    () => 200,
    ({ status }: { status: number }) => status,
  );

test.each([1, 2, 3, 4, 5, 6, 7, 8] as const)(
  'a member of version %i lists agents, writes to one and hears of it',
  async (version) => {
    const host = await temporaryHost();
    const ada = await host.createAgent('Ada');
    const old = new TeamClient(host.apiUrl, version, version === 8 ? undefined : new Set());
    const ben = await host.join('ben', old);
    expect(await ben.call(agents.all)).toMatchObject([{ id: ada.id, name: 'Ada' }]);
    const { events } = await ben.listen();
    const { messageId } = await ben.call(agent.messages, { agentId: ada.id, text: 'Hello' });
    expect(messageId).toBeTruthy();
    const page = await ben.call(agent.conversationPage, { agentId: ada.id });
    expect(page.messages).toMatchObject([{ author: 'user', text: 'Hello' }]);
    if (version >= 5) expect(page.messages[0]?.senderMember).toEqual({ id: ben.memberId, name: 'ben' });
    await expect.poll(() => events.some((event) => event.includes('Hello'))).toBe(true);
  },
);

test('what is closed to a member shows nowhere, and whoever is disabled hears nothing more', async () => {
  const host = await temporaryHost();
  const ada = await host.createAgent('Ada');
  const bob = await host.createAgent('Bob');
  const ben = await host.join('ben');
  const cat = await host.join('cat', undefined, 'admin');
  const { closed, events } = await ben.listen();
  await ben.call(agent.messages, { agentId: ada.id, text: 'A fox' });
  await expect.poll(() => events.join()).toContain('A fox');

  const change = { revision: 0, everyone: { [ada.id]: 'none' as const }, roles: [] };
  const { agentAccess, agentEvents, teamStore } = host.application.services;
  const ids = new Set([ada.id, bob.id]);
  const serverId = teamStore.identity.current!.serverId;
  await runCauseEffect(agentAccess.set(serverId, change, { shown: ids, existing: ids }));
  // The last that members get after a change of levels.
  await expect.poll(() => events.at(-1)).toContain('team-presence');
  const before = events.length;
  expect(events.at(-2)).toContain('runtime-snapshot');
  expect(events.at(-2)).not.toContain(ada.id);
  agentEvents.emit({ type: 'routines-changed', agentId: ada.id });
  agentEvents.emit({ type: 'skills-changed', agentId: ada.id });
  agentEvents.emit({ type: 'routines-changed', agentId: bob.id });
  await expect.poll(() => events.slice(before).join()).toContain(bob.id);
  expect(events.slice(before).join()).not.toContain(ada.id);
  expect(await ben.call(agents.all)).toMatchObject([{ id: bob.id }]);
  expect(await ben.call(messages.search, { query: 'fox' })).toMatchObject({ results: [] });
  expect(await statusOf(ben.call(agent.queue, { agentId: ada.id }))).toBe(404);
  expect(await cat.call(messages.search, { query: 'fox' })).toMatchObject({ total: 1 });

  await cat.call(team.updateMember, { memberId: ben.memberId, disabled: true });
  expect(await closed).toBe(4401);
  expect(await statusOf(ben.call(agents.all))).toBe(401);
  expect(await statusOf(ben.call(auth.login, { username: 'ben', password: PASSWORD }))).toBe(401);
});

const rows = Object.entries(TEAM_API_ROUTES).flatMap(([group, routes]) =>
  Object.entries<TeamRoute>(routes).map(([key, route]) => ({ name: `${group}.${key}`, route })),
);

test('every row refuses strangers, and members below its role or level', async () => {
  const host = await temporaryHost();
  const { id: agentId } = await host.createAgent('Ada');
  const ben = await host.join('ben');
  const stranger = new TeamClient(host.apiUrl);
  const { agentAccess, teamStore } = host.application.services;
  const address = (route: TeamRoute) => route.path.replace('{agentId}', agentId).replaceAll(/\{\w+\}/g, 'one');
  // Enough for the rows that name their agent in the body.
  const fields = { agentId, action: 'prepare', clientMessageId: 'one', question: 'Why?', earlier: [], path: '.' };
  const ask = async (client: TeamClient, route: TeamRoute) => {
    const body = route.method === 'GET' || route.method === 'DELETE' ? {} : { body: JSON.stringify(fields) };
    const { status } = await client.send(route.method, `${address(route)}?botId=${agentId}&path=a&name=a&v=1`, body);
    return status;
  };
  const levels: readonly AgentAccessLevel[] = ['none', 'view', 'chat', 'manage'];
  for (const [revision, level] of levels.entries()) {
    const shown = new Set([agentId]);
    const change = { revision, everyone: { [agentId]: level }, roles: [] };
    await runCauseEffect(agentAccess.set(teamStore.identity.current!.serverId, change, { shown, existing: shown }));
    for (const { name, route } of rows) {
      const { access } = route;
      // Logging out and leaving would end the walk.
      if (access.kind === 'open' || ['auth.logout', 'team.leave'].includes(name)) continue;
      if (level === 'none') expect(await ask(stranger, route), name).toBe(401);
      const status = await ask(ben, route);
      if (access.kind === 'role' && access.role !== 'member') expect([403, 404], name).toContain(status);
      if (access.kind !== 'agent') continue;
      const isEnough = levels.indexOf(level) >= levels.indexOf(access.level);
      if (level === 'none') expect(status, name).toBe(404);
      else if (!isEnough) expect([403, 404], `${name} at ${level}`).toContain(status);
    }
  }
});

test('requests that are malformed, too large or from a web page get their error, and nothing else', async () => {
  const host = await temporaryHost();
  const ada = await host.createAgent('Ada');
  const ben = await host.join('ben');
  const write = `/v1/agents/${ada.id}/messages`;
  const refused = async (...request: Parameters<TeamClient['send']>) => {
    const response = await ben.send(...request);
    return [response.status, ((await response.json()) as { code?: string }).code];
  };
  expect(await refused('POST', write, { body: '{' })).toEqual([400, undefined]);
  expect(await refused('POST', write, { body: '[]' })).toEqual([400, undefined]);
  expect(await refused('POST', write, { body: `{"text":"${'x'.repeat(3 * 2 ** 20)}"}` })).toEqual([413, undefined]);
  expect(await refused('GET', '/v1/agents', { headers: { Origin: 'https://example.com' } })).toEqual([403, undefined]);
  expect(await refused('GET', '/v1/agents', { headers: { [TEAM_HEADERS.protocol]: '9' } })).toEqual([
    426,
    'host_update_required',
  ]);
  expect(await refused('GET', '/v1/agents', { headers: { [TEAM_HEADERS.protocol]: '1.5' } })).toEqual([400, 'protocol_error']);
  expect(await refused('GET', '/v1/agents', { headers: { [TEAM_HEADERS.appVersion]: '' } })).toEqual([
    426,
    'client_update_required',
  ]);
  expect((await ben.call(agent.conversationPage, { agentId: ada.id })).messages).toEqual([]);
});

test('a stranger learns what the host understands, and that it is the one that holds the key', async () => {
  const host = await temporaryHost();
  const stranger = new TeamClient(host.apiUrl);
  const { capabilities, protocol } = await stranger.call(about.compatibility);
  expect(protocol).toEqual({ minimum: 1, maximum: 8 });
  expect(capabilities).toContain('agent-hidden-v1');
  const old = new TeamClient(host.apiUrl, 7, new Set());
  expect((await old.call(about.compatibility)).capabilities.length).toBeLessThanOrEqual(64);
  const challenge = 'x'.repeat(32);
  expect(await stranger.call(about.identity, { challenge })).toMatchObject({ challenge, signature: expect.any(String) });
  expect(await statusOf(stranger.call(about.identity, { challenge: 'short' }))).toBe(400);
});

test('a member works in the spaces of the host, and one whose program knows of none sees the first alone', async () => {
  const host = await temporaryHost();
  const ada = await host.createAgent('Ada');
  const ben = await host.join('ben');
  const old = await host.join('cat', new TeamClient(host.apiUrl, 7, new Set()));
  const { projectSpaces } = TEAM_API_ROUTES;
  const request = { name: 'Work', operationId: 'aaaaaaaa-aaaa-4aaa-8aaa-aaaaaaaaaaaa' };
  expect(await statusOf(ben.call(projectSpaces.create, request))).toBe(403);
  const { database, spaces, spaceWork: work } = host.application.services;
  const administration = new SpaceAdministration({ database, spaces, work });
  const { id: spaceId } = administration.create(localCapability, request);
  administration.moveResource(localCapability, { spaceId, kind: 'agent', resourceId: ada.id });
  expect((await ben.call(projectSpaces.ownership)).agents).toEqual({ [ada.id]: spaceId });
  expect(await statusOf(old.call(agents.all))).toBe(426);
  expect(await (await ben.send('GET', `/v1/agents?tevuSpaceId=${spaceId}`)).json()).toMatchObject([{ id: ada.id }]);
  expect((await ben.send('GET', '/v1/agents?tevuSpaceId=gone')).status).toBe(404);
});

test('an administrator names the server and sets who may use which agent', async () => {
  const host = await temporaryHost();
  const ada = await host.createAgent('Ada');
  const ben = await host.join('ben');
  const cat = await host.join('cat', undefined, 'admin');
  const { agentAccess, hostAdmin } = TEAM_API_ROUTES;
  const change = { revision: 0, everyone: { [ada.id]: 'view' as const }, roles: [] };
  expect(await statusOf(ben.call(agentAccess.set, change))).toBe(403);
  expect(await cat.call(agentAccess.set, change)).toMatchObject({ revision: 1, everyone: change.everyone });
  expect(await statusOf(cat.call(agentAccess.set, change))).toBe(409);
  expect(await ben.call(agentAccess.read)).toEqual({ revision: 1, mine: { [ada.id]: 'view' } });

  expect(await statusOf(ben.call(hostAdmin.identity, { serverName: 'Ben’s server' }))).toBe(403);
  await cat.call(hostAdmin.identity, { serverName: 'Our server' });
  expect(host.team.identity.current).toMatchObject({ serverName: 'Our server' });
  for (const wrong of [{}, { serverName: 'abc' }, { logo: { mimeType: 'image/png', data: 'none' } }]) {
    expect(await statusOf(cat.call(hostAdmin.identity, wrong))).toBe(400);
  }
});
