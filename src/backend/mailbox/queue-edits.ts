/*
 * Lets people edit, cancel and reorder messages that have not started yet. An edit begins by
 * writing its id and the current time into the delivery, which holds the message back, and ends in
 * a save, a cancel or a lapse. Saving and cancelling both run through endEdit, which clears the
 * hold, remembers the outcome and frees the edit's prepared files. That remembered outcome lets an
 * editor repeat a save without overwriting what came later. Records change inside state.write, and
 * files of a saved message leave the disk only after the save.
 */
import { createHash } from 'node:crypto';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import type { MessageSender } from '@tevu/contracts/queue';
import { ownValue } from '@tevu/contracts/runtime-values';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { causeHelpers } from '../core/effect-boundary.ts';
import { StoredStateFailure } from '../core/stored-state-failure.ts';
import type { TurnAttendance } from './attended-turns.ts';
import type { DelegationJournal } from './delegation/journal.ts';
import { draftsOfEdit, requireDrafts, takeDrafts } from './drafts.ts';
import type { EditHolds } from './edit-holds.ts';
import type { MailboxFiles } from './mailbox-files.ts';
import type { MailboxRows } from './mailbox-rows.ts';
import type { MailboxState } from './mailbox-state.ts';
import { isHeldForEdit, type Mail, type QueueEditOutcome, type StoredDelivery } from './records.ts';
import { releaseFiles, removeReleasedFiles } from './released-files.ts';

const { sync } = causeHelpers(StoredStateFailure);

/** The message started, was cancelled or is edited elsewhere: this edit is over. */
export class QueueEditRejectedError extends Error {
  override readonly name = 'QueueEditRejectedError';
}

/** Outcomes that a delivery remembers, for editors that ask again because they lost the answer. */
const REMEMBERED_EDITS = 4;

/**
 * The order of the ids counts: the same ids in another order give another hash, and so are not the
 * same save.
 */
export interface QueuedMessageContent {
  readonly text: string;
  /** Of the files that the message has now. */
  readonly keepAttachmentIds: readonly string[];
  /** Prepared files that it gets. */
  readonly attachmentDraftIds: readonly string[];
}

/** What people do with messages that still wait. One editor at a time holds a message back. */
export interface QueueEdits {
  /** Call it again every minute: a hold that nobody renews ends. */
  beginQueueEdit(agentId: string, deliveryId: string, editId: string): void;
  /** Keeps prepared files for this edit alone. */
  retainQueueEditAttachments(agentId: string, deliveryId: string, editId: string, draftIds: readonly string[]): void;
  /** Ends an edit without saving. */
  finishQueueEdit(agentId: string, deliveryId: string, editId: string): void;
  /** Saves and ends the edit. The same save once more changes nothing. A team member changes only their own messages. */
  updateQueuedMessage(
    agentId: string,
    deliveryId: string,
    text: string,
    keepAttachmentIds: readonly string[],
    attachmentDraftIds: readonly string[],
    editId?: string,
    sender?: MessageSender,
    assertWritable?: () => void,
  ): Effect.Effect<void, StoredStateFailure>;
  /**
   * False also when the save has dropped out of the remembered outcomes, so false does not prove
   * that it never happened.
   */
  matchesFinishedQueueSave(
    agentId: string,
    deliveryId: string,
    editId: string,
    text: string,
    keepAttachmentIds: readonly string[],
    attachmentDraftIds: readonly string[],
  ): boolean;

  /** Joins the caller's transaction when one is open. */
  cancelNow(agentId: string, deliveryId: string): void;
  cancel(agentId: string, deliveryId: string): Effect.Effect<void, StoredStateFailure>;
  /** Takes every free queued delivery of the agent once; held ones keep their places. */
  reorderQueued(
    agentId: string,
    deliveryIds: readonly string[],
    assertWritable?: () => void,
  ): Effect.Effect<void, StoredStateFailure>;
}

interface Collaborators {
  readonly state: MailboxState;
  readonly files: MailboxFiles;
  readonly holds: EditHolds;
  readonly attendance: TurnAttendance;
  readonly journal: DelegationJournal;
}

export const queueEdits = ({ state, files, holds, attendance, journal }: Collaborators): QueueEdits => {
  const rejected = (key: 'editUnavailable' | 'editedOnOtherDevice' | 'queuedMessageUnavailable') =>
    new QueueEditRejectedError(sourceText(`error.backend.${key}`));

  // A delivery of another agent looks the same as one that does not exist.
  const mailOf = (agentId: string, deliveryId: string): Mail | undefined => {
    const mail = state.mail(deliveryId);
    return mail?.delivery.recipientAgentId === agentId ? mail : undefined;
  };
  const queuedMail = (agentId: string, deliveryId: string): Mail | undefined => {
    const mail = mailOf(agentId, deliveryId);
    return mail?.delivery.status === 'queued' ? mail : undefined;
  };
  // A missing or started message has no edit id to compare here, so this check refuses it as well
  // and the returned mail is always queued.
  const editedMail = (agentId: string, deliveryId: string, editId: string): Mail => {
    const mail = queuedMail(agentId, deliveryId);
    if (mail?.delivery.editId !== editId) throw rejected('editUnavailable');
    return mail;
  };

  // Shared end of saving, cancelling and finishing. Without an edit on the delivery it stores only
  // the status change, if there is one, and remembers nothing.
  const endEdit = (rows: MailboxRows, { delivery, message }: Mail, outcome: QueueEditOutcome, cancelled = false): void => {
    const { editId, finishedEditOutcomes = {} } = delivery;
    const changes: Partial<StoredDelivery> = cancelled ? { status: 'cancelled' } : {};
    if (editId === undefined) {
      rows.putDelivery({ delivery: { ...delivery, ...changes }, message });
      return;
    }
    // An id that finishes again moves to the end with its new outcome. With e1 to e4 remembered,
    // finishing e5 drops e1, and a repeated save from e1 is then refused like any ended edit.
    const outcomes = Object.entries(finishedEditOutcomes).filter(([id]) => id !== editId);
    const remembered = [...outcomes, [editId, outcome] as const].slice(-REMEMBERED_EDITS);
    rows.putDelivery({
      delivery: {
        ...delivery,
        ...changes,
        editId: undefined,
        editSeenAt: undefined,
        finishedEditOutcomes: Object.fromEntries(remembered),
      },
      message,
    });
    // The editor may still want the files that it prepared.
    for (const { ownerEditId, ...draft } of draftsOfEdit(state, editId)) rows.putDraft(draft);
  };

  // Needs no edit id: a message can be cancelled while someone edits it, which ends that edit too.
  const cancelNow = (agentId: string, deliveryId: string): void => {
    const mail = mailOf(agentId, deliveryId);
    if (mail === undefined) throw new Error(sourceText('error.backend.queuedMessageNotFound'));
    if (mail.delivery.status !== 'queued') throw new Error(sourceText('error.backend.cancelQueuedOnly'));
    state.write('delivery.cancelled', (rows) => {
      endEdit(rows, mail, { action: 'cancel' }, true);
      journal.record(mail, 'cancelled');
    });
  };

  const save = (
    mail: Mail,
    { text, keepAttachmentIds, attachmentDraftIds }: QueuedMessageContent,
    editId: string | undefined,
  ): void =>
    state.write('delivery.edited', (rows) => {
      // Walks the message's own files, so they keep their order and an id that the message does
      // not have is ignored.
      const kept = mail.message.attachments.filter(({ id }) => keepAttachmentIds.includes(id));
      const attachments = [...kept, ...takeDrafts(state, rows, attachmentDraftIds, editId)];
      // Counted after the drafts are taken, because kept and new files share one limit.
      if (attachments.length > INPUT_LIMITS.attachments) {
        throw new Error(sourceText('error.attachment.tooMany', { limit: INPUT_LIMITS.attachments }));
      }
      // Blank text is fine as long as one file remains.
      if (text.trim() === '' && attachments.length === 0) throw new Error(sourceText('error.backend.directMessageRequired'));
      const message = { ...mail.message, text, attachments };
      rows.putMessage(message);
      // Gets all former paths, kept ones included. The message with its new file list is stored
      // before this, so that a kept file still has a record that names it.
      releaseFiles(
        rows,
        'delivery.edited',
        mail.message.attachments.map(({ path }) => path),
      );
      // Hashes what was asked for, not the resulting attachments: a repeated request brings the
      // same ids, although its drafts are used up by then.
      const saveHash = saveHashOf({ text, keepAttachmentIds, attachmentDraftIds });
      endEdit(rows, { delivery: mail.delivery, message }, { action: 'save', saveHash });
      // What the person chose to start was read from the old text.
      state.database.afterCommit(() => attendance.forgetSource(message.id));
    });

  // Does not look at the status, so a repeated save is still recognised after the message has
  // started or ended.
  const isFinishedSave = (agentId: string, deliveryId: string, editId: string, content: QueuedMessageContent): boolean => {
    const delivery = state.mail(deliveryId)?.delivery;
    if (delivery?.recipientAgentId !== agentId) return false;
    const outcome = ownValue(delivery.finishedEditOutcomes ?? {}, editId);
    return outcome?.action === 'save' && outcome.saveHash === saveHashOf(content);
  };

  return {
    beginQueueEdit: (agentId, deliveryId, editId) => {
      const mail = queuedMail(agentId, deliveryId);
      if (mail === undefined) throw rejected('queuedMessageUnavailable');
      const { delivery, message } = mail;
      // Only a live hold of another edit blocks. Once ten minutes pass without renewal, a new edit
      // id replaces the old one, whose later save is then refused.
      if (delivery.editId !== editId && isHeldForEdit(delivery)) throw rejected('editedOnOtherDevice');
      const held = { ...delivery, editId, editSeenAt: new Date().toISOString() };
      state.write('delivery.edit-started', (rows) => rows.putDelivery({ delivery: held, message }));
      holds.watch(held);
    },

    retainQueueEditAttachments: (agentId, deliveryId, editId, draftIds) => {
      editedMail(agentId, deliveryId, editId);
      // A repeated id makes the set smaller than the list: two times the same id gives 1 < 2.
      if (draftIds.length > INPUT_LIMITS.attachments || new Set(draftIds).size < draftIds.length) {
        throw new Error('Invalid edit attachment count.');
      }
      // All drafts are looked up before the first one is marked for this edit.
      const drafts = requireDrafts(state, draftIds, editId);
      state.write('delivery.edit-attachments-retained', (rows) => {
        for (const draft of drafts) rows.putDraft({ ...draft, ownerEditId: editId });
      });
    },

    // Accepts a message in whatever status as long as it still carries this edit. A second call is
    // refused, since the first one cleared the id.
    finishQueueEdit: (agentId, deliveryId, editId) => {
      const mail = mailOf(agentId, deliveryId);
      if (mail?.delivery.editId !== editId) throw rejected('editUnavailable');
      state.write('delivery.edit-finished', (rows) => endEdit(rows, mail, { action: 'cancel' }));
    },

    updateQueuedMessage: Effect.fn('MailboxStore.updateQueuedMessage')(
      function* (agentId, deliveryId, text, keepAttachmentIds, attachmentDraftIds, editId, sender, assertWritable) {
        const content = { text, keepAttachmentIds, attachmentDraftIds };
        yield* sync(() => {
          assertWritable?.();
          // Has to come before the checks below: the finished save cleared the edit id and the
          // message may have started, so a mere repeat would be refused there.
          if (editId !== undefined && isFinishedSave(agentId, deliveryId, editId, content)) return;
          const mail = queuedMail(agentId, deliveryId);
          if (mail === undefined) throw rejected('queuedMessageUnavailable');
          // Without an edit id only a live hold blocks. With one, the delivery must still name it;
          // the age of the hold is not asked here.
          if (editId === undefined ? isHeldForEdit(mail.delivery) : mail.delivery.editId !== editId) {
            throw rejected(editId === undefined ? 'editedOnOtherDevice' : 'editUnavailable');
          }
          // The text belongs to the message, not the delivery, so changing one that went to
          // several agents would change it for all of them.
          if (!mayEdit(mail, sender) || state.mailOf(mail.message.id).length > 1) throw rejected('editUnavailable');
          save(mail, content, editId);
        });
        // Reached after a repeated save too, since the return above leaves only the inner
        // callback. A refused save does not get here.
        yield* removeReleasedFiles(state, files);
      },
    ),

    matchesFinishedQueueSave: (agentId, deliveryId, editId, text, keepAttachmentIds, attachmentDraftIds) =>
      isFinishedSave(agentId, deliveryId, editId, { text, keepAttachmentIds, attachmentDraftIds }),

    cancelNow,
    cancel: (agentId, deliveryId) => sync(() => cancelNow(agentId, deliveryId)),

    reorderQueued: (agentId, deliveryIds, assertWritable) =>
      sync(() => {
        const queued = state.open.of(agentId).filter(({ delivery }) => delivery.status === 'queued');
        const free = new Map(
          queued.filter(({ delivery }) => !isHeldForEdit(delivery)).map((mail) => [mail.delivery.id, mail] as const),
        );
        const held = new Set(queued.map(({ delivery }) => delivery.id).filter((id) => !free.has(id)));
        // Ids of held messages are dropped rather than refused, so a caller may send them along;
        // their place in the list has no effect.
        const asked = deliveryIds.filter((id) => !held.has(id));
        // Together the three tests demand each free message exactly once: none left out, none
        // twice, none unknown.
        if (asked.length !== free.size || new Set(asked).size < asked.length || asked.some((id) => !free.has(id))) {
          throw new Error(sourceText('error.backend.queueOrderStale'));
        }
        assertWritable?.();
        const next = asked.values();
        // Held messages stay put and the others are filled in as asked. With a, b, c, d queued, b
        // held and d, c, a asked, the result is d, b, c, a. The sizes match by now, so the
        // fallbacks are there for the types.
        const inOrder = queued.map((mail) => (held.has(mail.delivery.id) ? mail : (free.get(next.next().value ?? '') ?? mail)));
        state.write('queue.reordered', (rows) => {
          // The numbers stay as they are, so that what has started finds its place again when it comes back.
          let last = Number.NEGATIVE_INFINITY;
          for (const [place, { delivery, message }] of inOrder.entries()) {
            // Each place keeps its number, raised only where it would not exceed the one before:
            // 5, 5, 7 becomes 5, 6, 7. Equal numbers would leave the new order undecided.
            last = Math.max(queued[place]?.delivery.queueOrder ?? 0, last + 1);
            if (delivery.queueOrder !== last) rows.putDelivery({ delivery: { ...delivery, queueOrder: last }, message });
          }
        });
      }),
  };
};

/**
 * The JSON array keeps the text and both lists apart, so an id moved from one list to the other
 * changes the hash.
 */
const saveHashOf = ({ text, keepAttachmentIds, attachmentDraftIds }: QueuedMessageContent): string =>
  createHash('sha256')
    .update(JSON.stringify([text, keepAttachmentIds, attachmentDraftIds]))
    .digest('hex');

/**
 * Messages from agents are not editable. Without a sender each user message is; a team member is
 * refused where the message names no member or another one.
 */
const mayEdit = ({ message }: Mail, sender: MessageSender | undefined): boolean =>
  message.sender.kind === 'user' && (sender === undefined || message.senderMember?.id === sender.id);
