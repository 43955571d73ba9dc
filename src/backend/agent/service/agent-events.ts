import type { AgentEvent } from '@tevu/contracts/agent-events';
import type { ProviderId } from '@tevu/contracts/agents';
import { errorMessage } from '@tevu/contracts/user-errors';
import { createTevuLogger, redactText } from '../../core/logger.ts';

const logger = createTevuLogger('agent-events');

type Listener = (event: AgentEvent) => void;
interface Subject {
  readonly agentId?: string;
  readonly provider?: ProviderId;
}

/** The one road on which everything about agents is told, to everybody in the order in which it happened. */
export class AgentEvents {
  readonly #listeners = new Set<Listener>();
  readonly #takers: ((event: AgentEvent) => boolean)[] = [];
  readonly #untold: AgentEvent[] = [];
  #isTelling = false;

  subscribe(listener: Listener): () => void {
    this.#listeners.add(listener);
    return () => this.#listeners.delete(listener);
  }

  /** Whoever answers true tells the event in another form, so that no listener hears of this one. */
  takeWith(taker: (event: AgentEvent) => boolean): void {
    this.#takers.push(taker);
  }

  readonly emit = (event: AgentEvent): void => {
    this.#untold.push(event);
    // What follows from an event comes after it, for every listener.
    if (this.#isTelling) return;
    this.#isTelling = true;
    for (let next = this.#untold.shift(); next !== undefined; next = this.#untold.shift()) this.#tell(next);
    this.#isTelling = false;
  };

  /** Something went wrong for which no request answers: people see it where they look at the agent. */
  readonly emitError = (code: string, failure: unknown, agentId?: string): void => this.report(code, failure, { agentId });

  report(code: string, failure: unknown, { agentId, provider }: Subject): void {
    const subject = { ...(agentId !== undefined && { agentId }), ...(provider !== undefined && { provider }) };
    logger.warn('Something failed for an agent.', { code, ...subject }, failure);
    this.emit({ type: 'error', code, message: redactText(errorMessage(failure, code)), ...subject });
  }

  #tell(event: AgentEvent): void {
    if (this.#takers.some((take) => this.#isTaken(event, take))) return;
    for (const listener of this.#listeners) {
      try {
        listener(event);
      } catch (failure) {
        logger.error('News of an agent did not reach everybody.', event.type, failure);
      }
    }
  }

  #isTaken(event: AgentEvent, take: (event: AgentEvent) => boolean): boolean {
    try {
      return take(event);
    } catch (failure) {
      logger.error('News of an agent went to all instead of one.', event.type, failure);
      return false;
    }
  }
}
