import type { CentralAuthUser } from '@tevu/contracts/central-auth';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { Effect } from 'effect';
import { refuse, type TeamStoreFailed } from './refusals.ts';
import type { StoredMember, StoredTeam, StoredTeamFile, TeamFile } from './team-file.ts';

export type Operation<Value = void> = Effect.Effect<Value, TeamStoreFailed>;
/** The changed team with what the caller learns of it. The same team: nothing changed. */
export type TeamEdit<Answer> = (team: StoredTeam) => readonly [StoredTeam, Answer];

export const isActive = (expiresAt: string, now: number): boolean => Date.parse(expiresAt) > now;
export const normalEmail = (email: string | null | undefined): string | null => email?.trim().toLowerCase() || null;
/** The address of a local account leads nowhere, and would match that of every other one. */
const emailOf = (account: CentralAuthUser): string | null => (account.localOnly ? null : normalEmail(account.email));
const webAddressOf = (address: string | null): string | null =>
  address !== null && address.length <= INPUT_LIMITS.avatarUrl && /^https?:$/.test(URL.parse(address)?.protocol ?? '')
    ? new URL(address).href
    : null;

/** What a member takes over from their account. */
export const profileOf = (account: CentralAuthUser) => {
  const email = emailOf(account);
  return {
    accountId: account.id,
    email,
    username: email ?? account.id,
    name: account.name?.trim().slice(0, INPUT_LIMITS.accountName) || null,
    avatarUrl: webAddressOf(account.avatarUrl),
  };
};

const withProfile = (team: StoredTeam, account: CentralAuthUser, member: StoredMember | undefined): StoredTeam => {
  if (!member) return team;
  const profile = profileOf(account);
  const isSame = Object.entries(profile).every(([key, value]) => member[key as keyof StoredMember] === value);
  return isSame ? team : { ...team, members: team.members.map((one) => (one === member ? { ...member, ...profile } : one)) };
};

export const ownerOf = ({ members }: StoredTeam): StoredMember | undefined => members.find(({ role }) => role === 'owner');

/** Of the hosts that this installation keeps, the one that is the person's now. */
export class ActiveTeam {
  readonly now: () => number;
  readonly #file: TeamFile;
  readonly #listeners = new Set<() => void>();
  #serverId: string | null = null;

  constructor(file: TeamFile, now: () => number) {
    this.#file = file;
    this.now = now;
  }

  get current(): StoredTeam | null {
    return this.#file.content.hosts.find(({ serverId }) => serverId === this.#serverId) ?? null;
  }

  get required(): StoredTeam {
    if (this.current === null) throw refuse('missing', 'error.team.notConfigured');
    return this.current;
  }

  /** Told after every change that is on the disk. */
  subscribe(listener: () => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /** Refused when meanwhile another host has taken the place of the one for which it began. */
  change<Answer>(edit: TeamEdit<Answer>): Operation<Answer> {
    return Effect.suspend(() => {
      const startedFor = this.#serverId;
      const changed = this.#file.change((content) => {
        if (startedFor !== this.#serverId) throw refuse('conflict', 'error.team.serverNotActive');
        const team = this.required;
        const [next, answer] = edit(team);
        return [next === team ? content : withHost(content, team, next), answer];
      });
      return Effect.tap(changed, () => Effect.sync(() => this.#tell()));
    });
  }

  #tell(): void {
    for (const listener of this.#listeners) listener();
  }

  add(create: () => StoredTeam): Operation {
    const added = this.#file.change((content) => {
      if (this.current !== null) throw refuse('conflict', 'error.team.alreadyConfigured');
      const team = create();
      return [{ ...content, hosts: [...content.hosts, team] }, team.serverId];
    });
    return Effect.map(added, (serverId) => this.#show(serverId));
  }

  /** The host of an account; else one that belongs to nobody yet. */
  activate(account: CentralAuthUser | null): Operation {
    this.#serverId = null;
    if (account === null) {
      const own = this.#file.content.hosts.find((host) => ownerOf(host)?.accountId === undefined);
      return Effect.sync(() => this.#show(own?.serverId ?? null));
    }
    const email = emailOf(account);
    const found = this.#file.change((content) => {
      const owned = (fits: (owner: StoredMember) => boolean) =>
        content.hosts.find((host) => {
          const owner = ownerOf(host);
          return owner !== undefined && fits(owner);
        });
      const host =
        owned(({ accountId }) => accountId === account.id) ??
        owned((owner) => owner.accountId === undefined && email !== null && normalEmail(owner.email) === email) ??
        owned((owner) => owner.accountId === undefined && owner.email === null);
      // TODO(account): the host of the local account goes to the first other account that signs in.
      const next = host && this.#withoutExpired(withProfile(host, account, ownerOf(host)));
      const active = { ...content, activeAccountId: account.id };
      return [host && next ? withHost(active, host, next) : active, host?.serverId ?? null];
    });
    return Effect.map(found, (serverId) => this.#show(serverId));
  }

  /** The person's new name is that of the member too. Answers whether anything changed. */
  syncAccount(account: CentralAuthUser): Operation<boolean> {
    return this.change((team) => {
      const next = withProfile(
        team,
        account,
        team.members.find(({ accountId }) => accountId === account.id),
      );
      return [next, next !== team];
    });
  }

  #show(serverId: string | null): void {
    this.#serverId = serverId;
    this.#tell();
  }

  #withoutExpired(team: StoredTeam): StoredTeam {
    const now = this.now();
    const sessions = team.sessions.filter(({ expiresAt }) => isActive(expiresAt, now));
    const invites = team.invites.filter(({ expiresAt, usedAt }) => usedAt === null && isActive(expiresAt, now));
    return { ...team, sessions, invites };
  }
}

const withHost = (content: StoredTeamFile, host: StoredTeam, next: StoredTeam): StoredTeamFile => ({
  ...content,
  hosts: content.hosts.map((one) => (one === host ? next : one)),
});
