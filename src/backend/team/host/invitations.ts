import { randomUUID } from 'node:crypto';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import type { JoinRequest, JoinResult } from '@tevu/contracts/team-identity';
import type { InvitationTerms, TeamInvite, TeamInviteRequest } from '@tevu/contracts/team-invitations';
import { Effect } from 'effect';
import { safeHashEqual } from '../../core/secret-hash.ts';
import { hashToken, randomToken } from '../host-keys.ts';
import { type ActiveTeam, isActive, normalEmail, type Operation } from './active-team.ts';
import { hashPassword } from './passwords.ts';
import { io, refuse } from './refusals.ts';
import type { TeamSessions } from './sessions.ts';
import type { StoredInvite, StoredMember, StoredTeam } from './team-file.ts';

const INVITE_MS = 7 * 86_400_000;
const PERMANENT = '9999-12-31T23:59:59.000Z';
/** The owner among them. */
const PEOPLE = 3;

const publicInvite = ({ tokenHash: _, ...invite }: StoredInvite): TeamInvite => invite;

export interface MadeInvite extends TeamInvite {
  /** Only its hash is kept: it is told now or never. */
  readonly token: string;
}

/** The ways into the team. */
export class TeamInvitations {
  readonly #team: ActiveTeam;
  readonly #sessions: TeamSessions;
  readonly #deviceLimit: number | null;

  /** `deviceLimit`: how many devices join beside the owner; null where people join. */
  constructor(team: ActiveTeam, sessions: TeamSessions, deviceLimit: number | null) {
    this.#team = team;
    this.#sessions = sessions;
    this.#deviceLimit = deviceLimit;
  }

  list(): TeamInvite[] {
    return this.#team.current?.invites.map(publicInvite) ?? [];
  }

  create({ role, email, permanent: isPermanent }: TeamInviteRequest, lifetimeMs: number = INVITE_MS): Operation<MadeInvite> {
    return this.#team.change((team) => {
      const address = normalEmail(email);
      const permanent = isPermanent === true;
      if (permanent && address !== null) throw refuse('invalid', 'error.team.permanentInviteEmail');
      const now = this.#team.now();
      const open = team.invites.filter(
        (one) => one.permanent === permanent && one.usedAt === null && isActive(one.expiresAt, now),
      );
      const limit = permanent ? INPUT_LIMITS.maxPermanentInvites : INPUT_LIMITS.activeInvites;
      if (open.length >= limit) {
        throw refuse('conflict', permanent ? 'error.team.permanentInviteLimit' : 'error.team.activeInviteLimit', { limit });
      }
      const token = randomToken();
      const invite: StoredInvite = {
        id: randomUUID(),
        tokenHash: hashToken(token),
        role,
        expiresAt: permanent ? PERMANENT : new Date(now + lifetimeMs).toISOString(),
        usedAt: null,
        email: address,
        permanent,
        useCount: 0,
      };
      return [
        { ...team, invites: [...team.invites, invite] },
        { ...publicInvite(invite), token },
      ];
    });
  }

  revoke(inviteId: string): Operation {
    return this.#team.change((team) => [{ ...team, invites: team.invites.filter(({ id }) => id !== inviteId) }, undefined]);
  }

  terms(token: string): InvitationTerms {
    const { role, expiresAt, email, permanent } = this.#usable(this.#team.required, token);
    return { role, expiresAt, emailBound: email !== null, permanent };
  }

  #usable(team: StoredTeam, token: string): StoredInvite {
    const hash = hashToken(token);
    const invite = team.invites.find(({ tokenHash }) => safeHashEqual(tokenHash, hash));
    if (!invite || invite.usedAt !== null || !isActive(invite.expiresAt, this.#team.now())) {
      throw refuse('invalid', 'error.team.inviteInvalid');
    }
    return invite;
  }

  #admitting(team: StoredTeam, { username, inviteToken }: JoinRequest): StoredInvite {
    if (team.members.some((one) => one.username === username)) throw refuse('conflict', 'error.team.usernameTaken');
    const invite = this.#usable(team, inviteToken);
    if (invite.email !== null) throw refuse('invalid', 'error.team.inviteRequiresAccount');
    if (team.members.length < (this.#deviceLimit === null ? PEOPLE : this.#deviceLimit + 1)) return invite;
    throw this.#deviceLimit === null
      ? refuse('conflict', 'error.team.memberLimit', { limit: PEOPLE })
      : refuse('conflict', 'error.team.deviceLimit', { limit: this.#deviceLimit });
  }

  /** A new member, who signs in with this name and password from now on. */
  accept(request: JoinRequest): Operation<JoinResult> {
    return Effect.gen({ self: this }, function* () {
      // Before the costly hash, and again with the write.
      yield* io(async () => this.#admitting(this.#team.required, request));
      const password = yield* io(() => hashPassword(request.password));
      return yield* this.#team.change((team) => {
        const invite = this.#admitting(team, request);
        const createdAt = new Date(this.#team.now()).toISOString();
        const used = { ...invite, useCount: invite.useCount + 1, usedAt: invite.permanent ? null : createdAt };
        const member: StoredMember = {
          id: randomUUID(),
          username: request.username,
          email: null,
          name: null,
          avatarUrl: null,
          role: invite.role,
          disabled: false,
          createdAt,
          password,
        };
        const invites = team.invites.map((one) => (one === invite ? used : one));
        return this.#sessions.opened({ ...team, invites, members: [...team.members, member] }, member);
      });
    });
  }
}
