import type { MailboxHooks } from './hooks.ts';
import type { MailboxState } from './mailbox-state.ts';
import { EDIT_HOLD_MS, isHeldForEdit, type StoredDelivery } from './records.ts';

/** Tells when the hold of an editor that went away has ended, so that the message starts. */
export class EditHolds {
  readonly #state: MailboxState;
  readonly #hooks: MailboxHooks;
  readonly #timers = new Map<string, NodeJS.Timeout>();

  constructor(state: MailboxState, hooks: MailboxHooks) {
    this.#state = state;
    this.#hooks = hooks;
  }

  /** After a start: holds outlive the application. */
  watchAll(): void {
    for (const { delivery } of this.#state.open.all()) if (isHeldForEdit(delivery)) this.watch(delivery);
  }

  watch({ id, recipientAgentId }: StoredDelivery): void {
    clearTimeout(this.#timers.get(id));
    const timer = setTimeout(() => {
      this.#timers.delete(id);
      const delivery = this.#state.open.get(id)?.delivery;
      if (delivery?.editId !== undefined && !isHeldForEdit(delivery)) this.#hooks.onEditLapsed(recipientAgentId);
    }, EDIT_HOLD_MS);
    this.#timers.set(id, timer.unref());
  }

  dispose(): void {
    for (const timer of this.#timers.values()) clearTimeout(timer);
    this.#timers.clear();
  }
}
