import { randomUUID } from 'node:crypto';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import type { JoinResult } from '@tevu/contracts/team-identity';
import type { TeamSession } from '@tevu/contracts/team-invitations';
import type { TeamMember } from '@tevu/contracts/team-members';
import { Effect } from 'effect';
import { safeHashEqual } from '../../core/secret-hash.ts';
import { hashToken, randomToken } from '../host-keys.ts';
import { type ActiveTeam, isActive, type Operation, type TeamEdit } from './active-team.ts';
import { publicMember } from './members.ts';
import { hashPassword, isPasswordOf } from './passwords.ts';
import { io, refuse } from './refusals.ts';
import type { StoredMember, StoredSession, StoredTeam } from './team-file.ts';

const SESSION_MS = 30 * 86_400_000;

/** A session and its member as they are at the moment of the question. */
export interface OpenSession {
  readonly sessionId: string;
  readonly member: TeamMember;
  readonly expiresAt: string;
}

// TODO(account): signing in with a ticket of the account service, and the sessions of members that come over WebRTC.

/** Who is signed in. */
export class TeamSessions {
  readonly #team: ActiveTeam;
  readonly #endListeners = new Set<(sessionIds: readonly string[]) => void>();

  constructor(team: ActiveTeam) {
    this.#team = team;
  }

  login(username: string, password: string): Operation<JoinResult> {
    const name = username.trim().toLowerCase();
    return Effect.gen({ self: this }, function* () {
      const known = this.#team.current?.members.find((one) => one.username === name && !one.disabled);
      const isRight = yield* io(() => isPasswordOf(known?.password, password));
      return yield* this.#team.change((team) => {
        const member = team.members.find(({ id }) => id === known?.id);
        if (!isRight || !member || member.disabled) throw refuse('sign-in', 'error.team.signInWrong');
        return this.opened(team, member);
      });
    });
  }

  /** Every other session of the member ends. */
  changePassword({ sessionId, member: { id: memberId } }: OpenSession, current: string, next: string): Operation {
    return Effect.gen({ self: this }, function* () {
      const known = this.#team.current?.members.find(({ id }) => id === memberId);
      const isRight = yield* io(() => isPasswordOf(known?.password, current));
      const password = yield* io(() => hashPassword(next));
      yield* this.change((team) => {
        if (!isRight) throw refuse('forbidden', 'error.team.passwordWrong');
        const members = team.members.map((one) => (one.id === memberId ? { ...one, password } : one));
        const sessions = team.sessions.filter((one) => one.memberId !== memberId || one.id === sessionId);
        return [{ ...team, members, sessions }, undefined];
      });
    });
  }

  /** The team with a new session of the member, within a change. */
  opened(team: StoredTeam, member: StoredMember): readonly [StoredTeam, JoinResult] {
    const token = randomToken();
    const now = this.#team.now();
    const session: StoredSession = {
      id: randomUUID(),
      memberId: member.id,
      tokenHash: hashToken(token),
      expiresAt: new Date(now + SESSION_MS).toISOString(),
      createdAt: new Date(now).toISOString(),
    };
    const own = team.sessions.filter(({ memberId }) => memberId === member.id);
    const oldest = own
      .toSorted((one, other) => one.createdAt.localeCompare(other.createdAt))
      .slice(0, Math.max(0, own.length - INPUT_LIMITS.sessionsPerMember + 1));
    const sessions = [...team.sessions.filter((one) => !oldest.includes(one)), session];
    return [
      { ...team, sessions },
      { member: publicMember(member), sessionToken: token },
    ];
  }

  /** Null for every reason why a token opens nothing. */
  authenticate(token: string): OpenSession | null {
    const hash = hashToken(token);
    const session = this.#team.current?.sessions.find(({ tokenHash }) => safeHashEqual(tokenHash, hash));
    return session ? this.find(session.id) : null;
  }

  /** Null once it has ended, or its member may not use it. */
  find(sessionId: string): OpenSession | null {
    const { members = [], sessions = [] } = this.#team.current ?? {};
    const session = sessions.find(({ id }) => id === sessionId);
    if (!session || !isActive(session.expiresAt, this.#team.now())) return null;
    const member = members.find(({ id }) => id === session.memberId);
    return !member || member.disabled ? null : { sessionId, member: publicMember(member), expiresAt: session.expiresAt };
  }

  list(): TeamSession[] {
    const { members = [], sessions = [] } = this.#team.current ?? {};
    return sessions.map(({ id, memberId, createdAt, expiresAt }) => ({
      id,
      memberId,
      username: members.find((one) => one.id === memberId)?.username ?? 'unknown',
      createdAt,
      expiresAt,
    }));
  }

  end(sessionId: string): Operation {
    return this.change((team) => [{ ...team, sessions: team.sessions.filter(({ id }) => id !== sessionId) }, undefined]);
  }

  /** Whoever serves a session hears when it was taken away, so that nothing of it stays open. */
  onEnded(listener: (sessionIds: readonly string[]) => void): () => void {
    this.#endListeners.add(listener);
    return () => this.#endListeners.delete(listener);
  }

  /** The one way in which sessions are taken away: those that an edit leaves out are told, once it is on the disk. */
  change<Answer>(edit: TeamEdit<Answer>): Operation<Answer> {
    const changed = this.#team.change((team) => {
      const [next, answer] = edit(team);
      const kept = new Set(next.sessions.map(({ id }) => id));
      return [next, { answer, ended: team.sessions.map(({ id }) => id).filter((id) => !kept.has(id)) }];
    });
    return Effect.map(changed, ({ answer, ended }) => {
      if (ended.length > 0) for (const listener of this.#endListeners) listener(ended);
      return answer;
    });
  }
}
