import { sourceText } from '@tevu/i18n/source-text';
import { HttpError } from './http-error.ts';

const AT_ONCE = 2;
const WAITING = 16;

/**
 * Comparing a password is costly on purpose. Only a few run side by side, so that no program of this computer can keep the host
 * from its work by asking for many.
 */
// TODO(webrtc): count the attempts of members that come through the account service, each by its own session.
export class SignIns {
  #running = 0;
  readonly #waiting: (() => void)[] = [];

  async run<Value>(signIn: () => Promise<Value>): Promise<Value> {
    if (this.#running >= AT_ONCE) {
      if (this.#waiting.length >= WAITING) throw new HttpError(429, sourceText('error.team.tooManySignInAttempts'));
      // Whoever ends hands its place on.
      await new Promise<void>((resolve) => this.#waiting.push(resolve));
    } else this.#running += 1;
    try {
      return await signIn();
    } finally {
      const next = this.#waiting.shift();
      if (next) next();
      else this.#running -= 1;
    }
  }
}
