import { join } from 'node:path';
import type { CentralAuthUser } from '@tevu/contracts/central-auth';
import type { SecretCipher } from '../../core/sealed-secrets.ts';
import { ActiveTeam, type Operation } from './active-team.ts';
import { HostIdentity } from './host-identity.ts';
import { TeamInvitations } from './invitations.ts';
import { TeamMembers } from './members.ts';
import { TeamSessions } from './sessions.ts';
import { type StoredTeam, TeamFile } from './team-file.ts';

export interface TeamStoreOptions {
  readonly folder: string;
  readonly cipher: SecretCipher;
  /** How many devices may be paired beside the owner. Null: people join, not devices. */
  readonly deviceLimit: number | null;
  readonly now?: () => number;
}

/**
 * The team that this installation hosts, kept in one file. Reads answer from memory what is true now, and a change is on the disk
 * before anybody sees it.
 */
export class TeamStore {
  readonly identity: HostIdentity;
  readonly members: TeamMembers;
  readonly invitations: TeamInvitations;
  readonly sessions: TeamSessions;
  readonly #file: TeamFile;
  readonly #team: ActiveTeam;

  constructor({ folder, cipher, deviceLimit, now = Date.now }: TeamStoreOptions) {
    this.#file = new TeamFile(join(folder, 'team.json'));
    this.#team = new ActiveTeam(this.#file, now);
    this.identity = new HostIdentity(this.#team, cipher, join(folder, 'team-logos'));
    this.sessions = new TeamSessions(this.#team);
    this.members = new TeamMembers(this.#team, this.sessions);
    this.invitations = new TeamInvitations(this.#team, this.sessions, deviceLimit);
  }

  /** Comes before everything else. */
  load(): Operation {
    return this.#file.load();
  }

  /** The person's host becomes the active one; without one there is none until it is created. Null: that of nobody. */
  activate(account: CentralAuthUser | null): Operation {
    return this.#team.activate(account);
  }
  syncAccount(account: CentralAuthUser): Operation<boolean> {
    return this.#team.syncAccount(account);
  }

  /** Told after every change of the team. */
  subscribe(listener: () => void): () => void {
    return this.#team.subscribe(listener);
  }

  /** The port under which members know the host. */
  get port(): number | null {
    return this.#team.current?.port ?? null;
  }

  keepSettings(settings: Partial<Pick<StoredTeam, 'port' | 'enabledOnLaunch'>>): Operation {
    return this.#team.change((team) => {
      const isSame = Object.entries(settings).every(([key, value]) => team[key as keyof StoredTeam] === value);
      return [isSame ? team : { ...team, ...settings }, undefined];
    });
  }
}
