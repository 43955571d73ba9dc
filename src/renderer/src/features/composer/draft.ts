import { anyText, boolean, identifier, list, nullable, type Rule, record, type TypeOf } from '@tevu/contracts/decoder-kit';
import { type AttachmentSummary, attachmentSummary } from '@tevu/contracts/ipc-attachments';
import { chatTargetRule } from '../conversation/model/chat-target.ts';

const draft = record({
  /** With inline markers, see `@tevu/contracts/message-markers`. */
  text: anyText,
  /** Files that the host keeps already. Those that the text does not name stand above it. */
  attachments: list(attachmentSummary) as Rule<readonly AttachmentSummary[]>,
  replyToMessageId: nullable(identifier),
});
/** What a person has written and not sent yet. */
export interface ComposerDraft extends Readonly<TypeOf<typeof draft>> {}
export const draftRule: Rule<ComposerDraft> = draft;

export const EMPTY_DRAFT: ComposerDraft = { text: '', attachments: [], replyToMessageId: null };
export const isEmptyDraft = ({ text, attachments }: ComposerDraft): boolean => text.trim() === '' && attachments.length === 0;

const queueEdit = record({
  deliveryId: identifier,
  /** Ours: the host holds the message back for whoever names it. */
  editId: identifier,
  /** Files that the message had. The host keeps them with it; all others are prepared files. */
  originalAttachmentIds: list(identifier),
  /** What stood in the composer before. */
  backup: draftRule,
  /** The person asked to save, and the host has not answered yet. */
  isSaving: boolean,
  /** The message has started, or was changed elsewhere: it can no longer be saved. */
  isLost: boolean,
});
/** A message that waits in the agent's queue and stands in the composer to be changed. */
export interface QueueEdit extends Readonly<TypeOf<typeof queueEdit>> {}

const chatDraft = record({ target: chatTargetRule, draft: draftRule, edit: nullable(queueEdit as Rule<QueueEdit>) });
/** All that the composer of a chat holds. */
export interface ChatDraft extends Readonly<TypeOf<typeof chatDraft>> {}
export const chatDraftRule: Rule<ChatDraft> = chatDraft;
