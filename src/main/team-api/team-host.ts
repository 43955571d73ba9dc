import type { CentralAuthUser } from '@tevu/contracts/central-auth';
import { schemeAddress } from '@tevu/contracts/custom-schemes';
import { formatDirectServerCode } from '@tevu/contracts/direct-server-code';
import type { HostStatus } from '@tevu/contracts/host-status';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import type { CreatedInvite, TeamInviteRequest } from '@tevu/contracts/team-invitations';
import { errorCode, errorMessage } from '@tevu/contracts/user-errors';
import { sourceText } from '@tevu/i18n/source-text';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import { createTevuLogger } from '../../backend/core/logger.ts';
import type { HostIdentityChange } from '../../backend/team/host/host-identity.ts';
import { refuse } from '../../backend/team/host/refusals.ts';
import type { TeamStore } from '../../backend/team/host/team-store.ts';
import { randomToken } from '../../backend/team/host-keys.ts';
import type { EventConnections } from './event-connections.ts';
import type { TeamHttpServer } from './http-server.ts';

const logger = createTevuLogger('team-host');

export interface TeamHostOptions {
  readonly team: TeamStore;
  readonly server: TeamHttpServer;
  readonly connections: EventConnections;
  /** The person at this computer. */
  readonly account: () => Promise<CentralAuthUser>;
  /** A server keeps to one port from the start. Null: any free one at first, and the same from then on. */
  readonly port: number | null;
}

export const LOCAL_OWNER = 'owner';
interface NewServer {
  readonly serverName: string;
  /** Without one nobody signs in as the owner: whoever may administer the server pairs a device. */
  readonly ownerSecret?: string;
}

// TODO(account): hosts of an account that the account service knows, and their members there.
// TODO(remote-desktop): what the status says of the screen, and sessions that keep the application from restarting.

/** This installation as the host of a team: whether it has one, and whether members reach it. */
export class TeamHost {
  readonly #options: TeamHostOptions;
  readonly #listeners = new Set<(status: HostStatus) => void>();
  #failure: string | null = null;
  #message: string | null = null;
  /** One after the other: a start that overtakes a stop would leave the wrong one standing. */
  #work: Promise<unknown> = Promise.resolve();

  constructor(options: TeamHostOptions) {
    this.#options = options;
  }

  get status(): HostStatus {
    const { server, team } = this.#options;
    const identity = team.identity.current;
    const { port } = server;
    return {
      phase: port !== null ? 'online' : this.#failure !== null ? 'error' : identity ? 'idle' : 'unconfigured',
      configured: identity !== null,
      enabledOnLaunch: identity?.enabledOnLaunch ?? false,
      serverId: identity?.serverId ?? null,
      serverName: identity?.serverName ?? null,
      logoUrl: identity?.logoVersion ? schemeAddress('serverLogo', identity.logoVersion) : null,
      apiUrl: port === null ? null : `http://127.0.0.1:${port}`,
      apiOnline: port !== null,
      remoteDesktopReady: false,
      remoteDesktopScreenRecordingDenied: false,
      remoteDesktopUnattended: false,
      remoteDesktopActiveSessions: 0,
      remoteDesktopMaxSessions: 4,
      message: this.#failure ?? this.#message,
    };
  }

  subscribe(listener: (status: HostStatus) => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }
  #changed(): HostStatus {
    const { status } = this;
    for (const listener of this.#listeners) listener(status);
    return status;
  }

  #inTurn<Value>(work: () => Promise<Value>): Promise<Value> {
    const done = this.#work.then(work);
    this.#work = done.catch(() => {});
    return done;
  }

  /** With the application: the host is the person's, and serves if it did when the application was closed. */
  async open(): Promise<HostStatus> {
    const { account, team } = this.#options;
    const status = await this.#inTurn(async () => {
      await runCauseEffect(team.load());
      await runCauseEffect(team.activate(await account()));
      return this.#changed();
    });
    return status.enabledOnLaunch ? this.start() : status;
  }

  /** A server has no person at it: its host is there from the first start, belongs to no account, and always serves. */
  async openServer({ ownerSecret = randomToken(), serverName }: NewServer): Promise<HostStatus> {
    const { team } = this.#options;
    await this.#inTurn(async () => {
      await runCauseEffect(team.load());
      await runCauseEffect(team.activate(null));
      if (team.identity.current !== null) return;
      const owner = { username: LOCAL_OWNER, password: ownerSecret };
      await runCauseEffect(team.identity.create({ serverName: serverName.slice(0, INPUT_LIMITS.serverName), owner }));
    });
    return this.start();
  }

  configure({ serverName, logo }: HostIdentityChange & { readonly serverName: string }): Promise<HostStatus> {
    return this.#inTurn(async () => {
      const { account, team } = this.#options;
      await runCauseEffect(team.identity.create({ serverName, owner: { account: await account() } }));
      if (logo) await runCauseEffect(team.identity.update({ logo }));
      this.#message = sourceText('status.host.registered');
      return this.#changed();
    });
  }

  updateIdentity(change: HostIdentityChange): Promise<HostStatus> {
    return this.#inTurn(async () => {
      const { connections, team } = this.#options;
      const { serverId, serverName, logoVersion } = await runCauseEffect(team.identity.update(change));
      connections.tell({ type: 'team-identity', serverId, serverName, logoVersion });
      this.#message = sourceText('status.host.identityUpdated');
      return this.#changed();
    });
  }

  /** Answers the status: a start that fails says why there. */
  start(): Promise<HostStatus> {
    return this.#inTurn(async () => {
      const { port, server, team } = this.#options;
      if (team.identity.current === null) throw refuse('missing', 'error.team.notConfigured');
      if (server.port !== null) return this.status;
      try {
        const opened = await server.start(port ?? team.port);
        await runCauseEffect(team.keepSettings({ port: opened, enabledOnLaunch: true }));
        this.#failure = null;
        logger.info('Members can reach the team host.', { port: opened });
      } catch (failure) {
        logger.error('The team host did not start.', failure);
        await server.stop();
        this.#failure =
          errorCode(failure) === 'EADDRINUSE' ? sourceText('error.host.portTaken') : errorMessage(failure, 'unknown');
      }
      return this.#changed();
    });
  }

  stop(): Promise<HostStatus> {
    return this.#inTurn(async () => {
      await this.#end();
      await runCauseEffect(this.#options.team.keepSettings({ enabledOnLaunch: false }));
      this.#failure = null;
      return this.#changed();
    });
  }

  /** With the application; at the next start the host serves again. */
  close(): Promise<void> {
    return this.#inTurn(() => this.#end());
  }

  async #end(): Promise<void> {
    const { connections, server } = this.#options;
    connections.closeAll();
    await server.stop();
  }

  /** The link is a direct code: others join over SSH. */
  async createInvite(request: TeamInviteRequest, lifetimeMs?: number): Promise<CreatedInvite> {
    const { team } = this.#options;
    const { port } = team;
    const identity = team.identity.current;
    // Before the host has served once, nobody knows where it will be found.
    if (identity === null || port === null) throw refuse('missing', 'error.team.serverNotActive');
    const { token, ...invite } = await runCauseEffect(team.invitations.create(request, lifetimeMs));
    const { serverId: server, fingerprint } = identity;
    return { ...invite, inviteUrl: formatDirectServerCode({ server, fingerprint, invite: token, port }) };
  }
}
