import { createReadStream } from 'node:fs';
import { stat } from 'node:fs/promises';
import { Readable } from 'node:stream';

/** Bytes of a known number that are read when somebody takes them, piece by piece. */
export interface ByteSource {
  readonly size: number;
  /** The bytes from `start` up to, not including, `end`. */
  read(start: number, end: number): Readable;
}

/** What an answer may carry. */
export type Body = string | Uint8Array | ByteSource;

/** A file as it is now; its bytes are read when they are taken. */
export const fileBody = async (path: string): Promise<ByteSource> => {
  const file = await stat(path);
  if (!file.isFile()) throw new Error('Not a regular file.');
  return {
    size: file.size,
    read: (start, end) => (end > start ? createReadStream(path, { start, end: end - 1 }) : Readable.from([])),
  };
};

export const byteSource = (body: Body): ByteSource => {
  if (typeof body === 'object' && 'read' in body) return body;
  const bytes = typeof body === 'string' ? Buffer.from(body) : Buffer.from(body.buffer, body.byteOffset, body.byteLength);
  return { size: bytes.length, read: (start, end) => Readable.from([bytes.subarray(start, end)]) };
};
