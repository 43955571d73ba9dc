import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { causeHelpers } from '../core/effect-boundary.ts';
import { StoredStateFailure } from '../core/stored-state-failure.ts';
import { requiredNumberColumn } from '../database/rows.ts';
import type { FileData, MailboxFiles, PrepareOptions } from './mailbox-files.ts';
import type { MailboxRows } from './mailbox-rows.ts';
import { type MailboxState, readStored } from './mailbox-state.ts';
import { type StoredAttachment, type StoredDraft, storedDraft } from './records.ts';
import { releaseFiles, removeReleasedFiles } from './released-files.ts';
import { attachmentSummaryOf } from './views.ts';

const { rewrap, sync } = causeHelpers(StoredStateFailure);

/** A window can keep an unsent message and its files over many restarts; after this long nobody comes back for them. */
const DRAFT_LIFETIME_MS = 30 * 24 * 60 * 60_000;

/** Files that wait for their message. */
export interface Drafts {
  /** Keeps copies of files that are given by path or as bytes. */
  prepareImportedAttachments(
    paths: readonly string[],
    data: readonly FileData[],
    options?: PrepareOptions,
  ): Effect.Effect<AttachmentSummary[], StoredStateFailure>;
  draftName(draftId: string): string | null;
  /** The team member who sent the draft; null for one of the person at this computer; undefined when there is no such draft. */
  draftOwner(draftId: string): string | null | undefined;
  discardDraft(draftId: string): Effect.Effect<void, StoredStateFailure>;
}

const readDrafts = ({ database }: MailboxState, condition: string, ...values: string[]): StoredDraft[] =>
  database.connection
    .rows(
      `SELECT attachment_id AS id, metadata_json FROM projection_attachments WHERE owner_kind = 'draft' AND ${condition}`,
      ...values,
    )
    .flatMap((row) => readStored<StoredDraft>(storedDraft, row, 'metadata_json') ?? []);

const readDraft = (state: MailboxState, draftId: string): StoredDraft | null =>
  readDrafts(state, 'owner_id = ?', draftId)[0] ?? null;

/** The drafts, in the order asked for. None may be gone or belong to another edit. */
export const requireDrafts = (state: MailboxState, draftIds: readonly string[], editId?: string): StoredDraft[] => {
  const drafts = draftIds.map((id) => {
    const draft = readDraft(state, id);
    if (draft === null) throw new Error(sourceText('error.backend.attachmentDraftGone', { id }));
    return draft;
  });
  if (drafts.some(({ ownerEditId }) => ownerEditId !== undefined && ownerEditId !== editId)) {
    throw new Error(sourceText('error.backend.attachmentInOtherEdit'));
  }
  return drafts;
};

/** The drafts become files of a message, which stores them in the same write. */
export const takeDrafts = (
  state: MailboxState,
  rows: MailboxRows,
  draftIds: readonly string[],
  editId?: string,
): StoredAttachment[] =>
  requireDrafts(state, draftIds, editId).map(({ ownerEditId, ownerMemberId, ...file }) => {
    rows.deleteDraft(file.id);
    return file;
  });

export const draftsOfEdit = (state: MailboxState, editId: string): StoredDraft[] =>
  readDrafts(state, `metadata_json ->> '$.ownerEditId' = ?`, editId);

/** At start: drafts that nobody came back for, unless a queue edit still holds them. */
export const dropOldDrafts = (state: MailboxState): void => {
  const edits = new Set(Array.from(state.open.all(), ({ delivery }) => delivery.editId));
  const old = readDrafts(state, 'created_at < ?', new Date(Date.now() - DRAFT_LIFETIME_MS).toISOString());
  const dropped = old.filter(({ ownerEditId }) => ownerEditId === undefined || !edits.has(ownerEditId));
  if (dropped.length > 0) deleteDrafts(state, 'mailbox.drafts-cleared', dropped);
};

const ownerOf = ({ ownerMemberId }: PrepareOptions = {}) => (ownerMemberId === undefined ? {} : { ownerMemberId });

const deleteDrafts = (state: MailboxState, eventType: string, drafts: readonly StoredDraft[]): void =>
  state.write(eventType, (rows) => {
    for (const { id } of drafts) rows.deleteDraft(id);
    releaseFiles(
      rows,
      eventType,
      drafts.map(({ path }) => path),
    );
  });

export const drafts = (state: MailboxState, files: MailboxFiles): Drafts => {
  const startedAt = new Date().toISOString();

  const assertRoom = (added: number, ownerMemberId: string | null): void => {
    if (added > INPUT_LIMITS.attachments) {
      throw new Error(sourceText('error.attachment.tooMany', { limit: INPUT_LIMITS.attachments }));
    }
    // Those of an earlier run may belong to nobody: they must not use up the room of a person who cannot see them.
    const row = state.database.connection.row(
      `SELECT count(*) AS kept FROM projection_attachments
       WHERE owner_kind = 'draft' AND created_at >= ? AND metadata_json ->> '$.ownerMemberId' IS ?`,
      startedAt,
      ownerMemberId,
    );
    if (row !== null && requiredNumberColumn(row, 'kept') + added > INPUT_LIMITS.draftAttachments) {
      throw new Error(sourceText('error.backend.draftAttachmentLimit', { limit: INPUT_LIMITS.draftAttachments }));
    }
  };

  return {
    prepareImportedAttachments: Effect.fn('MailboxStore.prepareImportedAttachments')(function* (paths, data, options) {
      const added = paths.length + data.length;
      if (added === 0) return [];
      yield* sync(() => assertRoom(added, options?.ownerMemberId ?? null));
      const prepared = yield* rewrap(files.prepareDrafts(paths, data, options));
      const store = () =>
        state.write('attachments.prepared', (rows) => {
          for (const draft of prepared) rows.putDraft({ ...draft, ...ownerOf(options) });
        });
      const removeAll = Effect.forEach(prepared, ({ path }) => Effect.ignore(files.removeFile(path)), { discard: true });
      yield* sync(store).pipe(Effect.tapError(() => removeAll));
      return prepared.map(attachmentSummaryOf);
    }),

    draftName: (draftId) => readDraft(state, draftId)?.name ?? null,
    draftOwner: (draftId) => {
      const draft = readDraft(state, draftId);
      return draft === null ? undefined : (draft.ownerMemberId ?? null);
    },

    discardDraft: Effect.fn('MailboxStore.discardDraft')(function* (draftId) {
      const draft = readDraft(state, draftId);
      if (draft === null) return;
      yield* sync(() => deleteDrafts(state, 'attachments.discarded', [draft]));
      yield* removeReleasedFiles(state, files);
    }),
  };
};
