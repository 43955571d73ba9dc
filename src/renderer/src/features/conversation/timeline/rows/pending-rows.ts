/**
 * Messages on their way stand in the chat at once, and keep their place when their host has them: history, receipts and events
 * arrive in any order, and the host's clock may be wrong. So a place is never decided by time, only by what was shown before.
 */
import { type PendingSend, pendingSendRowId } from '../../../composer/outgoing/pending-send.ts';
import type { AgentMessage } from '../../model/agent-message.ts';
import { plainRecord } from '../../model/stored-record.ts';

/** By the host's id of a message: the key of the row that stood there before the host had it. */
export type SentRowKeys = ReadonlyMap<string, string>;
/** Those of messages that are still on their way are kept beyond it. */
const SENT_ROW_KEYS_KEPT = 200;

export const pendingRow = (send: PendingSend): AgentMessage => {
  const { draft, createdAt, state, clientMessageId } = send;
  return {
    id: pendingSendRowId(send),
    author: 'you',
    kind: 'text',
    body: draft.text,
    createdAt,
    attachments: [...draft.attachments],
    replyToMessageId: draft.replyToMessageId,
    desktopSendId: clientMessageId,
    ...(state === 'failed' && { status: 'failed' }),
  };
};

/** Answers the same map when nothing is new. */
export const rememberPendingRowKeys = (
  known: SentRowKeys,
  sends: readonly PendingSend[],
  transcript: readonly AgentMessage[],
): SentRowKeys => {
  const found = new Map<string, string>();
  const unconfirmed = new Map<string, string>();
  for (const send of sends) {
    if (send.messageId === null) unconfirmed.set(send.clientMessageId, pendingSendRowId(send));
    else if (!known.has(send.messageId)) found.set(send.messageId, pendingSendRowId(send));
  }
  if (unconfirmed.size > 0) {
    for (const row of transcript) {
      const { id, author, desktopSendId } = plainRecord(row);
      const key = author === 'you' ? unconfirmed.get(desktopSendId ?? '') : undefined;
      if (key !== undefined && !known.has(id)) found.set(id, key);
    }
  }
  if (found.size === 0 && known.size <= SENT_ROW_KEYS_KEPT) return known;
  const next = new Map([...known, ...found]);
  const isPending = new Set(sends.map(pendingSendRowId));
  for (const [id, key] of next) {
    if (next.size <= SENT_ROW_KEYS_KEPT) break;
    if (!isPending.has(key)) next.delete(id);
  }
  return next.size === known.size && found.size === 0 ? known : next;
};

export interface KeyedRow {
  readonly key: string;
  readonly row: AgentMessage;
}

/** `shownKeys`: the rows as they were drawn last, in their order. */
export const placePendingMessages = (
  transcript: readonly KeyedRow[],
  pending: readonly KeyedRow[],
  shownKeys: readonly string[],
): readonly KeyedRow[] => {
  const local = new Map(pending.map((row) => [row.key, row]));
  // A message that its host has takes the place of the one on its way.
  for (const row of transcript) if (row.key !== plainRecord(row.row).id) local.set(row.key, row);
  if (local.size === 0) return transcript;

  const isHost = new Set(transcript.map(({ key }) => key));
  const placed = new Set<string>();
  /** Below each row of the host; those above the first common one have no anchor. */
  const below = new Map<string | null, KeyedRow[]>();
  let anchor: string | null = null;
  let firstCommon: string | null = null;
  for (const key of shownKeys) {
    const row = local.get(key);
    if (row && !placed.has(key)) {
      placed.add(key);
      below.set(anchor, [...(below.get(anchor) ?? []), row]);
    } else if (!row && isHost.has(key)) {
      anchor = key;
      firstCommon ??= key;
    }
  }

  const fresh = pending.filter((row) => !placed.has(row.key) && local.get(row.key) === row);
  if (placed.size === 0) return [...transcript, ...fresh];
  const leading = below.get(null) ?? [];
  return [
    ...(firstCommon === null ? leading : []),
    ...transcript.flatMap((row) => {
      if (placed.has(row.key)) return [];
      return [...(row.key === firstCommon ? leading : []), row, ...(below.get(row.key) ?? [])];
    }),
    ...fresh,
  ];
};
