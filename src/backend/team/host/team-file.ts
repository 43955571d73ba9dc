/** The hosts that this installation keeps, one for each account that used it. The file is written whole, by one writer. */
import { readFile } from 'node:fs/promises';
import {
  anyText,
  boolean,
  count,
  type Decoder,
  decoder,
  integer,
  list,
  literal,
  nullable,
  oneOf,
  optional,
  type Rule,
  record,
  type TypeOf,
} from '@tevu/contracts/decoder-kit';
import { isDynamicRecord } from '@tevu/contracts/runtime-values';
import { TEAM_ROLES } from '@tevu/contracts/team-members';
import { errorCode } from '@tevu/contracts/user-errors';
import { Effect, Semaphore } from 'effect';
import { isMissingFileError, setAsideDamagedFile, writeJsonFileAtomically } from '../../core/atomic-files.ts';
import { createTevuLogger } from '../../core/logger.ts';
import { storedPassword } from './passwords.ts';
import { io, rewrap, TeamStoreFailed } from './refusals.ts';

const logger = createTevuLogger('team-store');

const member = record({
  id: anyText,
  /** The account to which the member is bound. */
  accountId: optional(anyText),
  username: anyText,
  email: nullable(anyText),
  name: nullable(anyText),
  avatarUrl: nullable(anyText),
  role: oneOf(TEAM_ROLES),
  disabled: boolean,
  createdAt: anyText,
  /** Only for those who sign in with a name and a password. */
  password: optional(storedPassword),
});
export interface StoredMember extends TypeOf<typeof member> {}

const invite = record({
  id: anyText,
  tokenHash: anyText,
  role: oneOf(['admin', 'member']),
  expiresAt: anyText,
  usedAt: nullable(anyText),
  email: nullable(anyText),
  permanent: boolean,
  useCount: count,
});
export interface StoredInvite extends TypeOf<typeof invite> {}

const session = record({ id: anyText, memberId: anyText, tokenHash: anyText, expiresAt: anyText, createdAt: anyText });
export interface StoredSession extends TypeOf<typeof session> {}

const team = record({
  version: literal(1),
  serverId: anyText,
  centralHostId: optional(anyText),
  serverName: anyText,
  enabledOnLaunch: boolean,
  publicKey: anyText,
  /** Sealed. */
  privateKey: anyText,
  members: list<StoredMember>(member),
  invites: list<StoredInvite>(invite),
  sessions: list<StoredSession>(session),
  serverLogo: optional(record({ version: anyText, mimeType: oneOf(['image/png', 'image/jpeg', 'image/webp']) })),
  /** Direct codes and tunnels name it, so the host keeps its first one. */
  port: optional(integer(1, 65_535)),
});
export interface StoredTeam extends TypeOf<typeof team> {}

const file = record({ version: literal(2), activeAccountId: nullable(anyText), hosts: list(team as Rule<StoredTeam>) });
export interface StoredTeamFile extends TypeOf<typeof file> {}
const decodeFile: Decoder<StoredTeamFile> = decoder<StoredTeamFile>(file, 'Invalid team file.');

class NewerFile extends Error {}

const EMPTY: StoredTeamFile = { version: 2, activeAccountId: null, hosts: [] };

const read = async (path: string): Promise<StoredTeamFile | 'damaged'> => {
  try {
    const value: unknown = JSON.parse(await readFile(path, 'utf8'));
    // Writing it would lose what a newer build keeps there.
    if (isDynamicRecord(value) && typeof value.version === 'number' && value.version > EMPTY.version) {
      throw new NewerFile('The team file belongs to a newer build.');
    }
    return decodeFile(value);
  } catch (failure) {
    if (isMissingFileError(failure)) return EMPTY;
    if (failure instanceof NewerFile || errorCode(failure) !== null) throw failure;
    return 'damaged';
  }
};

export class TeamFile {
  readonly #path: string;
  readonly #writes = Semaphore.makeUnsafe(1);
  #content: StoredTeamFile | null = null;

  constructor(path: string) {
    this.#path = path;
  }

  get content(): StoredTeamFile {
    return this.#content ?? EMPTY;
  }

  /** A damaged file is kept beside the new one. */
  load(): Effect.Effect<void, TeamStoreFailed> {
    const path = this.#path;
    return Effect.gen({ self: this }, function* () {
      const found = yield* io(() => read(path));
      if (found === 'damaged') {
        const aside = yield* rewrap(setAsideDamagedFile(path));
        logger.error('The team file is damaged and was set aside.', { aside });
      }
      this.#content = found === 'damaged' ? EMPTY : found;
    });
  }

  /** Changes follow one another, and are seen only once they are on the disk. A throw of `edit` changes nothing. */
  change<Answer>(edit: (content: StoredTeamFile) => readonly [StoredTeamFile, Answer]): Effect.Effect<Answer, TeamStoreFailed> {
    const write = Effect.suspend(() => {
      if (this.#content === null) return Effect.fail(new TeamStoreFailed({ cause: new Error('The team file was not read.') }));
      const before = this.#content;
      const edited = Effect.try({ try: () => edit(before), catch: (cause) => new TeamStoreFailed({ cause }) });
      return Effect.flatMap(edited, ([content, answer]) =>
        content === before
          ? Effect.succeed(answer)
          : Effect.map(rewrap(writeJsonFileAtomically(this.#path, content, { createDirectory: true })), () => {
              this.#content = content;
              return answer;
            }),
      );
    });
    return this.#writes.withPermit(Effect.uninterruptible(write));
  }
}
