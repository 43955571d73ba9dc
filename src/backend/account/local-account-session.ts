import type { CentralAuthState } from '@tevu/contracts/central-auth';
import { Effect } from 'effect';
import type { PreferenceFileFailure } from '../core/preference-file.ts';
import type { AvatarImage } from './avatar-image.ts';
import type { LocalAccountManager, LocalAccountUser } from './local-account.ts';

/** The sign-in of an installation without an account service: its one user is always there. */
export class LocalAccountSession {
  readonly #account: LocalAccountManager;
  readonly #listeners = new Set<(state: CentralAuthState) => void>();

  constructor(account: LocalAccountManager) {
    this.#account = account;
  }

  state() {
    return Effect.map(this.#account.load(), (user): CentralAuthState => ({ status: 'signed_in', user }));
  }

  updateName(name: string) {
    return this.#announced(this.#account.updateName(name));
  }

  updateAvatar(image: AvatarImage | null) {
    return this.#announced(this.#account.updateAvatar(image));
  }

  subscribe(listener: (state: CentralAuthState) => void): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  #announced(change: Effect.Effect<LocalAccountUser, PreferenceFileFailure>) {
    return Effect.map(change, (user) => {
      const state: CentralAuthState = { status: 'signed_in', user };
      for (const listener of this.#listeners) listener(state);
      return state;
    });
  }
}
