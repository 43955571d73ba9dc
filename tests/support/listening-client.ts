import { Effect } from 'effect';
import { ClientEmitter } from '../../src/backend/providers/clients/client-emitter.ts';
import type { AgentProviderClient } from '../../src/backend/providers/clients/contract.ts';

/** A program of which only the answers that it got matter. */
export class ListeningClient extends ClientEmitter implements AgentProviderClient {
  readonly provider: AgentProviderClient['provider'];
  readonly running = true;
  readonly contextCompaction = 'none';
  readonly answers: { readonly id: unknown; readonly result: unknown }[] = [];

  constructor(provider: AgentProviderClient['provider'] = 'codex') {
    super();
    this.provider = provider;
  }

  start(): void {}
  stop = () => Effect.void;
  request = () => Effect.never;
  endThreads = () => Effect.void;
  respond(id: unknown, result: unknown): void {
    this.answers.push({ id, result });
  }
}
