import { isOpen, type Mail, type StoredMessage } from './records.ts';

/** All mail that has not ended, in memory: the drain asks for it at every step. Ended mail stays in the database. */
export class OpenMail {
  /** Oldest first. */
  readonly #mail = new Map<string, Mail>();
  /** By recipient, in queue order. A change makes a new list, so a reader may change mail while it goes through one. */
  readonly #byAgent = new Map<string, readonly Mail[]>();
  readonly #byMessage = new Map<string, Set<string>>();

  constructor(mail: readonly Mail[]) {
    for (const one of mail) this.put(one);
  }

  all(): IterableIterator<Mail> {
    return this.#mail.values();
  }

  get(deliveryId: string): Mail | undefined {
    return this.#mail.get(deliveryId);
  }

  /** In queue order: what the agent works on and what waits for it. */
  of(agentId: string): readonly Mail[] {
    return this.#byAgent.get(agentId) ?? [];
  }

  ofMessage(messageId: string): Mail[] {
    return Array.from(this.#byMessage.get(messageId) ?? []).flatMap((id) => this.#mail.get(id) ?? []);
  }

  /** Takes over one delivery as it is now; an ended one leaves. */
  put(mail: Mail): void {
    const { delivery } = mail;
    if (!isOpen(delivery)) {
      this.remove(delivery.id);
      return;
    }
    this.#takeFromQueue(delivery.id);
    this.#mail.set(delivery.id, mail);
    const queue = this.#byAgent.get(delivery.recipientAgentId) ?? [];
    // Behind everything with the same order: what came first stays first.
    const place = queue.findLastIndex((other) => other.delivery.queueOrder <= delivery.queueOrder) + 1;
    this.#byAgent.set(delivery.recipientAgentId, queue.toSpliced(place, 0, mail));
    const deliveries = this.#byMessage.get(delivery.messageId) ?? new Set();
    this.#byMessage.set(delivery.messageId, deliveries.add(delivery.id));
  }

  putMessage(message: StoredMessage): void {
    for (const { delivery } of this.ofMessage(message.id)) this.put({ delivery, message });
  }

  remove(deliveryId: string): void {
    const mail = this.#mail.get(deliveryId);
    if (mail === undefined) return;
    this.#takeFromQueue(deliveryId);
    this.#mail.delete(deliveryId);
    const deliveries = this.#byMessage.get(mail.message.id);
    deliveries?.delete(deliveryId);
    if (deliveries?.size === 0) this.#byMessage.delete(mail.message.id);
  }

  #takeFromQueue(deliveryId: string): void {
    const agentId = this.#mail.get(deliveryId)?.delivery.recipientAgentId;
    if (agentId === undefined) return;
    const queue = this.of(agentId).filter(({ delivery }) => delivery.id !== deliveryId);
    if (queue.length === 0) this.#byAgent.delete(agentId);
    else this.#byAgent.set(agentId, queue);
  }
}
