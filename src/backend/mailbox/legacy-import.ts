/*
 * Moves the messages, deliveries, drafts, generated attachments and idempotency keys of one JSON
 * file into database rows. A marker row in projection_queue_state ends every later call early, and
 * it goes into the same write as the records. The file is backed up before it is parsed, because
 * records that fail their rule are logged and left out of the rows. Messages are read first:
 * deliveries and keys are kept only if their message was readable.
 */
import { readFile } from 'node:fs/promises';
import type { Rule } from '@tevu/contracts/decoder-kit';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { Effect } from 'effect';
import { isMissingFileError } from '../core/atomic-files.ts';
import { causeHelpers } from '../core/effect-boundary.ts';
import { createTevuLogger } from '../core/logger.ts';
import { StoredStateFailure } from '../core/stored-state-failure.ts';
import { toCurrentMailboxMessage, withAgentNames } from '../database/schema/mailbox-names.ts';
import type { TevuDatabase } from '../database/tevu-database.ts';
import type { MailboxState } from './mailbox-state.ts';
import {
  type StoredDelivery,
  type StoredDraft,
  type StoredGeneratedAttachment,
  type StoredMessage,
  storedDelivery,
  storedDraft,
  storedGeneratedAttachment,
  storedMessage,
} from './records.ts';

const logger = createTevuLogger('mailbox');
const { io, sync } = causeHelpers(StoredStateFailure);

/** Its row says that the file of older builds was taken over; no agent id holds a colon. */
const MAILBOX_METADATA_ROW = 'mailbox:metadata';
/**
 * The lookahead demands a full lowercase UUID but does not consume it, so only the prefix is
 * replaced. A word such as "bot-tom" stays as it is.
 */
const OLD_AGENT_ID = /\bbot-(?=[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}\b)/g;

const readIfPresent = async (path: string): Promise<string | null> => {
  try {
    return await readFile(path, 'utf8');
  } catch (failure) {
    // A missing file is an ordinary case. Other read errors must go up, since a null here would
    // lead to the marker being written without the records.
    if (isMissingFileError(failure)) return null;
    throw failure;
  }
};

/** The records that can be read. The others stay in the backup of the file. */
const readList = <T>(rule: Rule<T>, value: unknown, upgrade: (element: unknown) => unknown = withAgentNames): T[] => {
  // Anything but an array counts as an empty list. The upgrade runs before the rule, so old shapes
  // are judged in their new form.
  const elements = Array.isArray(value) ? value.map((element) => upgrade(element)) : [];
  const records = elements.filter(rule.is);
  if (records.length < elements.length) {
    logger.error('Some records of the old mailbox file could not be read.', { count: elements.length - records.length });
  }
  return records;
};

/** Older builds kept the whole mailbox in one file. Takes it over once. */
export const importLegacyMailbox = Effect.fn('MailboxStore.importLegacyMailbox')(function* (
  state: MailboxState,
  database: TevuDatabase,
  path: string,
) {
  const isDone = database.connection.row('SELECT 1 FROM projection_queue_state WHERE agent_id = ?', MAILBOX_METADATA_ROW);
  if (isDone !== null) return;
  const text = yield* io(() => readIfPresent(path));
  if (text !== null) yield* database.backupLegacyFile(path);
  // With no file, an empty object is imported, which still writes the marker. A file that turns up
  // later is then ignored.
  yield* sync(() => importText(state, text ?? '{}'));
});

const importText = (state: MailboxState, text: string): void => {
  const file: unknown = JSON.parse(text.replace(OLD_AGENT_ID, 'agent-'));
  if (!isDynamicRecord(file)) throw new Error('Stored mailbox projection is invalid.');
  const messages = new Map(
    readList<StoredMessage>(storedMessage, file.messages, toCurrentMailboxMessage).map((message) => [message.id, message]),
  );
  // An older delivery can lack its order; the place in the list stands for it.
  const deliveries = readList<StoredDelivery>(storedDelivery, file.deliveries, (element) => {
    const delivery = withAgentNames(element);
    // The spread comes last, so an order that the delivery already has wins over 0.
    return isDynamicRecord(delivery) ? { queueOrder: 0, ...delivery } : delivery;
  });
  // The sort is stable: deliveries with equal order keep their place in the list.
  const inOrder = deliveries.toSorted((one, other) => one.queueOrder - other.queueOrder);
  state.write('mailbox.legacy-imported', (rows) => {
    for (const message of messages.values()) rows.putMessage(message);
    // Three deliveries get the orders -3, -2 and -1. One without a readable message is skipped but
    // still uses up its place, which leaves a harmless gap.
    for (const [place, delivery] of inOrder.entries()) {
      const message = messages.get(delivery.messageId);
      // Before everything that this build will queue.
      if (message) rows.putDelivery({ delivery: { ...delivery, queueOrder: place - inOrder.length }, message });
    }
    // Drafts are stamped with the time of the import, so their lifetime starts anew here.
    for (const draft of readList<StoredDraft>(storedDraft, file.drafts)) rows.putDraft(draft);
    for (const one of readList<StoredGeneratedAttachment>(storedGeneratedAttachment, file.generatedAttachments)) {
      rows.putGenerated(one);
    }
    for (const [key, messageId] of Object.entries(isDynamicRecord(file.idempotency) ? file.idempotency : {})) {
      const message = isString(messageId) ? messages.get(messageId) : undefined;
      if (message) rows.putKey(key, message);
    }
    rows.connection.run(
      `INSERT INTO projection_queue_state (agent_id, paused, metadata_json, last_event_sequence) VALUES (?, 0, '{}', ?)`,
      MAILBOX_METADATA_ROW,
      rows.sequence,
    );
  });
};
