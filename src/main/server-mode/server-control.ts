import type { TeamMember } from '@tevu/contracts/team-members';
import { runCauseEffect } from '../../backend/core/effect-boundary.ts';
import type { TeamStore } from '../../backend/team/host/team-store.ts';
import type { TeamHost } from '../team-api/team-host.ts';
import { ControlRefusal, type ControlRoutes } from './control-socket.ts';
import type { ServerMode } from './environment.ts';
import { RootProofs } from './root-proofs.ts';

const CODE_MS = 15 * 60_000;

export interface ServerControlOptions {
  readonly mode: ServerMode;
  readonly version: string;
  readonly host: TeamHost;
  readonly team: TeamStore;
}

// TODO(account): a server that belongs to an account: the claim that gives it to one, what completes it, and signing out.

/** What the person who runs a server can ask and tell it. Who gets in is decided by those alone who show a root proof. */
export const serverControl = ({ host, mode, team, version }: ServerControlOptions): ControlRoutes => {
  const proofs = new RootProofs(mode.rootProof);
  const withProof =
    (route: ControlRoutes[string]): ControlRoutes[string] =>
    async (fields) => {
      if (!(await proofs.take(fields.get('proof') ?? ''))) throw new ControlRefusal(403, 'root_required');
      if (team.identity.current === null) throw new ControlRefusal(409, 'server_not_online');
      return route(fields);
    };
  const devices = (): TeamMember[] => team.members.list().filter(({ role }) => role !== 'owner');

  return {
    'GET /v1/status': () => ({
      version,
      account_message: null,
      account: 'unconfigured',
      claim_ready: 'no',
      claim_completion: null,
      server: host.status.phase,
      server_name: host.status.serverName,
      server_message: host.status.message,
      team_api_port: mode.teamApiPort,
      memory_bytes: process.memoryUsage.rss(),
    }),
    'POST /v1/name': async (fields) => {
      const { serverName } = await host.updateIdentity({ serverName: fields.get('name') ?? '' });
      return { server_name: serverName };
    },
    'POST /v1/members': withProof(() => {
      const paired = devices();
      const lines = paired.map(({ createdAt, username }, index) => [`device_${index + 1}`, `${username} ${createdAt}`]);
      return { devices: paired.length, ...Object.fromEntries(lines) };
    }),
    'POST /v1/pair': withProof(async () => {
      const { expiresAt, inviteUrl } = await host.createInvite({ role: 'admin' }, CODE_MS);
      return { pairing_code: inviteUrl, expires_at: expiresAt };
    }),
    'POST /v1/revoke': withProof(async (fields) => {
      const name = fields.get('member');
      const revoked = devices().filter(({ username }) => fields.get('all') === '1' || username === name);
      if (revoked.length === 0 && name) throw new ControlRefusal(404, 'device_not_found');
      for (const { id } of revoked) await runCauseEffect(team.members.remove(id));
      return { revoked: revoked.length };
    }),
  };
};
