import type { ClaudeProxyAdmission } from '@tevu/contracts/claude-proxy';
import type { Effect } from 'effect';
import { causeHelpers } from '../core/effect-boundary.ts';
import { StoredStateFailure } from '../core/stored-state-failure.ts';
import { requiredStringColumn } from '../database/rows.ts';
import type { MailboxState } from './mailbox-state.ts';
import type { Mail } from './records.ts';

const { sync } = causeHelpers(StoredStateFailure);

/** A send came back under its old key, but admitted otherwise. */
export class ClaudeSendBindingConflict extends Error {
  override readonly name = 'ClaudeSendBindingConflict';
  constructor() {
    super('This message was sent with another admission.');
  }
}

export const isSameAdmission = (one: ClaudeProxyAdmission | undefined, other: ClaudeProxyAdmission | undefined): boolean =>
  one?.accountId === other?.accountId && one?.revision === other?.revision && one?.admissionId === other?.admissionId;

/** A member's send to a protected Claude account is admitted once, for one run of this host. */
export interface ProtectedClaude {
  /** Right before the send is handed to Claude. Fails when its admission is used up. */
  recordClaudeHandoff(deliveryId: string): void;
  protectedClaudeCanDispatch(deliveryId: string): boolean;
  /** The unfinished ones that a team member sent. */
  pendingProtectedClaudeForMembers(): {
    id: string;
    recipientAgentId: string;
    turnId: string | null;
    memberId: string;
    handedToSdk: boolean;
  }[];
  /** Ends those of the account, or all, and answers them. */
  interruptProtectedClaude(accountId?: string): Effect.Effect<{ id: string; recipientAgentId: string }[], StoredStateFailure>;
  interruptProtectedClaudeDelivery(deliveryId: string): Effect.Effect<void, StoredStateFailure>;
  /** Fails when the message of a repeated send was admitted otherwise. */
  assertUserSendAdmission(key: string, admission?: ClaudeProxyAdmission): void;
}

export const protectedClaude = (state: MailboxState): ProtectedClaude => {
  const unfinished = (): Mail[] => [...state.open.all()].filter(({ delivery }) => delivery.protectedClaude !== undefined);

  const interrupt = (mail: readonly Mail[]): void => {
    if (mail.length === 0) return;
    state.write('delivery.interrupted', (rows) => {
      for (const { delivery, message } of mail) {
        rows.putDelivery({ delivery: { ...delivery, status: 'interrupted' }, message });
      }
    });
  };

  return {
    recordClaudeHandoff: (deliveryId) => {
      const mail = state.open.get(deliveryId);
      const send = mail?.delivery.protectedClaude;
      if (mail?.delivery.status !== 'starting' || send === undefined || send.handedToSdk === true) {
        throw new Error('This Claude delivery has no unused admission.');
      }
      const delivery = { ...mail.delivery, protectedClaude: { ...send, handedToSdk: true as const } };
      state.write('delivery.claude-handoff', (rows) => rows.putDelivery({ delivery, message: mail.message }));
    },

    protectedClaudeCanDispatch: (deliveryId) => {
      const delivery = state.open.get(deliveryId)?.delivery;
      return delivery?.protectedClaude !== undefined && delivery.protectedClaude.handedToSdk !== true;
    },

    pendingProtectedClaudeForMembers: () =>
      unfinished().flatMap(({ delivery: { id, recipientAgentId, turnId, protectedClaude: send }, message }) =>
        message.senderMember === undefined
          ? []
          : { id, recipientAgentId, turnId, memberId: message.senderMember.id, handedToSdk: send?.handedToSdk === true },
      ),

    interruptProtectedClaude: (accountId) =>
      sync(() => {
        const mail = unfinished().filter(
          ({ delivery }) => accountId === undefined || delivery.protectedClaude?.admission.accountId === accountId,
        );
        interrupt(mail);
        return mail.map(({ delivery: { id, recipientAgentId } }) => ({ id, recipientAgentId }));
      }),

    interruptProtectedClaudeDelivery: (deliveryId) =>
      sync(() => interrupt(unfinished().filter(({ delivery }) => delivery.id === deliveryId))),

    assertUserSendAdmission: (key, admission) => {
      const row = state.database.connection.row('SELECT message_id FROM mailbox_idempotency_keys WHERE idempotency_key = ?', key);
      const mail = row === null ? [] : state.mailOf(requiredStringColumn(row, 'message_id'));
      if (mail.some(({ delivery }) => !isSameAdmission(delivery.protectedClaude?.admission, admission))) {
        throw new ClaudeSendBindingConflict();
      }
    },
  };
};
