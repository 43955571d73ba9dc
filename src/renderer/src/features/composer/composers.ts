/** Everything that a person writes to agents, in all chats of all servers: the value of `useComposers()`. */
import type { QueueDelivery } from '@tevu/contracts/queue';
import type { ChatTarget, ComposerDraft } from './draft.ts';
import type { PendingSend } from './outgoing/pending-send.ts';

export interface NewMessage {
  /** May hold inline markers. */
  readonly text: string;
  readonly replyToMessageId?: string | null;
  /** Runs once the host has the message, also when that takes a retry. */
  readonly onStored?: (messageId: string) => void;
}

export interface Composers {
  // What stands in the composer of a chat. It outlives the window, a server switch and the application.
  readonly draftOf: (target: ChatTarget) => ComposerDraft;
  readonly updateDraft: (target: ChatTarget, change: (draft: ComposerDraft) => ComposerDraft) => void;
  /** Puts the cursor into the field. */
  readonly focusComposer: (target: ChatTarget) => void;
  /** At the cursor, for the person to go on: a proposed question, words out of an agent's page. */
  readonly insertText: (target: ChatTarget, text: string) => void;
  /** `quoteId`: of a message, or `fileQuoteId(…)` of a passage of a file. */
  readonly insertQuote: (target: ChatTarget, quoteId: string, passage: string) => void;
  readonly replyTo: (target: ChatTarget, messageId: string | null) => void;

  // Messages on their way.
  /** Sends words that do not stand in the composer, such as the answer to a card. They show in the chat at once. */
  readonly sendMessage: (target: ChatTarget, message: NewMessage) => void;
  /** Oldest first. Sent ones stay until `settle` says that their row is there. */
  readonly sendsOf: (target: ChatTarget) => readonly PendingSend[];
  /** Rows that are drawn now: `id` of the host, `desktopSendId` of the send. */
  readonly settle: (target: ChatTarget, rows: readonly { readonly id: string; readonly desktopSendId?: string }[]) => void;
  /** It cannot leave now: the server cannot be reached. */
  readonly isHeld: (target: ChatTarget) => boolean;
  readonly canRetry: (send: PendingSend) => boolean;
  readonly retry: (send: PendingSend) => void;
  readonly canCheck: (send: PendingSend) => boolean;
  /** Asks the host whether it has the message; never sends it. */
  readonly check: (send: PendingSend) => Promise<void>;
  /** Checks every message of the chat whose fate is unknown. */
  readonly recheck: (target: ChatTarget) => void;
  /** Back into the composer, which must be empty. */
  readonly editSend: (send: PendingSend) => void;
  readonly dismissSend: (send: PendingSend) => void;

  // A message that waits in the agent's queue, taken into the composer.
  readonly editedDeliveryOf: (target: ChatTarget) => string | null;
  readonly editQueuedMessage: (target: ChatTarget, delivery: QueueDelivery) => Promise<void>;
  readonly cancelQueuedMessageEdit: (target: ChatTarget) => Promise<void>;
}
