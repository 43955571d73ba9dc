import { Effect } from 'effect';
import { createTevuLogger } from '../../core/logger.ts';
import type { AgentProviderClient } from '../../providers/clients/contract.ts';

const logger = createTevuLogger('threads');

const IDLE_MS = 10 * 60_000;

interface Ports {
  /** held: ask again later. idle: it can be let go. over: its chat has another one. gone: another client has it. */
  readonly stateOf: (externalThreadId: string, client: AgentProviderClient) => 'held' | 'idle' | 'over' | 'gone';
  /** The next turn resumes it. */
  readonly unload: (externalThreadId: string) => void;
}

/**
 * Tells Codex which sessions it need not keep in memory: those that a chat uses no more, and those that nobody used for a while.
 * Codex unloads them when nothing happens in them either.
 */
export class IdleSessions {
  readonly #ports: Ports;
  readonly #waiting = new Map<string, { readonly client: AgentProviderClient; readonly timer: NodeJS.Timeout }>();

  constructor(ports: Ports) {
    this.#ports = ports;
  }

  busy(externalThreadId: string): void {
    clearTimeout(this.#waiting.get(externalThreadId)?.timer);
    this.#waiting.delete(externalThreadId);
  }

  idle(externalThreadId: string, client: AgentProviderClient, forMs = IDLE_MS): void {
    this.busy(externalThreadId);
    if (client.provider !== 'codex') return;
    const timer = setTimeout(() => this.#look(externalThreadId, client), forMs).unref();
    this.#waiting.set(externalThreadId, { client, timer });
  }

  /** Its chat has another session now, or none. What the old one left at work may end first. */
  over(externalThreadId: string, client: AgentProviderClient): void {
    this.idle(externalThreadId, client, 0);
  }

  clientStopped(client: AgentProviderClient): void {
    for (const [id, waiting] of this.#waiting) if (waiting.client === client) this.busy(id);
  }

  dispose(): void {
    for (const id of this.#waiting.keys()) this.busy(id);
  }

  #look(externalThreadId: string, client: AgentProviderClient): void {
    this.#waiting.delete(externalThreadId);
    const state = this.#ports.stateOf(externalThreadId, client);
    if (state === 'held') this.idle(externalThreadId, client);
    if (state === 'held' || state === 'gone' || !client.running) return;
    if (state === 'idle') this.#ports.unload(externalThreadId);
    const released = client.request('thread/unsubscribe', { threadId: externalThreadId }, () => null);
    Effect.runFork(Effect.catch(released, (failure) => Effect.sync(() => logger.warn('A session stays loaded.', failure))));
  }
}
