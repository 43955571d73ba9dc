import { randomUUID } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { CentralAuthUser } from '@tevu/contracts/central-auth';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import { identityChallenge, type TeamIdentity } from '@tevu/contracts/team-identity';
import { Effect } from 'effect';
import { type AvatarImage, isValidAvatarImage } from '../../account/avatar-image.ts';
import { writeFileAtomically } from '../../core/atomic-files.ts';
import type { SecretCipher } from '../../core/sealed-secrets.ts';
import { createHostKeys, hostFingerprint, hostIdForKey, signText } from '../host-keys.ts';
import { type ActiveTeam, type Operation, profileOf } from './active-team.ts';
import { hashPassword } from './passwords.ts';
import { io, refuse, rewrap } from './refusals.ts';
import type { StoredTeam } from './team-file.ts';

export interface NewHost {
  readonly serverName: string;
  readonly owner:
    | { readonly account: CentralAuthUser }
    /** For a host without an account. The first account that is activated there takes it over. */
    | { readonly username: string; readonly password: string };
}
export interface HostIdentityChange {
  readonly serverName?: string;
  /** Null takes it away. */
  readonly logo?: AvatarImage | null;
}

/** What an address can be made of, in any script. */
const lettersOf = (name: string): string => name.replace(/[^\p{L}\p{N}]+/gu, '');

export const checkedServerName = (given: string): string => {
  const name = given.trim();
  const { serverName: max, serverNameMin: min } = INPUT_LIMITS;
  if (name.length < min || name.length > max) throw refuse('invalid', 'error.team.serverNameLength', { min, max });
  if (lettersOf(name).length < min) throw refuse('invalid', 'error.team.serverNameHostname');
  return name;
};

const identityOf = ({ serverId, serverName, publicKey, enabledOnLaunch, serverLogo }: StoredTeam): TeamIdentity => {
  const fingerprint = hostFingerprint(publicKey);
  return { serverId, serverName, fingerprint, publicKey, enabledOnLaunch, logoVersion: serverLogo?.version ?? null };
};

/** Who this host is towards others: its key, its name and its logo. */
export class HostIdentity {
  readonly #team: ActiveTeam;
  readonly #cipher: SecretCipher;
  readonly #logoFolder: string;
  /** Asked for with every event, and it takes a while to read the key. */
  #known: { readonly team: StoredTeam; readonly identity: TeamIdentity } | null = null;

  constructor(team: ActiveTeam, cipher: SecretCipher, logoFolder: string) {
    this.#team = team;
    this.#cipher = cipher;
    this.#logoFolder = logoFolder;
  }

  get current(): TeamIdentity | null {
    const team = this.#team.current;
    if (team === null) return null;
    if (this.#known?.team !== team) this.#known = { team, identity: identityOf(team) };
    return this.#known.identity;
  }

  create({ serverName, owner }: NewHost): Operation<TeamIdentity> {
    return Effect.gen({ self: this }, function* () {
      const name = yield* io(async () => checkedServerName(serverName));
      const profile =
        'account' in owner
          ? profileOf(owner.account)
          : {
              username: owner.username,
              email: null,
              name: null,
              avatarUrl: null,
              password: yield* io(() => hashPassword(owner.password)),
            };
      yield* this.#team.add(() => {
        const { publicKey, privateKey } = createHostKeys();
        const serverId = hostIdForKey(publicKey);
        const createdAt = new Date(this.#team.now()).toISOString();
        return {
          version: 1,
          serverId,
          centralHostId: serverId,
          serverName: name,
          enabledOnLaunch: false,
          publicKey,
          privateKey: Buffer.from(this.#cipher.encrypt(privateKey)).toString('base64'),
          members: [{ id: randomUUID(), ...profile, role: 'owner', disabled: false, createdAt }],
          invites: [],
          sessions: [],
        };
      });
      return this.current!;
    });
  }

  /** Proves that this host holds its key now. Null: there is no host, or the challenge is none that it may sign. */
  proof(challenge: string): TeamIdentity | null {
    const { current } = this;
    return current === null || !identityChallenge.is(challenge)
      ? null
      : { ...current, challenge, signature: this.#sign(challenge) };
  }

  /** States towards an account that it owns this host. */
  ownershipProof(accountId: string): string {
    const { serverId, centralHostId = serverId } = this.#team.required;
    // A list, so that no challenge of a stranger can ever read the same.
    return this.#sign(JSON.stringify(['tevu-host-ownership-v1', centralHostId, accountId]));
  }

  #sign(text: string): string {
    return signText(this.#cipher.decrypt(Buffer.from(this.#team.required.privateKey, 'base64')), text);
  }

  update({ serverName, logo }: HostIdentityChange): Operation<TeamIdentity> {
    return Effect.gen({ self: this }, function* () {
      const name = serverName === undefined ? undefined : yield* io(async () => checkedServerName(serverName));
      const before = this.#team.current?.serverLogo;
      const written = logo ? yield* this.#writeLogo(logo) : undefined;
      const changed = this.#team.change((team) => {
        const { serverLogo, ...rest } = team;
        const shown = logo === undefined ? serverLogo : written;
        return [{ ...rest, serverName: name ?? team.serverName, ...(shown && { serverLogo: shown }) }, undefined];
      });
      yield* Effect.tapError(changed, () => (written ? this.#removeLogo(written.version) : Effect.void));
      if (logo !== undefined && before) yield* this.#removeLogo(before.version);
      return this.current!;
    });
  }

  /** Null for any version but the current one. */
  logoFile(version: string): { readonly path: string; readonly mimeType: string } | null {
    const logo = this.#team.current?.serverLogo;
    return logo?.version === version ? { path: join(this.#logoFolder, version), mimeType: logo.mimeType } : null;
  }

  #writeLogo({ mimeType, bytes }: AvatarImage): Operation<NonNullable<StoredTeam['serverLogo']>> {
    const version = randomUUID();
    const checked = io(async () => {
      if (!isValidAvatarImage(mimeType, bytes)) throw refuse('invalid', 'error.team.logoInvalid');
    });
    const write = rewrap(writeFileAtomically(join(this.#logoFolder, version), bytes, { createDirectory: true }));
    return Effect.as(Effect.andThen(checked, write), { version, mimeType });
  }

  #removeLogo(version: string): Effect.Effect<void> {
    return Effect.promise(() => rm(join(this.#logoFolder, version), { force: true }).catch(() => {}));
  }
}
