/** What agent programs ask through a client that speaks their protocol for them, until the application answers. */
import { randomUUID } from 'node:crypto';
import type { RequestId } from '@tevu/contracts/ipc-bounded-values';
import { AppServerError, type ProgramRequest } from './contract.ts';

const CANCELLED_CODE = -32_800;
const CANCELLED = 'The provider cancelled the request.';

interface Waiting {
  readonly resolve: (result: unknown) => void;
  readonly reject: (failure: Error) => void;
}

export class PendingServerRequests {
  readonly #send: (request: ProgramRequest) => void;
  readonly #pending = new Map<RequestId, Waiting>();

  constructor(send: (request: ProgramRequest) => void) {
    this.#send = send;
  }

  /** Fails when the program no longer waits, which `signal` tells. The request's own signal tells it to whoever is asked. */
  async call(method: string, params: unknown, signal?: AbortSignal): Promise<unknown> {
    const id = randomUUID();
    const own = new AbortController();
    const joined = signal ? AbortSignal.any([own.signal, signal]) : own.signal;
    const cancelled = () => new AppServerError(CANCELLED, CANCELLED_CODE);
    if (joined.aborted) throw cancelled();
    const { promise, resolve, reject } = Promise.withResolvers<unknown>();
    const withdraw = () => reject(cancelled());
    joined.addEventListener('abort', withdraw, { once: true });
    this.#pending.set(id, { resolve, reject });
    try {
      this.#send({ id, method, params, signal: joined });
      return await promise;
    } finally {
      this.#pending.delete(id);
      joined.removeEventListener('abort', withdraw);
      own.abort();
    }
  }

  /** An answer that nobody waits for is ignored. */
  resolve(id: RequestId, result: unknown): void {
    this.#pending.get(id)?.resolve(result);
  }

  reject(id: RequestId, failure: { readonly message: string }): void {
    this.#pending.get(id)?.reject(new Error(failure.message));
  }

  rejectAll(message: string): void {
    for (const { reject } of [...this.#pending.values()]) reject(new Error(message));
    this.#pending.clear();
  }
}
