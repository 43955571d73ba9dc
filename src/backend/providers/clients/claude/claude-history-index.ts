/**
 * Where the records of a transcript lie, and which of them belong to the conversation as it stands. A transcript only grows, and
 * can be very long: the index lets a later read look at no more than what was added. It holds no words of the conversation.
 */
import { createHash } from 'node:crypto';
import { closeSync, openSync, rmSync } from 'node:fs';
import { open, stat } from 'node:fs/promises';
import { DatabaseSync } from 'node:sqlite';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { messageText, messageToolResults } from './claude-messages.ts';
import { parseTranscriptRecord, type TranscriptRecord, transcriptLines } from './claude-transcript.ts';

const TABLES = `
  PRAGMA synchronous = OFF;
  CREATE TABLE IF NOT EXISTS entries (
    seq INTEGER PRIMARY KEY AUTOINCREMENT,
    uuid TEXT NOT NULL,
    parent_uuid TEXT,
    type TEXT NOT NULL,
    subtype TEXT,
    offset INTEGER NOT NULL,
    length INTEGER NOT NULL,
    timestamp TEXT,
    -- A step of a helper or of another agent, or words that the program added by itself.
    is_aside INTEGER NOT NULL,
    -- A message of the person, which opens a turn.
    visible_user INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS entries_uuid ON entries (uuid);
  CREATE TABLE IF NOT EXISTS selected (seq INTEGER PRIMARY KEY);
  CREATE TABLE IF NOT EXISTS history_meta (key TEXT PRIMARY KEY, value TEXT NOT NULL);
`;

/** Opens it, or begins anew with a file that cannot be read. */
export const openHistoryIndex = (path: string): DatabaseSync => {
  const openTables = () => {
    closeSync(openSync(path, 'a', 0o600));
    const database = new DatabaseSync(path, { timeout: 5000 });
    try {
      database.exec(TABLES);
      return database;
    } catch (failure) {
      database.close();
      throw failure;
    }
  };
  try {
    return openTables();
  } catch {
    rmSync(path, { force: true });
    return openTables();
  }
};

const SCAN_FINGERPRINT_BYTES = 4096;

const hashOf = async (path: string, start: number, end: number): Promise<string> => {
  const length = Math.max(0, end - start);
  const file = await open(path);
  try {
    const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, start);
    return createHash('sha256').update(buffer.subarray(0, bytesRead)).digest('hex');
  } finally {
    await file.close();
  }
};

interface ScanState {
  /** The file, its first bytes, and those right before the place where the scan ended. */
  readonly file: string;
  readonly prefixLength: number;
  readonly prefixHash: string;
  readonly scanOffset: number;
  readonly scanHash: string;
}

const readState = (database: DatabaseSync): ScanState | null => {
  const row = database.prepare("SELECT value FROM history_meta WHERE key = 'scan'").get();
  const state: unknown = isString(row?.value) ? JSON.parse(row.value) : null;
  return isDynamicRecord(state) ? (state as unknown as ScanState) : null;
};

const INTERRUPTION = /^\[Request interrupted by user/;
const COMPACTION = /^This session is being continued from a previous conversation/;

const holdsPicture = ({ message }: TranscriptRecord): boolean =>
  isDynamicRecord(message) &&
  Array.isArray(message.content) &&
  message.content.some((block) => isDynamicRecord(block) && block.type === 'image');

/** Whether a person wrote it, as far as the chat shows. */
const isVisibleMessage = (record: TranscriptRecord, isContext: (text: string) => boolean): boolean => {
  const { isCompactSummary, isMeta, message, type } = record;
  if (type !== 'user' || isMeta === true || isCompactSummary === true || messageToolResults(message).length > 0) return false;
  const text = messageText(message, isContext).trim();
  if (text === '') return holdsPicture(record);
  return !INTERRUPTION.test(text) && !COMPACTION.test(text);
};

const textOrNull = (value: unknown): string | null => (isString(value) ? value : null);

/** Brings the index up to the end of the transcript. A failure leaves it as it was. */
export const updateHistoryIndex = async (
  database: DatabaseSync,
  path: string,
  isContext: (text: string) => boolean,
  signal: AbortSignal,
): Promise<void> => {
  const { dev, ino, size } = await stat(path);
  const file = `${dev}:${ino}`;
  const known = readState(database);
  const isKept =
    known !== null &&
    known.file === file &&
    known.scanOffset <= size &&
    known.prefixHash === (await hashOf(path, 0, known.prefixLength)) &&
    known.scanHash === (await hashOf(path, Math.max(0, known.scanOffset - SCAN_FINGERPRINT_BYTES), known.scanOffset));
  if (isKept && known.scanOffset === size) return;

  database.exec('BEGIN IMMEDIATE');
  try {
    if (!isKept) database.exec('DELETE FROM entries; DELETE FROM selected; DELETE FROM history_meta;');
    const insert = database.prepare(`
      INSERT INTO entries (uuid, parent_uuid, type, subtype, offset, length, timestamp, is_aside, visible_user)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)
    `);
    let scanOffset = isKept ? known.scanOffset : 0;
    for await (const { length, offset, text } of transcriptLines(path, scanOffset, size)) {
      signal.throwIfAborted();
      scanOffset = offset + length + 1;
      const record = parseTranscriptRecord(text);
      if (record === null) continue;
      const { isMeta, isSidechain, parentUuid, subtype, teamName, timestamp, type, uuid } = record;
      const isAside = isSidechain === true || isMeta === true || isString(teamName);
      const place = [uuid, textOrNull(parentUuid), type, textOrNull(subtype), offset, length, textOrNull(timestamp)] as const;
      insert.run(...place, Number(isAside), Number(!isAside && isVisibleMessage(record, isContext)));
    }
    selectBranch(database, signal);
    const prefixLength = Math.min(SCAN_FINGERPRINT_BYTES, scanOffset);
    const state: ScanState = {
      ...{ file, prefixLength, scanOffset, prefixHash: await hashOf(path, 0, prefixLength) },
      scanHash: await hashOf(path, Math.max(0, scanOffset - SCAN_FINGERPRINT_BYTES), scanOffset),
    };
    database.prepare("INSERT OR REPLACE INTO history_meta VALUES ('scan', ?)").run(JSON.stringify(state));
    database.exec('COMMIT');
  } catch (failure) {
    database.exec('ROLLBACK');
    throw failure;
  }
};

/** The conversation is what leads to its newest message. Behind a compaction it goes on with what was said before. */
const selectBranch = (database: DatabaseSync, signal: AbortSignal): void => {
  const newest = database.prepare(
    "SELECT seq FROM entries WHERE is_aside = 0 AND type IN ('user', 'assistant') ORDER BY seq DESC LIMIT 1",
  );
  const bySeq = database.prepare('SELECT seq, parent_uuid, subtype FROM entries WHERE seq = ?');
  const parent = database.prepare('SELECT seq FROM entries WHERE uuid = ? AND seq < ? ORDER BY seq DESC LIMIT 1');
  const before = database.prepare('SELECT seq FROM entries WHERE seq < ? AND is_aside = 0 ORDER BY seq DESC LIMIT 1');
  const isSelected = database.prepare('SELECT seq FROM selected WHERE seq = ?');
  const added: number[] = [];
  let seq = newest.get()?.seq;
  while (typeof seq === 'number' && !isSelected.get(seq)) {
    signal.throwIfAborted();
    added.push(seq);
    const { parent_uuid: uuid, subtype } = bySeq.get(seq) ?? {};
    if (isString(uuid)) seq = parent.get(uuid, seq)?.seq;
    else seq = subtype === 'compact_boundary' ? before.get(seq)?.seq : undefined;
  }
  // What followed the place where the branches part is no longer shown.
  database.prepare('DELETE FROM selected WHERE seq > ?').run(typeof seq === 'number' ? seq : -1);
  const insert = database.prepare('INSERT INTO selected VALUES (?)');
  for (const one of added) insert.run(one);
};

export interface IndexedTurn {
  readonly id: string;
  readonly timestamp: string | null;
  readonly start: number;
  readonly end: number;
}

/** The newest first. */
export const indexedTurns = (database: DatabaseSync): IndexedTurn[] => {
  const rows = database
    .prepare('SELECT seq, uuid, timestamp FROM entries JOIN selected USING (seq) WHERE visible_user = 1 ORDER BY seq DESC')
    .all();
  return rows.map(({ seq, timestamp, uuid }, index) => ({
    ...{ id: String(uuid), timestamp: textOrNull(timestamp), start: Number(seq) },
    end: Number(rows[index - 1]?.seq ?? Number.MAX_SAFE_INTEGER),
  }));
};

/** Where the messages of a turn lie in the transcript. */
export const turnRecords = (database: DatabaseSync, { end, start }: IndexedTurn): { offset: number; length: number }[] =>
  database
    .prepare(`
      SELECT offset, length FROM entries JOIN selected USING (seq)
      WHERE seq >= ? AND seq < ? AND is_aside = 0 AND type IN ('user', 'assistant') ORDER BY seq
    `)
    .all(start, end)
    .map(({ length, offset }) => ({ length: Number(length), offset: Number(offset) }));
