/*
 * Holds what is being written to each chat and carries it to the outgoing messages or back into
 * the queue. Drafts, queue edits, file intake and outgoing messages are made once and wired
 * together here, with failures told as errors of the chat they belong to. On a send the field
 * moves on at once, and the words return to it if the message could not be kept. A chat can have
 * an edit of a queued message open; the draft from before then waits in `edit.backup`.
 */
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { attachmentReferenceIds, serializeAttachmentReference, serializeChatTagReference } from '@tevu/contracts/message-markers';
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { createEffect, on, onCleanup } from 'solid-js';
import { conversationPort } from '../../ports.ts';
import { createSimpleContext } from '../../simple-context.tsx';
import type { ChatTarget } from '../conversation/model/chat-target.ts';
import { useUiErrors } from '../conversation/ui-errors-context.tsx';
import { useServers } from '../servers/servers-context.tsx';
import { createAttachmentIntake } from './attachment-intake.ts';
import type { Composers } from './composers.ts';
import { EMPTY_DRAFT, isEmptyDraft } from './draft.ts';
import { createDrafts } from './drafts.ts';
import { showDropHint } from './drop-hint.ts';
import { OpenComposers } from './open-composers.ts';
import { createOutgoingMessages, type OutgoingMessage } from './outgoing/outgoing-messages.ts';
import { createQueueEdits } from './queue-edits.ts';
import { openComposerStorage } from './storage/composer-storage.ts';

/**
 * Removes whole blank lines at the start but keeps the indent of the first line with words, which
 * may matter in code or lists. Two blank lines, then `    code` and a line break, become `
 * code`.
 */
const withoutBlankEnds = (text: string): string => text.replace(/^(?:[^\S\n]*\n)+/, '').trimEnd();

/** Writing to agents. It outlives a server switch, and whatever it holds outlives the application. */
const composers = createSimpleContext({
  name: 'Composers',
  init: (): Composers => {
    const { t } = useText();
    const { servers } = useServers();
    const { appendUiError, clearUiErrors, dismissUiError, errorsOf } = useUiErrors();
    const fail = (target: ChatTarget, failure: unknown, fallback: MessageKey): void =>
      appendUiError(target, failure, t(fallback));

    const storage = openComposerStorage();
    onCleanup(storage.close);
    const open = new OpenComposers();
    showDropHint(open);
    // One named function, because `removeEventListener` needs the same reference that was added.
    const returnFocus = (): void => open.returnFocus();
    addEventListener('focus', returnFocus);
    onCleanup(() => removeEventListener('focus', returnFocus));
    const drafts = createDrafts(storage, {
      onFailure: (target, failure) => fail(target, failure, 'composer.error.keepDraft'),
      onRecovery: (target) => {
        // The errors to take down are found by their text, so this key must stay the one that
        // `onFailure` passes. Other errors of the chat remain.
        const told = t('composer.error.keepDraft');
        for (const { id, message } of errorsOf(target)) if (message === told) dismissUiError(target, id);
      },
    });
    const { changeDraft } = drafts;
    const draftOf: Composers['draftOf'] = (target) => drafts.chatOf(target).draft;

    // Nothing is awaited and each call catches its own failure, so one file that cannot be
    // discarded neither holds up the others nor shows an error.
    const discard: Composers['discard'] = ({ serverId }, attachmentIds) => {
      // Whatever stays is cleared by the host one day.
      for (const id of attachmentIds)
        conversationPort()
          .agent.discardDraftAttachment(id, serverId)
          .catch(() => {});
    };
    const queueEdits = createQueueEdits({ drafts, onFailure: fail, discard });

    const attachmentLimit = (): string => t('composer.error.attachmentLimit', { limit: INPUT_LIMITS.attachments });
    /** Files that come while an edit is being saved belong to what is written next. */
    const changeOpenDraft: Composers['changeDraft'] = (target, change) =>
      drafts.changeChat(target, (chat) =>
        chat.edit?.isSaving
          ? { ...chat, edit: { ...chat.edit, backup: change(chat.edit.backup) } }
          : { ...chat, draft: change(chat.draft) },
      );
    // Takes files up to the limit and returns only those, so that callers name no file that was
    // turned away. With room for two and five coming, the first two are taken and three are
    // discarded. `taken` is set inside the updater, so the change has to run synchronously.
    const attach: Composers['attach'] = (target, attachments) => {
      let taken: readonly AttachmentSummary[] = [];
      changeOpenDraft(target, (draft) => {
        // The lower bound of 0 matters: one file over the limit would give `slice(0, -1)` and take
        // all but the last. The merge after a failed send sets no limit, so a draft can be that
        // full.
        taken = attachments.slice(0, Math.max(0, INPUT_LIMITS.attachments - draft.attachments.length));
        return { ...draft, attachments: [...draft.attachments, ...taken] };
      });
      if (taken.length < attachments.length) {
        toast.error(attachmentLimit());
        discard(
          target,
          attachments.slice(taken.length).map(({ id }) => id),
        );
      }
      return taken;
    };
    const intake = createAttachmentIntake({
      chatNear: (place) => open.near(place)?.target ?? null,
      onAttached: (target, attachments) => {
        const namesFiles = attachmentReferenceIds(draftOf(target).text).size > 0;
        const references = attach(target, attachments).map(({ id, name }) => serializeAttachmentReference(name, id));
        // Files above the field read as coming first. Where the text names others, the new ones follow them.
        const isStill = drafts.chatOf(target).edit?.isSaving === true;
        // While an edit is being saved the files went to the backup, so their references must not
        // enter the text on screen. Without an open composer the files are attached but not named.
        if (namesFiles && !isStill && references.length > 0) open.of(target)?.insertText(references.join(' '), 'end');
      },
      onFailure: (target, message) => fail(target, new Error(message), 'composer.error.keepAttachments'),
    });

    const outgoing = createOutgoingMessages({
      storage,
      serverOf: ({ serverId }) => servers().find(({ id }) => id === serverId),
    });
    const onlineServers = (): string => JSON.stringify(servers().flatMap(({ id, state }) => (state === 'online' ? [id] : [])));
    // `defer` leaves out the run at setup, so `recheck` first runs on a later change of the
    // tracked servers.
    createEffect(on(onlineServers, () => outgoing.recheck(), { defer: true }));

    const send = async (message: OutgoingMessage): Promise<void> => {
      const { target, draft, chat } = message;
      // Started but not awaited yet, so the field can show the next chat without waiting for
      // storage. A message without a `chat` leaves the field as it is.
      const added = outgoing.send(message);
      if (chat) drafts.show(chat);
      try {
        await added;
      } catch (failure) {
        // `Hello` that failed and `More` written since become `Hello` and `More` on two lines; an
        // empty part adds no line break. A reply chosen since wins over the one of the failed
        // message.
        fail(target, failure, 'composer.error.keepMessage');
        // The words stand in the composer again, before whatever was written since.
        changeDraft(target, (since) => ({
          text: [draft.text, since.text].filter((text) => text !== '').join('\n'),
          attachments: [...draft.attachments, ...since.attachments],
          replyToMessageId: since.replyToMessageId ?? draft.replyToMessageId,
        }));
      }
    };

    // An open editor inserts the text itself; otherwise it is added to the end of the stored
    // draft.
    const insertText: Composers['insertText'] = (target, text) => {
      const composer = open.of(target);
      if (composer) composer.insertText(text);
      else changeDraft(target, (draft) => ({ ...draft, text: draft.text + text }));
      open.focus(target);
    };

    return {
      ...outgoing,
      draftOf,
      changeDraft,
      areLoaded: drafts.areLoaded,
      open,
      focusComposer: (target) => open.focus(target),
      insertText,
      // The space at the end keeps the next words apart from the tag.
      insertQuote: (target, quoteId, passage) => insertText(target, `${serializeChatTagReference('quote', passage, quoteId)} `),
      replyTo: (target, replyToMessageId) => {
        changeDraft(target, (draft) => ({ ...draft, replyToMessageId }));
        open.focus(target);
      },

      isImporting: (target) => intake.importsOf(target) > 0,
      // A full draft is refused before anything is imported. If there is room for only some of the
      // files, they are all imported and `attach` turns the surplus away.
      importFiles: async (target, files) => {
        if (draftOf(target).attachments.length >= INPUT_LIMITS.attachments) throw new Error(attachmentLimit());
        return intake.importFiles(target, files);
      },
      attach,
      discard,

      // An empty draft, a running import or a save in progress makes this do nothing, and errors
      // on show stay. An edit that is still live is saved back to the queue. A lost one goes out
      // as a new message, because there is no queued message left to change.
      submit: (target, isForQueue) => {
        const { draft, edit } = drafts.chatOf(target);
        if (isEmptyDraft(draft) || intake.importsOf(target) > 0 || edit?.isSaving) return;
        clearUiErrors(target);
        if (edit && !edit.isLost && target.kind === 'agent') return void queueEdits.save(target);
        // The files of a message that has started went with it.
        const attachments = draft.attachments.filter(({ id }) => !edit?.originalAttachmentIds.includes(id));
        // `chat` is what the field shows next: the draft set aside when the edit began, or an
        // empty one. With no edit, the filter above keeps every file.
        void send({
          target,
          draft: { ...draft, text: withoutBlankEnds(draft.text), attachments },
          isForQueue,
          chat: { target, draft: edit?.backup ?? EMPTY_DRAFT, edit: null },
        });
      },
      // Goes past the draft: `chat: null` leaves what a person is writing untouched. If it cannot
      // be kept, its text is still put into the draft by `send`.
      sendMessage: (target, { text, replyToMessageId = null, onStored }) =>
        void send({ target, draft: { text, attachments: [], replyToMessageId }, isForQueue: false, chat: null, onStored }),
      // `editSend` replaces the whole chat, so it may be offered only where no words and no edit
      // would be lost.
      canEditSend: ({ target }) => isEmptyDraft(draftOf(target)) && drafts.chatOf(target).edit === null,
      editSend: async (pending) => {
        const { target } = pending;
        // The callback gives `takeBack` the chat that belongs to the message once it is a draft
        // again. If the message can no longer be taken back, the field stays as it is.
        const taken = await outgoing.takeBack(pending, ({ draft }) => ({ target, draft, edit: null }));
        if (!taken) return;
        drafts.show({ target, draft: taken.draft, edit: null });
        open.focus(target);
      },
      dismissSend: async (pending) => {
        // The null means that no draft takes the message's place. Its files are discarded only if
        // it was really taken back; otherwise it may still need them.
        const taken = await outgoing.takeBack(pending, () => null);
        if (taken) {
          discard(
            taken.target,
            taken.draft.attachments.map(({ id }) => id),
          );
        }
      },

      queueEditOf: (target) => drafts.chatOf(target).edit,
      editQueuedMessage: async (target, delivery) => {
        // The focus waits for the edit to begin. If that rejects, the focus stays put and the
        // caller gets the failure.
        await queueEdits.begin(target, delivery);
        open.focus(target);
      },
      cancelQueuedMessageEdit: queueEdits.cancel,
      endQueuedMessageEdit: queueEdits.end,
    };
  },
});
export const ComposersProvider = composers.provider;
export const useComposers = composers.use;
