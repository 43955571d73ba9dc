import type { IpcEndpoints } from '@tevu/contracts/ipc-endpoints';
import type { Page } from '@tevu/shell/page';
import type { TeamStore } from '../../backend/team/host/team-store.ts';
import type { TeamHost } from '../team-api/team-host.ts';
import type { TeamPeople } from '../team-api/team-people.ts';
import type { GroupHandlers } from './requests.ts';

/** This computer's own team. */
export const hostHandlers = (host: TeamHost, team: TeamStore, people: TeamPeople): GroupHandlers<IpcEndpoints['host'], Page> => ({
  getStatus: () => host.status,
  configure: (configuration) => host.configure(configuration),
  updateIdentity: (change) => host.updateIdentity(change),
  start: () => host.start(),
  stop: () => host.stop(),
  getPresence: () => people.presence,
  listMembers: () => team.members.list(),
  updateMember: (change) => team.members.update(change),
  removeMember: (memberId) => team.members.remove(memberId),
  listInvites: () => team.invitations.list(),
  createInvite: (request) => host.createInvite(request),
  revokeInvite: (inviteId) => team.invitations.revoke(inviteId),
  listSessions: () => team.sessions.list(),
  revokeSession: (sessionId) => team.sessions.end(sessionId),
});
