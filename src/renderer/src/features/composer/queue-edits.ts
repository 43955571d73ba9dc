/*
 * Moves a queued message into the composer for editing and keeps the state of that edit in the
 * chat's drafts. A begin that the host accepts swaps the draft for the message and stores the old
 * draft as a backup, which end puts back after a save or a cancel. A timer renews open edits at
 * the host, and the first round runs once the drafts are loaded. An edit that the host rejects is
 * marked as lost: it is no longer renewed or saved, but can still be cancelled here.
 */
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import type { QueueDelivery, QueueEditRequest } from '@tevu/contracts/queue';
import { errorMessage } from '@tevu/contracts/user-errors';
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { sourceText } from '@tevu/i18n/source-text';
import { onCleanup } from 'solid-js';
import { conversationPort } from '../../ports.ts';
import type { AgentChatTarget, ChatTarget } from '../conversation/model/chat-target.ts';
import type { ChatDraft, QueueEdit } from './draft.ts';
import type { Drafts } from './drafts.ts';

/** The host lets go of a message that nobody renews for ten minutes. */
const RENEWAL_MS = 60_000;

/**
 * Failures are recognised by their exact text, so these must stay the same messages that
 * errorMessage yields for them.
 */
const REJECTIONS = [
  sourceText('error.backend.editUnavailable'),
  sourceText('error.backend.editedOnOtherDevice'),
  sourceText('error.backend.queuedMessageUnavailable'),
];
/** The message has started, was cancelled, or is changed elsewhere: this edit is over, whatever is tried. */
const isRejected = (failure: unknown): boolean => REJECTIONS.includes(errorMessage(failure, ''));

export interface QueueEdits {
  /** The message moves into the composer, and what stood there waits. */
  readonly begin: (target: AgentChatTarget, delivery: QueueDelivery) => Promise<void>;
  /** True once the host has the new text; the composer then holds again what stood there before. */
  readonly save: (target: AgentChatTarget) => Promise<boolean>;
  readonly cancel: (target: AgentChatTarget) => Promise<void>;
  /** The message exists no more: what stood there before comes back. */
  readonly end: (target: AgentChatTarget) => void;
}

type EditIds = Pick<QueueEdit, 'deliveryId' | 'editId'>;
/**
 * The condition is applied to each member of the union by itself, so every action keeps its own
 * fields, such as the text of 'save'. A plain Omit over the union would keep just the fields they
 * share.
 */
type EditAction<Request> = Request extends unknown ? Omit<Request, 'agentId' | 'deliveryId' | 'editId'> : never;

interface QueueEditsOptions {
  readonly drafts: Drafts;
  readonly onFailure: (target: ChatTarget, failure: unknown, fallback: MessageKey) => void;
  readonly discard: (target: ChatTarget, attachmentIds: readonly string[]) => void;
}

/** Edits of messages that wait in an agent's queue. They outlive the window: whoever opens the application again goes on. */
export const createQueueEdits = ({ drafts, onFailure, discard }: QueueEditsOptions): QueueEdits => {
  const ask = (
    { id: agentId, serverId }: AgentChatTarget,
    { deliveryId, editId }: EditIds,
    action: EditAction<QueueEditRequest>,
  ) => conversationPort().agent.editQueuedMessage({ ...action, agentId, deliveryId, editId }, serverId);

  // Does nothing without an edit, so an answer that comes after the end cannot bring the edit
  // back.
  const change = (target: AgentChatTarget, changes: Partial<QueueEdit>): void =>
    drafts.changeChat(target, (chat) => (chat.edit ? { ...chat, edit: { ...chat.edit, ...changes } } : chat));
  // A second call finds no edit and leaves the draft alone.
  const end = (target: AgentChatTarget): void =>
    drafts.changeChat(target, (chat) => (chat.edit ? { ...chat, draft: chat.edit.backup, edit: null } : chat));

  const save = async (target: AgentChatTarget): Promise<boolean> => {
    const { draft, edit } = drafts.chatOf(target);
    if (!edit || edit.isLost) return false;
    // This mark is also what renew looks at: an edit that still carries it is saved again.
    change(target, { isSaving: true });
    // The ids are split by where they came from. If the message had a and b, and the draft now has
    // b and c, then b is kept, c is sent as new, and a is in neither list.
    const ids = draft.attachments.map(({ id }) => id);
    const isOriginal = (id: string): boolean => edit.originalAttachmentIds.includes(id);
    try {
      await ask(target, edit, {
        action: 'save',
        text: draft.text,
        keepAttachmentIds: ids.filter(isOriginal),
        attachmentDraftIds: ids.filter((id) => !isOriginal(id)),
      });
      end(target);
      return true;
    } catch (failure) {
      const isLost = isRejected(failure);
      // The draft stays as it is, so after a passing failure the person can save again. A lost
      // edit is marked and not reported through onFailure.
      change(target, { isSaving: false, isLost });
      if (!isLost) onFailure(target, failure, 'composer.error.saveEdit');
      return false;
    }
  };

  const renew = async ({ target, edit }: ChatDraft): Promise<void> => {
    if (!edit || edit.isLost || target.kind !== 'agent') return;
    // Found with the mark of a save, for instance after loading, the edit is saved, not just
    // renewed.
    if (edit.isSaving) return void (await save(target));
    try {
      await ask(target, edit, { action: 'begin' });
    } catch (failure) {
      // Any other failure passes: the next renewal comes soon enough.
      if (isRejected(failure)) change(target, { isLost: true });
    }
  };
  const renewAll = (): void => {
    for (const chat of drafts.all()) void renew(chat);
  };
  void drafts.whenLoaded.then(renewAll);
  const renewal = setInterval(renewAll, RENEWAL_MS);
  onCleanup(() => clearInterval(renewal));

  return {
    begin: async (target, { id: deliveryId, text, attachments, replyToMessageId }) => {
      // One edit for a chat at a time: a second would put the text of the first message into the
      // backup, in place of the person's own draft.
      if (drafts.chatOf(target).edit) return;
      // Renewals, save and cancel all repeat this id, so that they speak of the same edit.
      const editId = crypto.randomUUID();
      try {
        await ask(target, { deliveryId, editId }, { action: 'begin' });
      } catch (failure) {
        return onFailure(target, failure, 'composer.error.queuedUnavailable');
      }
      // Runs after the host has agreed, and takes the backup from the chat as it is now, so words
      // typed during the wait are kept.
      drafts.changeChat(target, (chat) => ({
        ...chat,
        draft: { text, attachments: attachments.slice(0, INPUT_LIMITS.attachments), replyToMessageId },
        edit: {
          deliveryId,
          editId,
          originalAttachmentIds: attachments.map(({ id }) => id),
          backup: chat.draft,
          isSaving: false,
          isLost: false,
        },
      }));
    },
    save,
    cancel: async (target) => {
      const { draft, edit } = drafts.chatOf(target);
      if (!edit) return;
      try {
        // A lost edit needs no word to the host, and a rejection means that it is over there too.
        // Any other failure leaves the edit open.
        if (!edit.isLost) await ask(target, edit, { action: 'cancel' });
      } catch (failure) {
        if (!isRejected(failure)) return onFailure(target, failure, 'composer.error.cancelEdit');
      }
      // Only files added during the edit are discarded. With a in the message, b in the backup and
      // a and c in the draft, just c goes.
      const kept = new Set([...edit.originalAttachmentIds, ...edit.backup.attachments.map(({ id }) => id)]);
      discard(
        target,
        draft.attachments.map(({ id }) => id).filter((id) => !kept.has(id)),
      );
      end(target);
    },
    end,
  };
};
