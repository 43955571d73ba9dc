/** Who uses the application when it runs without an account service: a profile in one file on this computer. */
import { randomUUID } from 'node:crypto';
import { decodeRecord, matching, nullable, oneOf, REFUSED, record, type TypeOf } from '@tevu/contracts/decoder-kit';
import { isString } from '@tevu/contracts/runtime-values';
import { Effect, Semaphore } from 'effect';
import { isMissing, PreferenceFileFailure, readPreferenceFile, writePreferenceFile } from '../core/preference-file.ts';
import { AVATAR_MIME_TYPES, type AvatarImage, isValidAvatarImage } from './avatar-image.ts';

/** Marks the local account: no mail ever reaches this domain. */
export const LOCAL_ACCOUNT_EMAIL = 'local@tevu.invalid';
const DEFAULT_NAME = 'You';

const avatar = nullable(record({ mimeType: oneOf(AVATAR_MIME_TYPES), base64: matching(/^[A-Za-z0-9+/]+={0,2}$/) }));

interface LocalAccount {
  readonly version: 1;
  readonly id: string;
  readonly name: string | null;
  readonly avatar: TypeOf<typeof avatar>;
}

export interface LocalAccountUser {
  readonly id: string;
  readonly email: string;
  readonly name: string | null;
  readonly avatarUrl: string | null;
  readonly localOnly: true;
}

/** A bad name or picture costs only itself; an account without its id is none. */
export const decodeStoredLocalAccount = (value: unknown): LocalAccount => {
  const file = decodeRecord(value, 'local account file');
  if (file.version !== 1 || !isString(file.id) || file.id === '') throw new Error('Invalid local account file.');
  const picture = avatar.read(file.avatar);
  return {
    version: 1,
    id: file.id,
    name: isString(file.name) ? file.name : null,
    avatar: picture === REFUSED ? null : picture,
  };
};

const userOf = ({ id, name, avatar: picture }: LocalAccount): LocalAccountUser => ({
  id,
  email: LOCAL_ACCOUNT_EMAIL,
  name,
  avatarUrl: picture && `data:${picture.mimeType};base64,${picture.base64}`,
  localOnly: true,
});

export class LocalAccountManager {
  readonly #path: string;
  readonly #permit = Semaphore.makeUnsafe(1);
  #account: LocalAccount | null = null;

  constructor(path: string) {
    this.#path = path;
  }

  /** The user of this computer; the first start makes one. A damaged file fails and is never replaced. */
  load() {
    return this.#change((account) => account).pipe(Effect.withSpan('LocalAccount.load'));
  }

  updateName(name: string) {
    return this.#change((account) => ({ ...account, name: name.trim() || null })).pipe(
      Effect.withSpan('LocalAccount.updateName'),
    );
  }

  /** Without a picture the avatar goes. */
  updateAvatar(image: AvatarImage | null) {
    if (image && !isValidAvatarImage(image.mimeType, image.bytes)) {
      const cause = new Error('The avatar must be a PNG, JPEG or WebP image of 512 KB or less.');
      return Effect.fail(new PreferenceFileFailure({ cause }));
    }
    const picture = image && { mimeType: image.mimeType, base64: Buffer.from(image.bytes).toString('base64') };
    return this.#change((account) => ({ ...account, avatar: picture })).pipe(Effect.withSpan('LocalAccount.updateAvatar'));
  }

  #change(change: (account: LocalAccount) => LocalAccount): Effect.Effect<LocalAccountUser, PreferenceFileFailure> {
    const step = Effect.gen({ self: this }, function* () {
      const account = this.#account ?? (yield* this.#readOrCreate());
      this.#account = account;
      const next = change(account);
      if (next !== account) yield* this.#write(next);
      return userOf(next);
    });
    return this.#permit.withPermit(Effect.uninterruptible(step));
  }

  #readOrCreate() {
    const fresh = Effect.suspend(() => this.#write({ version: 1, id: randomUUID(), name: DEFAULT_NAME, avatar: null }));
    return readPreferenceFile(this.#path, decodeStoredLocalAccount).pipe(Effect.catchIf(isMissing, () => fresh));
  }

  #write(account: LocalAccount) {
    const write = writePreferenceFile(this.#path, account, { createDirectory: true });
    return Effect.map(write, () => {
      this.#account = account;
      return account;
    });
  }
}
