import type { TeamMember, TeamMemberUpdate } from '@tevu/contracts/team-members';
import { type ActiveTeam, type Operation, ownerOf } from './active-team.ts';
import { refuse } from './refusals.ts';
import type { TeamSessions } from './sessions.ts';
import type { StoredMember, StoredTeam } from './team-file.ts';

export const publicMember = ({ id, username, email, name, avatarUrl, role, createdAt, disabled }: StoredMember): TeamMember => ({
  id,
  username,
  email,
  name,
  avatarUrl,
  role,
  createdAt,
  disabled,
});

const withoutSessionsOf = (team: StoredTeam, memberId: string): StoredTeam => ({
  ...team,
  sessions: team.sessions.filter((one) => one.memberId !== memberId),
});

/** Nobody changes the owner or becomes one. */
const changeable = (team: StoredTeam, memberId: string): StoredMember => {
  const found = team.members.find(({ id }) => id === memberId);
  if (!found || found.role === 'owner') throw refuse('missing', 'error.host.memberNotFound');
  return found;
};

/** The people of the team. */
export class TeamMembers {
  readonly #team: ActiveTeam;
  readonly #sessions: TeamSessions;

  constructor(team: ActiveTeam, sessions: TeamSessions) {
    this.#team = team;
    this.#sessions = sessions;
  }

  list(): TeamMember[] {
    return this.#team.current?.members.map(publicMember) ?? [];
  }

  find(memberId: string): TeamMember | null {
    return this.list().find(({ id }) => id === memberId) ?? null;
  }

  /** The member that is this computer's person. */
  get ownerId(): string | null {
    const team = this.#team.current;
    return (team && ownerOf(team)?.id) ?? null;
  }

  update({ memberId, role, disabled }: TeamMemberUpdate): Operation<TeamMember> {
    return this.#sessions.change((team) => {
      const found = changeable(team, memberId);
      const next = { ...found, ...(role && { role }), ...(disabled !== undefined && { disabled }) };
      const changed = { ...team, members: team.members.map((one) => (one === found ? next : one)) };
      return [next.disabled ? withoutSessionsOf(changed, memberId) : changed, publicMember(next)];
    });
  }

  remove(memberId: string): Operation {
    return this.#sessions.change((team) => {
      const found = changeable(team, memberId);
      return [withoutSessionsOf({ ...team, members: team.members.filter((one) => one !== found) }, memberId), undefined];
    });
  }
}
