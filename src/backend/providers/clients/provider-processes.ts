import type { ChildProcessWithoutNullStreams } from 'node:child_process';
import type { ProviderId } from '@tevu/contracts/agents';
import { Effect } from 'effect';
import { endProcessTree } from '../../core/processes/child-process.ts';
import type { LeftOverPrograms } from './left-over-programs.ts';

/** The agent programs that run, whoever started them: to measure them, and so that none outlives the application. */
export class ProviderProcesses {
  readonly #leftOver: LeftOverPrograms | undefined;
  readonly #running = new Map<ChildProcessWithoutNullStreams, ProviderId>();
  readonly #ending = new Map<ChildProcessWithoutNullStreams, Promise<void>>();
  readonly #providers = new WeakMap<ChildProcessWithoutNullStreams, ProviderId>();

  constructor(leftOver?: LeftOverPrograms) {
    this.#leftOver = leftOver;
  }

  /** Before anything else happens to the child. */
  register(provider: ProviderId, child: ChildProcessWithoutNullStreams): void {
    if (child.pid === undefined) return;
    const note = (): void => this.#leftOver?.remember(() => [...this.running.keys()]);
    this.#running.set(child, provider);
    this.#providers.set(child, provider);
    child.once('exit', () => {
      this.#running.delete(child);
      note();
    });
    note();
  }

  /** By process id. */
  get running(): ReadonlyMap<number, ProviderId> {
    return new Map([...this.#running].map(([{ pid = 0 }, provider]) => [pid, provider]));
  }

  /** Ends a program with everything that it started, also when it ended by itself. It goes on when nobody waits for it. */
  end(child: ChildProcessWithoutNullStreams): Promise<void> {
    const known = this.#ending.get(child);
    if (known) return known;
    const ending = Effect.runPromise(endProcessTree(child)).finally(() => this.#ending.delete(child));
    this.#ending.set(child, ending);
    return ending;
  }

  /** Resolves when nothing is left of the provider's programs that are being ended. Until then they hold their sessions. */
  async ended(provider: ProviderId): Promise<void> {
    await Promise.all([...this.#ending].flatMap(([child, ending]) => (this.#providers.get(child) === provider ? [ending] : [])));
  }

  /** At the end of the application, when all clients were stopped. */
  async endAll(): Promise<void> {
    await Promise.all([...this.#running.keys(), ...this.#ending.keys()].map((child) => this.end(child)));
  }
}
