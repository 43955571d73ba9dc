import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';

/** One chat of an agent on a server. */
export interface ChatTarget {
  readonly serverId: string;
  readonly agentId: string;
}

/** What a person has written and not sent yet. */
export interface ComposerDraft {
  /** With inline markers, see `@tevu/contracts/message-markers`. */
  readonly text: string;
  /** Files that the host keeps already. Those that the text does not name stand above it. */
  readonly attachments: readonly AttachmentSummary[];
  readonly replyToMessageId: string | null;
}

export const EMPTY_DRAFT: ComposerDraft = { text: '', attachments: [], replyToMessageId: null };
export const isEmptyDraft = ({ text, attachments }: ComposerDraft): boolean => text.trim() === '' && attachments.length === 0;
