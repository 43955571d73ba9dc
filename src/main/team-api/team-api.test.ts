import type { AgentAccessLevel } from '@tevu/contracts/agent-access';
import { LOCAL_SERVER_ID } from '@tevu/contracts/servers';
import type { TeamRole } from '@tevu/contracts/team-members';
import type { Peer } from '@tevu/contracts/team-protocol/codec';
import { TEAM_API_ROUTES } from '@tevu/contracts/team-protocol/routes';
import type { TeamRoute } from '@tevu/contracts/team-protocol/routes/route';
import { enSource } from '@tevu/i18n/messages/en/source';
import { expect, test } from 'vitest';
import { face, temporaryAgents } from '../../backend/agent/roster/testing/temporary-agents.ts';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { ProjectSpaces } from '../../backend/spaces/project-spaces.ts';
import { nobody } from './callers.ts';
import type { HttpError } from './http-error.ts';
import { TeamApi, type TeamRequest } from './team-api.ts';

const noUpload = () => expect.unreachable();
const OPEN = 'the token of an open session';

/** An API that serves hidden agents, with one agent and one member. */
const temporaryApi = async () => {
  const { database, workspaces } = temporaryAgents();
  const spaces = new ProjectSpaces({ database, hostId: LOCAL_SERVER_ID });
  const { id: agentId } = await runCauseEffect(workspaces.create({ name: 'Ada', ...face }));
  const member = { role: 'admin' as TeamRole, level: 'manage' as AgentAccessLevel, hidden: new Set<string>() };
  const teamDoorkeeper = {
    admit: (token: string, { version, capabilities }: Peer) =>
      token === OPEN
        ? {
            id: 'ann',
            member: { id: 'ann', name: 'Ann' },
            sessionId: 'one',
            role: () => member.role,
            levelOf: () => member.level,
            hiddenAgentIds: member.hidden,
            version,
            capabilities,
          }
        : null,
  };
  const api = new TeamApi(() => ({ spaces, teamDoorkeeper }));
  const changes: unknown[] = [];
  const answer = { agents: [], secret: 'stays here' };
  api.serve('agentHidden', {
    read: () => answer,
    set: (change) => {
      changes.push(change);
      return answer;
    },
  });
  const ask = async (request: Partial<TeamRequest> = {}) =>
    api
      .answer({
        method: 'POST',
        path: '/v1/hidden-agents/set',
        query: new URLSearchParams(),
        token: OPEN,
        source: 'test',
        version: 8,
        capabilities: api.capabilities,
        body: async () => ({ agentId, hidden: true }),
        upload: noUpload,
        ...request,
      })
      .catch(({ status, message }: HttpError) => ({ status, value: message }));
  return { agentId, api, ask, changes, member, spaces };
};

test('an allowed request reaches its handler, and the answer keeps what is not in its record', async () => {
  const { agentId, ask, changes } = await temporaryApi();
  expect(await ask()).toEqual({ status: 200, value: { agents: [] } });
  expect(changes).toEqual([{ agentId, hidden: true }]);
});

test('a refused request reaches no handler, nor has its body read before its sender is allowed', async () => {
  const { agentId, ask, changes, member } = await temporaryApi();
  const unread = async () => expect.unreachable();
  const statusOf = async (request?: Partial<TeamRequest>) => (await ask(request)).status;

  expect(await statusOf({ token: null, body: unread })).toBe(401);
  expect(await statusOf({ token: 'another', body: unread })).toBe(401);
  expect(await statusOf({ path: '/v1/hidden-agents/sets', body: unread })).toBe(404);
  expect(await statusOf({ path: '/v1/hidden-agents/set/', body: unread })).toBe(404);
  expect(await statusOf({ method: 'GET', body: unread })).toBe(404);
  expect(await statusOf({ capabilities: new Set(), body: unread })).toBe(400);
  expect(await statusOf({ body: async () => [] })).toBe(400);
  expect(await ask({ body: async () => ({ agentId }) })).toEqual({ status: 400, value: 'Invalid hidden agent request.' });
  expect(await statusOf({ body: async () => ({ agentId: 'nobody', hidden: true }) })).toBe(404);
  member.hidden.add(agentId);
  expect(await statusOf()).toBe(404);
  member.hidden.clear();
  member.role = 'member';
  expect(await ask({ body: unread })).toEqual({ status: 403, value: enSource['error.team.membersCannotHideAgents'] });
  expect(await statusOf({ path: '/v1/hidden-agents/read' })).toBe(200);
  expect(changes).toEqual([]);
});

test('a row is served once, is announced only then, and answers nobody while the team has no members', async () => {
  const { ask, spaces } = await temporaryApi();
  const api = new TeamApi(() => ({ spaces, teamDoorkeeper: nobody }));
  expect([...api.capabilities]).not.toContain('agent-hidden-v1');
  const handlers = { read: () => ({ agents: [] }) };
  api.serve('agentHidden', handlers);
  expect([...api.capabilities]).toContain('agent-hidden-v1');
  expect(() => api.serve('agentHidden', handlers)).toThrow('agentHidden.read');
  const request = { method: 'POST', path: '/v1/hidden-agents/read', query: new URLSearchParams(), token: OPEN, source: '' };
  const rest = { version: 8 as const, capabilities: api.capabilities, body: async () => ({}), upload: noUpload };
  await expect(api.answer({ ...request, ...rest })).rejects.toMatchObject({ status: 401 });
  expect((await ask({ path: '/v1/hidden-agents/read' })).status).toBe(200);
});

test('every refusal that a row names has a text', () => {
  const rows = Object.values(TEAM_API_ROUTES).flatMap((group) => Object.values<TeamRoute>(group));
  const keys = rows.flatMap(({ access, unsupported }) => [unsupported, ...(access.kind === 'role' ? [access.refusal] : [])]);
  expect(keys.filter((key) => !(key in enSource))).toEqual([]);
});
