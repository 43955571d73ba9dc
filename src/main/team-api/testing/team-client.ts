import { parseDirectServerCode } from '@tevu/contracts/direct-server-code';
import { TEAM_CURRENT_CAPABILITIES } from '@tevu/contracts/team-protocol/capabilities';
import type { Peer } from '@tevu/contracts/team-protocol/codec';
import { decodeTeamError } from '@tevu/contracts/team-protocol/errors';
import { EVENTS_PATH, EVENTS_SUBPROTOCOL, TEAM_HEADERS, TOKEN_SUBPROTOCOL } from '@tevu/contracts/team-protocol/headers';
import { decodeRouteAnswer, encodeRouteRequest } from '@tevu/contracts/team-protocol/route-codec';
import { TEAM_API_ROUTES } from '@tevu/contracts/team-protocol/routes';
import type { RouteAnswer, RouteInput, TeamRoute } from '@tevu/contracts/team-protocol/routes/route';
import type { TeamProtocolVersion } from '@tevu/contracts/team-protocol/versions';
import { onTestFinished } from 'vitest';
import { WebSocket } from 'ws';

export const PASSWORD = 'a long password';
const EVERYTHING: ReadonlySet<string> = new Set(TEAM_CURRENT_CAPABILITIES);

/** A member's program, as small as it can be. */
export class TeamClient {
  readonly apiUrl: string;
  readonly peer: Peer;
  token: string | null = null;
  memberId = '';

  constructor(apiUrl: string, version: TeamProtocolVersion = 8, capabilities = EVERYTHING) {
    this.apiUrl = apiUrl;
    this.peer = { version, capabilities };
  }

  /** The answer as it arrives. */
  send(method: string, address: string, { body, headers = {} }: { body?: string; headers?: Record<string, string> } = {}) {
    return fetch(`${this.apiUrl}${address}`, {
      method,
      headers: {
        [TEAM_HEADERS.protocol]: String(this.peer.version),
        [TEAM_HEADERS.appVersion]: '1.0.0',
        [TEAM_HEADERS.capabilities]: [...this.peer.capabilities].join(),
        ...(this.token !== null && { Authorization: `Bearer ${this.token}` }),
        ...headers,
      },
      ...(body !== undefined && { body }),
    });
  }

  async call<Route extends TeamRoute>(
    route: Route,
    ...[input]: [RouteInput<Route>] extends [undefined] ? [] : [input: RouteInput<Route>]
  ): Promise<RouteAnswer<Route>> {
    const { method, address, body } = encodeRouteRequest(route, input, this.peer);
    const response = await this.send(method, address, body && { body: JSON.stringify(body) });
    const value = response.status === 204 ? undefined : await response.json();
    if (!response.ok) throw Object.assign(new Error(decodeTeamError(value).error), { status: response.status });
    return decodeRouteAnswer(route, value, this.peer);
  }

  /** Becomes a member by a code. */
  async join(code: string, username: string): Promise<this> {
    const request = { inviteToken: parseDirectServerCode(code)!.invite, username, password: PASSWORD };
    const { member, sessionToken } = await this.call(TEAM_API_ROUTES.join.password, request);
    this.token = sessionToken;
    this.memberId = member.id;
    return this;
  }

  /** Listens for events, as text. */
  async listen(includeConversations = true) {
    const protocols = [EVENTS_SUBPROTOCOL, TOKEN_SUBPROTOCOL + this.token];
    const socket = new WebSocket(`${this.apiUrl.replace('http', 'ws')}${EVENTS_PATH}`, protocols);
    onTestFinished(() => socket.terminate());
    const events: string[] = [];
    const closed = new Promise<number>((resolve) => socket.on('close', resolve));
    socket.on('message', (data) => events.push(String(data)));
    await new Promise((resolve, reject) => socket.on('open', resolve).on('error', reject));
    const capabilities = [...this.peer.capabilities];
    socket.send(JSON.stringify({ type: 'agent-event-scope', includeConversations, capabilities }));
    return { closed, events, socket };
  }
}
