import type { ProviderId } from '@tevu/contracts/agents';
import { Effect } from 'effect';

const LIMIT = 3;

interface ProfileClient {
  readonly provider: ProviderId;
  stop(): Effect.Effect<unknown, unknown>;
}

/** Agent programs that write one text each, outside of every chat: profiles, side questions, steps of workflows. */
export class ProfileClients<Client extends ProfileClient> {
  readonly #running = new Map<Client, { isCancelled: boolean }>();

  /** Ask again after every wait. */
  get busy(): boolean {
    return this.#running.size >= LIMIT;
  }

  /** Whether there is room for what nobody waits for: one place always stays free for a person. */
  get hasSpare(): boolean {
    return this.#running.size < LIMIT - 1;
  }

  usesProvider(provider: ProviderId): boolean {
    return [...this.#running.keys()].some((client) => client.provider === provider);
  }

  /** Keeps the client on the list until its text is there, or not. */
  run<Value, Failure>(
    client: Client,
    generate: (isCancelled: () => boolean) => Effect.Effect<Value, Failure>,
  ): Effect.Effect<Value, Failure> {
    return Effect.suspend(() => {
      const state = { isCancelled: false };
      this.#running.set(client, state);
      return Effect.ensuring(
        Effect.suspend(() => generate(() => state.isCancelled)),
        Effect.sync(() => this.#running.delete(client)),
      );
    });
  }

  /** A custom endpoint is on its way out: nothing may go on using it. */
  stopOpenCode(): Effect.Effect<void> {
    return Effect.suspend(() => {
      const clients = [...this.#running].filter(([client]) => client.provider === 'opencode');
      for (const [, state] of clients) state.isCancelled = true;
      return Effect.forEach(clients, ([client]) => Effect.ignore(client.stop()), { concurrency: 'unbounded', discard: true });
    });
  }

  /** Hands the running clients over to whoever stops them at the end. */
  release(): Client[] {
    const clients = [...this.#running.keys()];
    this.#running.clear();
    return clients;
  }
}
