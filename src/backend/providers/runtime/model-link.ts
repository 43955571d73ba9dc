/*
 * Turns news about failed, retried and restored model access into the one LinkState that chats
 * show. Each change goes through a single step that cancels a pending return to "ok", stores the
 * new state and then calls the callback, so a listener that reads the state there finds it up to
 * date. The start of an outage is kept across retries until recovery or a reset.
 */
import { agentProviderName } from '@tevu/contracts/agent-providers';
import type { ProviderId } from '@tevu/contracts/agents';
import { LINK_FAILURE_REASONS } from '@tevu/contracts/conversation-snapshot';
import type { LinkFailureReason, LinkState } from '@tevu/contracts/link-state';
import { isOneOf } from '@tevu/contracts/runtime-values';
import { classifyUserError, errorReference } from '@tevu/contracts/user-errors';

/** How long a chat shows that an outage is over. */
const RECOVERED_MS = 5000;

/**
 * A kind that is not among the link reasons becomes "unknown".
 */
const reasonOf = (failure: unknown): LinkFailureReason => {
  const kind = classifyUserError(failure);
  return isOneOf(kind, LINK_FAILURE_REASONS) ? kind : 'unknown';
};

/** What the chats of one provider show while its models cannot be reached. Each provider has an outage clock of its own. */
export class ModelLink {
  readonly #subject: string;
  readonly #changed: () => void;
  #state: LinkState = { phase: 'ok' };
  /**
   * Start of the outage in milliseconds. A final failure leaves it set, so a later retry still
   * counts from the first one.
   */
  #since: number | null = null;
  #recovery: NodeJS.Timeout | undefined;

  constructor(provider: ProviderId, changed: () => void) {
    this.#subject = agentProviderName(provider);
    this.#changed = changed;
  }

  get state(): LinkState {
    return this.#state;
  }

  restarting(failure: unknown, attempt: number, attempts: number, delayMs: number): void {
    this.#reconnect(reasonOf(failure), errorReference(failure), attempt, attempts, delayMs);
  }

  /** This computer is offline. */
  unreachable(): void {
    this.#reconnect('network', null, 1, 1, 0);
  }

  /** Nothing happens any more until a person acts. */
  stopped(failure: unknown): void {
    const reason = reasonOf(failure);
    const about = { layer: 'model', subject: this.#subject, reason, reference: errorReference(failure) } as const;
    this.#show({
      phase: 'failed',
      ...about,
      actions: reason === 'auth' ? ['sign-in', 'change-model'] : ['retry', 'change-model'],
    });
  }

  recovered(): void {
    // Without this, a repeated report would start the five seconds anew.
    if (this.#state.phase === 'ok' || this.#state.phase === 'recovered') return;
    this.#since = null;
    this.#show({ phase: 'recovered', layer: 'model', subject: this.#subject });
    // Set after #show, which clears this very timer.
    this.#recovery = setTimeout(() => this.#show({ phase: 'ok' }), RECOVERED_MS).unref();
  }

  forget(): void {
    this.#since = null;
    this.#show({ phase: 'ok' });
  }

  #reconnect(reason: LinkFailureReason, reference: string | null, attempt: number, of: number, delayMs: number): void {
    this.#since ??= Date.now();
    // Rounds up, so 1500 ms shows as 2 seconds; no delay gives null.
    const nextInSec = delayMs > 0 ? Math.ceil(delayMs / 1000) : null;
    const about = { layer: 'model', subject: this.#subject, reason, reference } as const;
    this.#show({ phase: 'reconnecting', ...about, attempt, of, nextInSec, since: this.#since });
  }

  #show(state: LinkState): void {
    // A timer left from a recovery would otherwise cover a new outage with "ok".
    clearTimeout(this.#recovery);
    this.#state = state;
    this.#changed();
  }
}
