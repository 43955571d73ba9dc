/** The files in which Claude Code keeps its sessions: one JSON record in each line. */
import { createReadStream } from 'node:fs';
import { access, type FileHandle, readdir, realpath } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { type DynamicRecord, isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import { LineTooLongError } from '../json-lines.ts';

/** Holds a message with several large pictures. */
const MAX_TRANSCRIPT_RECORD_BYTES = 268_435_456;

const exists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  );

export interface TranscriptPlace {
  readonly sessionId: string;
  readonly cwd?: string | undefined;
  readonly environment: NodeJS.ProcessEnv;
  /** Also when the session was held in another folder. */
  readonly isAnywhere?: boolean;
}

export const findTranscript = async ({ cwd, environment, isAnywhere, sessionId }: TranscriptPlace): Promise<string | null> => {
  if (!/^[\w-]+$/.test(sessionId)) return null;
  const { CLAUDE_CODE_PROJECT_DIR_NAME: named, CLAUDE_CONFIG_DIR: configured } = { ...process.env, ...environment };
  const projects = join(configured || join(homedir(), '.claude'), 'projects');
  const folders = cwd === undefined ? [] : [resolve(cwd), await realpath(cwd).catch(() => cwd)];
  const usual = [...(named ? [named] : []), ...folders.map((folder) => folder.replace(/[^a-zA-Z0-9]/g, '-'))];
  const others = isAnywhere ? await readdir(projects).catch(() => []) : [];
  for (const project of new Set([...usual, ...others])) {
    const path = join(projects, project, `${sessionId}.jsonl`);
    if (await exists(path)) return path;
  }
  return null;
};

export interface TranscriptLine {
  readonly offset: number;
  /** In bytes, with a carriage return and without the line feed. */
  readonly length: number;
  readonly text: string;
}

const LINE_FEED = 0x0a;

/** The whole lines between two places of the file. One that still grows is left out. */
export async function* transcriptLines(path: string, start: number, end: number): AsyncGenerator<TranscriptLine> {
  if (start >= end) return;
  let held: Buffer[] = [];
  let heldBytes = 0;
  let offset = start;
  for await (const chunk of createReadStream(path, { start, end: end - 1, highWaterMark: 262_144 }) as AsyncIterable<Buffer>) {
    let from = 0;
    for (let feed = chunk.indexOf(LINE_FEED); feed !== -1; feed = chunk.indexOf(LINE_FEED, from)) {
      const length = heldBytes + feed - from;
      const line = Buffer.concat([...held, chunk.subarray(from, feed)], length);
      yield { offset, length, text: line.toString('utf8') };
      offset += length + 1;
      held = [];
      heldBytes = 0;
      from = feed + 1;
    }
    if (from === chunk.length) continue;
    held.push(chunk.subarray(from));
    heldBytes += chunk.length - from;
    if (heldBytes > MAX_TRANSCRIPT_RECORD_BYTES) throw new LineTooLongError('Claude');
  }
}

const TYPES = ['user', 'assistant', 'system', 'progress', 'attachment'];
export interface TranscriptRecord extends DynamicRecord {
  readonly uuid: string;
  readonly type: string;
}
/** Null for a line that is no part of the conversation. */
export const parseTranscriptRecord = (line: string): TranscriptRecord | null => {
  try {
    const value: unknown = JSON.parse(line);
    const isRecord = isDynamicRecord(value) && isString(value.uuid) && isString(value.type) && TYPES.includes(value.type);
    return isRecord ? (value as TranscriptRecord) : null;
  } catch {
    return null;
  }
};

export const readTranscriptRecord = async (
  file: FileHandle,
  { length, offset }: { readonly length: number; readonly offset: number },
): Promise<TranscriptRecord> => {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, offset);
  const record = bytesRead === length ? parseTranscriptRecord(buffer.toString('utf8')) : null;
  if (record === null) throw new Error('Claude transcript changed while it was being read.');
  return record;
};
