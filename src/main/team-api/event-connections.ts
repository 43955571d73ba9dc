/**
 * What happens on the host, told to its members as it happens. Each program gets only what it announced to understand, in its own
 * version, without a trace of agents that are closed to its member.
 */
import type { IncomingMessage } from 'node:http';
import type { Duplex } from 'node:stream';
import type { TeamMember } from '@tevu/contracts/team-members';
import { decodeClientEvent, type TeamClientEvent } from '@tevu/contracts/team-protocol/client-events';
import { encodeEvent, type Peer, type TeamEvent } from '@tevu/contracts/team-protocol/codec';
import { EVENTS_CLOSE, EVENTS_PATH, EVENTS_SUBPROTOCOL, TOKEN_SUBPROTOCOL } from '@tevu/contracts/team-protocol/headers';
import { withShownMarkers } from '@tevu/contracts/team-protocol/markers';
import { eventCapability } from '@tevu/contracts/team-protocol/optional-events';
import { eventVersion } from '@tevu/contracts/team-protocol/versions';
import { type WebSocket, WebSocketServer } from 'ws';
import { createTevuLogger } from '../../backend/core/logger.ts';
import type { OpenSession, TeamSessions } from '../../backend/team/host/sessions.ts';
import { HttpError } from './http-error.ts';
import { assertNoWebPage } from './http-server.ts';
import { visibleView } from './visible-view.ts';

const logger = createTevuLogger('team-events');

const CLIENT_FRAME = 64 * 1024;
/** The most that one event may take. */
export const EVENT_LIMIT = 2 * 2 ** 20;
const WAITING_LIMIT = 8 * 2 ** 20;
const SCOPE_MS = 10_000;
const PING_MS = 15_000;
const SNAPSHOT_REQUEST_MS = 1000;
const CONVERSATIONS: ReadonlySet<string> = new Set([
  'conversation',
  'conversation-delta',
  'conversation-page',
  'agent-task-conversation',
  'agent-task-conversation-delta',
]);

/** A program with which a member is there. */
export interface Device {
  readonly memberId: string;
}
/** Whoever knows the people of the team. */
export interface DeviceFollower {
  readonly came: () => void;
  readonly left: (device: Device) => void;
  readonly typed: (device: Device, event: Typing) => void;
}

interface HiddenAgents {
  readonly agentIds: ReadonlySet<string>;
  readonly key: string;
}

/** One member's program that listens. */
interface Connection extends Device {
  readonly socket: WebSocket;
  /** What carries the socket. */
  readonly stream: Duplex;
  readonly sessionId: string;
  /** Null until it has said what it understands: before that, anything could go out in the wrong version. */
  scope: (Peer & { readonly includeConversations: boolean; readonly key: string }) | null;
  unansweredPings: number;
  nextSnapshotAt: number;
}

export interface EventConnectionsOptions {
  readonly sessions: TeamSessions;
  readonly hiddenFrom: (member: TeamMember, program: Peer) => ReadonlySet<string>;
  /** Of all that the host announces. */
  readonly capabilities: () => ReadonlySet<string>;
  /** What a program learns when it begins to listen. */
  readonly greeting: (member: TeamMember) => readonly TeamEvent[];
  readonly agents: () => TeamEvent;
  readonly snapshot: () => TeamEvent;
  readonly now?: () => number;
}
type Typing = Extract<TeamClientEvent, { type: 'team-typing' | 'team-direct-typing' }>;

const subprotocolsOf = (request: IncomingMessage): string[] =>
  (request.headers['sec-websocket-protocol'] ?? '').split(',').map((name) => name.trim());

/** Too large for one frame: the member reads the state itself. */
const inBrief = (event: TeamEvent): TeamEvent | null => {
  if (event.type === 'queue-changed') return { type: 'queue-invalidated', agentId: event.snapshot.agentId };
  if (event.type !== 'conversation' && event.type !== 'conversation-page') return null;
  const { agentId, revision } = event.type === 'conversation' ? event.snapshot : event.page;
  return { type: 'conversation-invalidated', agentId, revision };
};

export class EventConnections {
  readonly #options: EventConnectionsOptions;
  readonly #now: () => number;
  readonly #connections = new Set<Connection>();
  readonly #sockets = new WebSocketServer({
    noServer: true,
    maxPayload: CLIENT_FRAME,
    handleProtocols: () => EVENTS_SUBPROTOCOL,
  });
  readonly #followers = new Set<DeviceFollower>();
  readonly #heldBack = new Set<Duplex>();
  readonly #stopHearing: () => void;
  #heartbeat: NodeJS.Timeout | undefined;
  /** What nobody has to find out again, by member and what their program understands. A new one whenever somebody may see other agents. */
  #hidden = new Map<string, HiddenAgents>();

  constructor(options: EventConnectionsOptions) {
    this.#options = options;
    this.#now = options.now ?? Date.now;
    this.#stopHearing = options.sessions.onEnded((ids) => {
      for (const connection of this.#connections) if (ids.includes(connection.sessionId)) this.#sessionEnded(connection);
    });
  }

  /** Takes a request to open a connection, or refuses it before anything is opened. */
  readonly upgrade = (request: IncomingMessage, socket: Duplex, head: Buffer): void => {
    socket.on('error', () => socket.destroy());
    try {
      const session = this.#admit(request);
      this.#sockets.handleUpgrade(request, socket, head, (opened) => this.#open(opened, socket, session));
    } catch (failure) {
      const status = failure instanceof HttpError ? failure.status : 500;
      socket.end(`HTTP/1.1 ${status} Refused\r\nConnection: close\r\nContent-Length: 0\r\n\r\n`);
    }
  };

  #admit(request: IncomingMessage): OpenSession {
    assertNoWebPage(request);
    if (new URL(request.url ?? '/', 'http://host').pathname !== EVENTS_PATH) throw new HttpError(404, 'No events here.');
    const offered = subprotocolsOf(request);
    if (!offered.includes(EVENTS_SUBPROTOCOL)) throw new HttpError(400, 'Unknown events protocol.');
    const token = offered.find((name) => name.startsWith(TOKEN_SUBPROTOCOL))?.slice(TOKEN_SUBPROTOCOL.length);
    const session = token ? this.#options.sessions.authenticate(token) : null;
    if (session === null) throw new HttpError(401, 'No open session.');
    return session;
  }

  #open(socket: WebSocket, stream: Duplex, { sessionId, member }: OpenSession): void {
    const connection: Connection = {
      socket,
      stream,
      sessionId,
      memberId: member.id,
      scope: null,
      unansweredPings: 0,
      nextSnapshotAt: 0,
    };
    this.#connections.add(connection);
    const unscoped = setTimeout(() => {
      if (connection.scope === null) socket.close(EVENTS_CLOSE.refused, 'No scope');
    }, SCOPE_MS);
    socket.on('pong', () => {
      connection.unansweredPings = 0;
    });
    socket.on('message', (data, isBinary) => {
      try {
        if (isBinary) throw new Error('No text.');
        const event = decodeClientEvent(JSON.parse(String(data)));
        if (event) this.#heard(connection, event);
      } catch {
        socket.close(EVENTS_CLOSE.refused, 'Invalid message');
      }
    });
    socket.on('error', (failure) => logger.debug('The connection of a member failed.', failure));
    socket.on('close', () => {
      clearTimeout(unscoped);
      this.#connections.delete(connection);
      for (const { left } of this.#followers) left(connection);
    });
    this.#heartbeat ??= setInterval(() => this.#ping(), PING_MS).unref();
    for (const { came } of this.#followers) came();
  }

  #ping(): void {
    for (const connection of this.#connections) {
      const { socket, unansweredPings } = connection;
      if (unansweredPings >= 2) socket.terminate();
      // Nobody tells when a session expires.
      else if (this.#memberOf(connection) === null) this.#sessionEnded(connection);
      else socket.ping();
      connection.unansweredPings += 1;
    }
  }

  #sessionEnded({ socket }: Connection): void {
    socket.close(EVENTS_CLOSE.sessionEnded, 'Session ended');
    // Nothing more may arrive, however slowly the member closes.
    socket.removeAllListeners('message');
  }

  #heard(connection: Connection, event: TeamClientEvent): void {
    if (event.type === 'agent-event-scope') {
      const isFirst = connection.scope === null;
      const known = this.#options.capabilities();
      const capabilities = new Set((event.capabilities ?? []).filter((capability) => known.has(capability)));
      const version = eventVersion(capabilities);
      const key = `${version} ${[...capabilities].sort().join()}`;
      connection.scope = { version, capabilities, includeConversations: event.includeConversations, key };
      if (isFirst) this.#greet(connection);
    } else if (event.type === 'runtime-snapshot-request') {
      if (this.#now() < connection.nextSnapshotAt) return;
      connection.nextSnapshotAt = this.#now() + SNAPSHOT_REQUEST_MS;
      this.#send(connection, this.#options.snapshot());
    } else for (const { typed } of this.#followers) typed(connection, event);
  }

  #greet(connection: Connection): void {
    const member = this.#memberOf(connection);
    if (!member) return;
    for (const event of [...this.#options.greeting(member), this.#options.snapshot()]) this.#send(connection, event);
  }

  #memberOf({ sessionId }: Connection): TeamMember | null {
    return this.#options.sessions.find(sessionId)?.member ?? null;
  }

  /** Call it when an agent, a member, a level or a space has changed. */
  forgetWhatIsHidden(): void {
    this.#hidden = new Map();
  }

  /** Members may see other agents than before, and get them anew. */
  viewChanged(): void {
    this.forgetWhatIsHidden();
    this.tell(this.#options.agents());
    this.tell(this.#options.snapshot());
  }

  /** To everybody, or to those members alone. */
  tell(event: TeamEvent, isFor: (memberId: string) => boolean = () => true): void {
    const written = new Map<string, string | null>();
    for (const connection of this.#connections) if (isFor(connection.memberId)) this.#send(connection, event, written);
  }

  /** For what looks different to each member. */
  tellEach(eventFor: (member: TeamMember) => TeamEvent | null): void {
    for (const connection of this.#connections) {
      const member = this.#memberOf(connection);
      const event = member && eventFor(member);
      if (event) this.#send(connection, event);
    }
  }

  /** `written`: what others got already, by what they understand and may see. */
  #send(connection: Connection, event: TeamEvent, written = new Map<string, string | null>()): void {
    const { scope, socket } = connection;
    if (scope === null || socket.readyState !== socket.OPEN) return;
    if (!scope.includeConversations && CONVERSATIONS.has(event.type)) return;
    const capability = eventCapability(event.type);
    if (capability !== null && !scope.capabilities.has(capability)) return;
    const hidden = this.#hiddenFrom(connection, scope);
    if (hidden === null) return;
    const place = `${scope.key} ${hidden.key}`;
    const known = written.get(place);
    const text = known === undefined ? this.#written(event, scope, hidden.agentIds) : known;
    written.set(place, text);
    if (text === null) return;
    if (socket.bufferedAmount + text.length > WAITING_LIMIT) {
      socket.close(EVENTS_CLOSE.tooSlow, 'Too slow');
      return;
    }
    this.#holdBack(connection.stream);
    socket.send(text);
  }

  /** What several agents say at the same time goes out in one piece. */
  #holdBack(stream: Duplex): void {
    if (this.#heldBack.has(stream)) return;
    if (this.#heldBack.size === 0) setImmediate(() => this.#letGo());
    this.#heldBack.add(stream);
    stream.cork();
  }
  #letGo(): void {
    const streams = [...this.#heldBack];
    this.#heldBack.clear();
    for (const stream of streams) stream.uncork();
  }

  /** Null for somebody who may see nothing any more. */
  #hiddenFrom(connection: Connection, scope: NonNullable<Connection['scope']>): HiddenAgents | null {
    const place = `${connection.memberId} ${scope.key}`;
    const known = this.#hidden.get(place);
    if (known) return known;
    const member = this.#memberOf(connection);
    if (member === null) return null;
    const agentIds = this.#options.hiddenFrom(member, scope);
    const found = { agentIds, key: [...agentIds].sort().join() };
    this.#hidden.set(place, found);
    return found;
  }

  /** One that cannot be written costs its reader this event alone. */
  #written(event: TeamEvent, peer: Peer, hidden: ReadonlySet<string>): string | null {
    try {
      const visible = visibleView(forMembers(event, peer), hidden, peer) as TeamEvent | null;
      if (visible === null) return null;
      const text = encodeEvent(visible, peer);
      if (text === null || Buffer.byteLength(text) <= EVENT_LIMIT) return text;
      const brief = inBrief(visible);
      return brief && encodeEvent(brief, peer);
    } catch (failure) {
      logger.warn('An event could not be written for a team member.', { type: event.type, version: peer.version }, failure);
      return null;
    }
  }

  /** Those who listen now. */
  get presentMemberIds(): ReadonlySet<string> {
    return new Set([...this.#connections].map(({ memberId }) => memberId));
  }

  follow(follower: DeviceFollower): void {
    this.#followers.add(follower);
  }

  /** The host stops serving; it may serve again. */
  closeAll(): void {
    clearInterval(this.#heartbeat);
    this.#heartbeat = undefined;
    for (const { socket } of this.#connections) socket.close(EVENTS_CLOSE.serverStopped, 'Server stopped');
  }

  dispose(): void {
    this.closeAll();
    this.#stopHearing();
  }
}

const forMembers = (event: TeamEvent, { capabilities }: Peer): TeamEvent => {
  if (event.type === 'conversation') return { ...event, snapshot: withShownMarkers(event.snapshot, capabilities) };
  if (event.type === 'conversation-page') return { ...event, page: withShownMarkers(event.page, capabilities) };
  if (event.type !== 'usage-changed') return event;
  // Usage of added accounts concerns this computer alone; members read the provider's own sign-in.
  return { ...event, usage: { limits: event.usage.limits.filter(({ accountId }) => accountId === undefined) } };
};
