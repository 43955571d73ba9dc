import { sourceText } from '@tevu/i18n/source-text';

/** Keeps new deliveries away from an agent that is being deleted. */
export class MailboxDeliveryGate {
  readonly #blocked = new Set<string>();
  readonly #versions = new Map<string, number>();

  /** Answers how to let deliveries through again. */
  block(agentId: string): () => void {
    this.#blocked.add(agentId);
    this.#versions.set(agentId, this.#version(agentId) + 1);
    return () => this.#blocked.delete(agentId);
  }

  /** Checks now, and answers the check to run again at the write: it also refuses when a deletion was tried in between. */
  prepare(agentIds: readonly string[]): () => void {
    const versions = agentIds.map((agentId) => this.#version(agentId));
    const check = () => {
      if (agentIds.some((agentId, index) => this.#blocked.has(agentId) || this.#version(agentId) !== versions[index])) {
        throw new Error(sourceText('error.backend.recipientDeleting'));
      }
    };
    check();
    return check;
  }

  #version(agentId: string): number {
    return this.#versions.get(agentId) ?? 0;
  }
}
