/*
 * Writes down the steps of handoffs as events and tells observers which tree changed. `record`
 * takes a delivery, finds the root and the parent delivery from its message, stores the event and
 * then notifies; refusals are stored through `recordDelegationEvent` directly, since they have no
 * delivery. Both storing an event and calling an observer catch their errors and log them, so that
 * neither can undo the work on the messages.
 */
import { randomUUID } from 'node:crypto';
import { isOneOf } from '@tevu/contracts/runtime-values';
import { createTevuLogger } from '../../core/logger.ts';
import type { Connection, DatabaseRow } from '../../database/connection.ts';
import { requiredStringColumn } from '../../database/rows.ts';
import type { MailboxHooks } from '../hooks.ts';
import type { MailboxState } from '../mailbox-state.ts';
import type { Mail, StoredMessage } from '../records.ts';
import { senderAgentId } from '../records.ts';

const logger = createTevuLogger('mailbox');
/**
 * 90 days in milliseconds. Older events go when a new one is written, whichever tree they belong
 * to.
 */
const RETENTION_MS = 90 * 24 * 60 * 60_000;

const KINDS = ['started', 'ended', 'refused', 'cancelled'] as const;
export type DelegationEventKind = (typeof KINDS)[number];
const REASONS = ['depth', 'budget'] as const;
export type RefusalReason = (typeof REASONS)[number];

/** One step of a tree of handoffs. A refused handoff has no delivery. */
export interface DelegationEvent {
  readonly rootMessageId: string;
  readonly deliveryId: string | null;
  /** The delivery whose turn handed the work on. */
  readonly parentDeliveryId: string | null;
  readonly agentId: string;
  readonly kind: DelegationEventKind;
  readonly reason: RefusalReason | null;
  readonly createdAt: string;
}

const textOrNull = (value: unknown): string | null => (typeof value === 'string' ? value : null);

/**
 * An unknown kind throws, while an unknown reason is read as null. A new kind has to be in `KINDS`
 * before rows with it are read.
 */
export const eventFromRow = (row: DatabaseRow): DelegationEvent => {
  const { kind, reason } = row;
  if (!isOneOf(kind, KINDS)) throw new Error('Invalid delegation event kind.');
  return {
    rootMessageId: requiredStringColumn(row, 'root_message_id'),
    deliveryId: textOrNull(row.delivery_id),
    parentDeliveryId: textOrNull(row.parent_delivery_id),
    agentId: requiredStringColumn(row, 'agent_id'),
    kind,
    reason: isOneOf(reason, REASONS) ? reason : null,
    createdAt: requiredStringColumn(row, 'created_at'),
  };
};

/** Never fails: people see times and refusals in it, but no message waits for it. */
export const recordDelegationEvent = (connection: Connection, event: DelegationEvent): void => {
  try {
    // The insert and the clean-up succeed or fail together.
    connection.transaction(() => {
      connection.run(
        `INSERT INTO delegation_events
           (event_id, root_message_id, delivery_id, parent_delivery_id, agent_id, kind, reason, created_at)
         VALUES (?, ?, ?, ?, ?, ?, ?, ?)`,
        randomUUID(),
        event.rootMessageId,
        event.deliveryId,
        event.parentDeliveryId,
        event.agentId,
        event.kind,
        event.reason,
        event.createdAt,
      );
      // Times are compared as text, which works because ISO strings in UTC from `toISOString` sort
      // in order of time. Keep `createdAt` in that format.
      const oldest = new Date(Date.parse(event.createdAt) - RETENTION_MS).toISOString();
      connection.run('DELETE FROM delegation_events WHERE created_at < ?', oldest);
    });
  } catch (failure) {
    logger.warn('A delegation event was not journaled.', failure);
  }
};

/** The request under which a message stands: itself when nobody handed it on. */
export const rootOf = ({ id, delegation }: StoredMessage): string => delegation?.rootMessageId ?? id;

export class DelegationJournal {
  readonly #state: MailboxState;
  readonly #hooks: MailboxHooks;

  constructor(state: MailboxState, hooks: MailboxHooks) {
    this.#state = state;
    this.#hooks = hooks;
  }

  /** The delivery in whose turn an agent sent the message. */
  parentOf(message: StoredMessage): Mail | null {
    // A message can have several recipients, so the parent is the delivery to the agent that now
    // sends. Null for a message that nobody handed on or that no agent sent.
    const sender = senderAgentId(message);
    if (message.delegation === undefined || sender === null) return null;
    return this.deliveryTo(message.delegation.parentMessageId, sender);
  }

  deliveryTo(messageId: string, agentId: string): Mail | null {
    return this.#state.mailOf(messageId).find(({ delivery }) => delivery.recipientAgentId === agentId) ?? null;
  }

  /** Notes down a step of a delivery, and tells whoever shows the tree. */
  record({ delivery, message }: Mail, kind: DelegationEventKind): void {
    recordDelegationEvent(this.#state.database.connection, {
      rootMessageId: rootOf(message),
      deliveryId: delivery.id,
      parentDeliveryId: this.parentOf(message)?.delivery.id ?? null,
      agentId: delivery.recipientAgentId,
      kind,
      reason: null,
      createdAt: new Date().toISOString(),
    });
    this.notify(rootOf(message));
  }

  notify(rootMessageId: string): void {
    // Waits for the commit, so that an observer that reads the tree finds the change, and hears
    // nothing of one that was rolled back.
    this.#state.database.afterCommit(() => {
      try {
        this.#hooks.onDelegationChanged(rootMessageId);
      } catch (failure) {
        logger.warn('A committed mailbox cancellation observer failed.', failure);
      }
    });
  }
}
