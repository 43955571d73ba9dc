/** Everything that a person writes, in all chats of all servers: the value of `useComposers()`. */
import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import type { QueueDelivery } from '@tevu/contracts/queue';
import type { Accessor } from 'solid-js';
import type { AgentChatTarget, ChatTarget } from '../conversation/model/chat-target.ts';
import type { ComposerDraft, QueueEdit } from './draft.ts';
import type { OpenComposers } from './open-composers.ts';
import type { OutgoingMessages } from './outgoing/outgoing-messages.ts';
import type { PendingSend } from './outgoing/pending-send.ts';

export interface NewMessage {
  /** May hold inline markers. */
  readonly text: string;
  readonly replyToMessageId?: string | null;
  /** Runs once the host has the message, also when that takes a retry. Not after the window was closed. */
  readonly onStored?: () => void;
}

export interface Composers
  extends Pick<
    OutgoingMessages,
    'isHeld' | 'sendsOf' | 'settle' | 'canRetry' | 'retry' | 'isChecking' | 'canCheck' | 'check' | 'recheck'
  > {
  // What stands in the composer of a chat. It outlives the window, a server switch and the application.
  readonly draftOf: (target: ChatTarget) => ComposerDraft;
  readonly changeDraft: (target: ChatTarget, change: (draft: ComposerDraft) => ComposerDraft) => void;
  /** False for the first moment of the window, in which the drafts are read. */
  readonly areLoaded: Accessor<boolean>;
  /** Composers on the screen make themselves known here. */
  readonly open: OpenComposers;
  /** Puts the cursor into the field. */
  readonly focusComposer: (target: ChatTarget) => void;
  /** At the cursor, for the person to go on: a proposed question, words out of an agent's page. Never sends. */
  readonly insertText: (target: ChatTarget, text: string) => void;
  /** `quoteId`: of a message, or `fileQuoteId(…)` of a passage of a file. */
  readonly insertQuote: (target: ChatTarget, quoteId: string, passage: string) => void;
  readonly replyTo: (target: ChatTarget, messageId: string | null) => void;

  // Files.
  readonly isImporting: (target: ChatTarget) => boolean;
  /** Rejects with what the person should read. */
  readonly importFiles: (target: ChatTarget, files: readonly File[]) => Promise<readonly AttachmentSummary[]>;
  /** Answers those that found room in the message; the others are gone. */
  readonly attach: (target: ChatTarget, attachments: readonly AttachmentSummary[]) => readonly AttachmentSummary[];
  /** Prepared files that nobody needs any more. */
  readonly discard: (target: ChatTarget, attachmentIds: readonly string[]) => void;

  // Messages on their way.
  /** Sends what stands in the composer, or saves the waiting message that stands there. `isForQueue`: the agent is busy. */
  readonly submit: (target: ChatTarget, isForQueue: boolean) => void;
  /** Sends words that do not stand in the composer, such as the answer to a card. They show in the chat at once. */
  readonly sendMessage: (target: ChatTarget, message: NewMessage) => void;
  /** Whether the composer is free to take the message back. */
  readonly canEditSend: (send: PendingSend) => boolean;
  readonly editSend: (send: PendingSend) => void;
  readonly dismissSend: (send: PendingSend) => void;

  // A message that waits in the agent's queue, taken into the composer.
  readonly queueEditOf: (target: ChatTarget) => QueueEdit | null;
  readonly editQueuedMessage: (target: AgentChatTarget, delivery: QueueDelivery) => void;
  readonly cancelQueuedMessageEdit: (target: AgentChatTarget) => Promise<void>;
  /** The waiting message was deleted: what stood in the composer before comes back. */
  readonly endQueuedMessageEdit: (target: AgentChatTarget) => void;
}
