import { EventEmitter } from 'node:events';
import { createTevuLogger } from '../../core/logger.ts';
import type { ProviderClientEvents } from './contract.ts';

const logger = createTevuLogger('provider-client');

type Listener<K extends keyof ProviderClientEvents> = (...args: ProviderClientEvents[K]) => void;

/** The events of a client. One that a listener fails to handle must not end the program, on which other chats run too. */
export class ClientEmitter {
  readonly #emitter = new EventEmitter();

  on<K extends keyof ProviderClientEvents>(event: K, listener: Listener<K>): this {
    this.#emitter.on(event, listener);
    return this;
  }

  off<K extends keyof ProviderClientEvents>(event: K, listener: Listener<K>): this {
    this.#emitter.off(event, listener);
    return this;
  }

  protected emit<K extends keyof ProviderClientEvents>(event: K, ...args: ProviderClientEvents[K]): void {
    for (const listener of this.#emitter.listeners(event)) {
      try {
        listener(...args);
      } catch (failure) {
        logger.error('An event of an agent program was not handled.', { event }, failure);
      }
    }
  }
}
