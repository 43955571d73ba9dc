import type { ChatTarget, ComposerDraft } from '../draft.ts';

/** What is known of whether the host has a message. "unknown": an attempt may have reached it. */
export type SendDelivery = 'unattempted' | 'unknown' | 'rejected' | 'checking' | 'confirmed';

/** A message on its way to its host, which recognises a repeat by the client message id. */
export interface PendingSend {
  readonly clientMessageId: string;
  readonly target: ChatTarget;
  /** What "Edit" puts back into the composer. */
  readonly draft: ComposerDraft;
  readonly text: string;
  readonly createdAt: string;
  /** "sent": the host has it, and its row is about to be drawn. */
  readonly state: 'waiting' | 'sending' | 'sent' | 'failed';
  readonly delivery: SendDelivery;
  /** The host's id of the message, once it has it. */
  readonly messageId: string | null;
  /** Why it failed. */
  readonly error: { readonly message: string; readonly reference: string | null } | null;
  /** The host recognises a repeat, so it does no harm. */
  readonly retrySafe: boolean;
  /** Proves to the host that a repeat comes from the same person. */
  readonly senderScope?: string;
}

/** Rows of such messages, in the chat and in the queue, have this before the client message id. */
export const PENDING_SEND_ID_PREFIX = 'pending:';
export const pendingSendRowId = ({ clientMessageId }: PendingSend): string => PENDING_SEND_ID_PREFIX + clientMessageId;
