import { expect, test } from 'vitest';
import type { Peer } from './codec.ts';
import { decodeRouteAnswer, decodeRouteRequest, encodeRouteAnswer, encodeRouteRequest } from './route-codec.ts';
import type { RouteInput, TeamRoute } from './routes/route.ts';
import { matchRoute, TEAM_API_ROUTES } from './routes.ts';

const peer: Peer = { version: 8, capabilities: new Set(['semantic-tags-v1']) };

/** What the host's handler gets of what a member sends. */
const arriving = <Route extends TeamRoute>(route: Route, input: RouteInput<Route> | undefined, spaceId?: string) => {
  const { address, body, method } = encodeRouteRequest(route, input, peer, spaceId);
  const url = new URL(address, 'http://host');
  const match = matchRoute(method, url.pathname)!;
  expect(match.route).toBe(route);
  return { address, input: decodeRouteRequest(match, url.searchParams, JSON.parse(JSON.stringify(body ?? {})), peer) };
};

const { agent, agentAccess, conversation, direct, files, messages, queue, team } = TEAM_API_ROUTES;

test('a request reaches the handler as the member made it, wherever its fields travel', () => {
  const write = { agentId: 'agent/ä?', text: 'Hello' };
  expect(arriving(agent.messages, write, 'space')).toEqual({
    address: '/v1/agents/agent%2F%C3%A4%3F/messages?tevuSpaceId=space',
    input: write,
  });
  const page = { agentId: 'ada', anchor: { type: 'before', cursor: 'a&b' }, limit: 20 } as const;
  expect(arriving(agent.conversationPage, page).input).toEqual(page);
  expect(arriving(direct.page, { memberId: 'ben', anchor: { type: 'latest' }, limit: 50 }).input).toMatchObject({ limit: 50 });
  const search = { query: 'a fox', agentId: 'ada', limit: 5 };
  expect(arriving(messages.search, search)).toEqual({ address: '/v1/messages/search?q=a+fox&botId=ada&limit=5', input: search });
  const file = { agentId: 'ada', path: '../secret' };
  expect(arriving(files.workspace, file).input).toEqual(file);
  const edit = { action: 'begin', agentId: 'ada', deliveryId: 'one', editId: 'two' } as const;
  expect(arriving(queue.edit, edit).input).toEqual(edit);
  const access = { revision: 1, everyone: { ada: 'view' as const }, roles: [] };
  expect(arriving(agentAccess.set, access).input).toEqual(access);
  expect(arriving(team.members, undefined).input).toBeUndefined();
});

test('an answer reaches the member as its handler gave it', () => {
  const answered = <Route extends TeamRoute>(route: Route, value: unknown) => {
    const sent = encodeRouteAnswer(route, value, peer);
    return decodeRouteAnswer(route, sent === undefined ? undefined : JSON.parse(JSON.stringify(sent)), peer);
  };
  const read = { unreadCount: 1, firstUnreadMessageId: 'one', throughMessageId: null };
  expect(answered(conversation.read, read)).toEqual(read);
  expect(answered(agent.interrupt, undefined)).toBeUndefined();
  expect(answered(queue.edit, null)).toBeNull();
  expect(answered(agentAccess.read, { revision: 1, mine: {}, secret: true })).toEqual({ revision: 1, mine: {} });
});

test('a path belongs to one row, and a fixed segment wins over a name', () => {
  const rows = Object.values(TEAM_API_ROUTES).flatMap((group) => Object.values<TeamRoute>(group));
  const addresses = rows.map(({ method, path }) => `${method} ${path.replaceAll(/\{\w+\}/g, '{}')}`);
  expect(new Set(addresses).size).toBe(addresses.length);
  expect(matchRoute('GET', '/v1/agents/usage')?.route).toBe(TEAM_API_ROUTES.agents.usage);
  expect(matchRoute('GET', '/v1/agents/ada/usage')).toMatchObject({ route: agent.usage, parameters: { agentId: 'ada' } });
  for (const path of ['/v1/agents//usage', '/v1/agents/%E0%A4%A/usage', '/v1/agents/ada/usage/', '//v1/agents']) {
    expect(matchRoute('GET', path)).toBeNull();
  }
});
