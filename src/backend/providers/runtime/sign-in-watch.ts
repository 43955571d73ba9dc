import { stat } from 'node:fs/promises';
import type { SharedProvider } from './shared-provider.ts';

/** Differs whenever the file does; a missing file has a version too. */
const versionFor = async ({ driver }: SharedProvider): Promise<string> => {
  const path = driver.signInFile?.();
  const stats = path === undefined ? null : await stat(path).catch(() => null);
  return stats ? [stats.mtimeMs, stats.size, stats.ino].join() : '';
};

/**
 * Notices that somebody signed in outside of the application: only a provider that waits for a sign-in is watched, because its
 * program writes the same file whenever it renews a sign-in.
 */
export class SignInWatch {
  readonly #providers: readonly SharedProvider[];
  readonly #pollMs: number;
  readonly #signedIn: (provider: SharedProvider) => void;
  readonly #seen = new Map<SharedProvider, string>();
  #poll: NodeJS.Timeout | null = null;

  constructor(providers: readonly SharedProvider[], pollMs: number, signedIn: (provider: SharedProvider) => void) {
    this.#providers = providers;
    this.#pollMs = pollMs;
    this.#signedIn = signedIn;
  }

  /** Before the first program starts: a sign-in that comes while one starts is then noticed as well. */
  async begin(): Promise<void> {
    for (const provider of this.#providers) this.#seen.set(provider, await versionFor(provider));
  }

  /** After every change of a provider. */
  update(): void {
    const isNeeded = this.#waiting.length > 0;
    if (!isNeeded) this.stop();
    else this.#poll ??= setInterval(() => void this.#look(), this.#pollMs).unref();
  }

  stop(): void {
    if (this.#poll) clearInterval(this.#poll);
    this.#poll = null;
  }

  get #waiting(): SharedProvider[] {
    return this.#providers.filter(({ driver, row }) => driver.signInFile && row.state === 'sign-in-required');
  }

  async #look(): Promise<void> {
    for (const provider of this.#waiting) {
      const version = await versionFor(provider);
      if (provider.isChanging || version === this.#seen.get(provider)) continue;
      this.#seen.set(provider, version);
      this.#signedIn(provider);
    }
  }
}
