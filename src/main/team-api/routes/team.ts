import { parseHostIdentity } from '@tevu/contracts/host-status';
import { readsWideList } from '@tevu/contracts/team-protocol/capabilities';
import { NARROW_CAPABILITIES, type TeamProtocolSupport, WIDE_CAPABILITIES } from '@tevu/contracts/team-protocol/support';
import { sourceText } from '@tevu/i18n/source-text';
import { runCauseEffect } from '../../../backend/core/effect-boundary.ts';
import type { TeamStore } from '../../../backend/team/host/team-store.ts';
import type { TeamCaller } from '../callers.ts';
import { HttpError } from '../http-error.ts';
import { SentFile } from '../sent-file.ts';
import { SignIns } from '../sign-ins.ts';
import { decoded, type TeamApi } from '../team-api.ts';
import type { TeamHost } from '../team-host.ts';

export interface TeamRoutesOptions {
  readonly host: TeamHost;
  readonly team: TeamStore;
  readonly support: (capabilities: number) => TeamProtocolSupport;
}

/** Joining the team, signing in, and the people of the team. */
export const serveTeam = (api: TeamApi, { host, support, team }: TeamRoutesOptions): void => {
  const { invitations, members, sessions } = team;
  const signIns = new SignIns();
  const sessionOf = ({ sessionId }: TeamCaller) => {
    const session = sessions.find(sessionId);
    if (session === null) throw new HttpError(401, sourceText('error.remote.teamSessionExpired'));
    return session;
  };

  api.serve('host', {
    compatibility: ({ capabilities, version }) =>
      support(readsWideList(version, capabilities) ? WIDE_CAPABILITIES : NARROW_CAPABILITIES),
    identity: ({ challenge }) => {
      const identity = challenge === undefined ? team.identity.current : team.identity.proof(challenge);
      if (identity === null) throw new HttpError(503, sourceText('error.team.notConfigured'));
      return identity;
    },
    me: (caller) => sessionOf(caller).member,
  });

  api.serve('hostAdmin', {
    identity: async ({ logo, serverName }) => {
      const picture = logo && { mimeType: logo.mimeType, bytes: new Uint8Array(Buffer.from(logo.data, 'base64')) };
      const change = { ...(serverName !== undefined && { serverName }), ...(picture !== undefined && { logo: picture }) };
      await host.updateIdentity(decoded(() => parseHostIdentity(change)));
    },
  });

  api.serve('join', {
    invitationPreview: ({ inviteToken }) => invitations.terms(inviteToken),
    password: (request) => signIns.run(() => runCauseEffect(invitations.accept(request))),
  });

  api.serve('auth', {
    login: ({ password, username }) => signIns.run(() => runCauseEffect(sessions.login(username, password))),
    logout: ({ sessionId }) => sessions.end(sessionId),
    password: ({ currentPassword, newPassword }, caller) =>
      signIns.run(() => runCauseEffect(sessions.changePassword(sessionOf(caller), currentPassword, newPassword))),
  });

  api.serve('team', {
    logo: ({ version }) => {
      const logo = team.identity.logoFile(version);
      if (logo === null) throw new HttpError(404, sourceText('error.team.requestFailed'));
      return SentFile.at({ ...logo, name: 'logo' });
    },
    members: () => members.list(),
    updateMember: (change) => members.update(change),
    removeMember: ({ memberId }) => members.remove(memberId),
    invites: () => invitations.list(),
    createInvite: (request) => host.createInvite(request),
    revokeInvite: ({ inviteId }) => invitations.revoke(inviteId),
    sessions: () => sessions.list(),
    revokeSession: ({ sessionId }, caller) => {
      const { memberId } = sessions.list().find(({ id }) => id === sessionId) ?? {};
      if (memberId === members.ownerId && caller.id !== memberId)
        throw new HttpError(403, sourceText('error.team.adminRequired'));
      return sessions.end(sessionId);
    },
    leave: ({ id }) => members.remove(id),
  });
};
