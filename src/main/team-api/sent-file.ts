import { type FileHandle, open } from 'node:fs/promises';

export interface OpenSentFile {
  readonly file: FileHandle;
  readonly name: string;
  readonly mimeType: string;
}

/** A file that a handler answers with. It is opened when its answer begins, and read while that is sent. */
export class SentFile {
  readonly open: () => Promise<OpenSentFile>;

  constructor(opening: () => Promise<OpenSentFile>) {
    this.open = opening;
  }

  static at({ path, name, mimeType }: { readonly path: string; readonly name: string; readonly mimeType: string }): SentFile {
    return new SentFile(async () => ({ file: await open(path, 'r'), name, mimeType }));
  }
}
export const isSentFile = (value: unknown): value is SentFile => value instanceof SentFile;
