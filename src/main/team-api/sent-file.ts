/** A file that a handler answers with. It is read while it is sent. */
export class SentFile {
  readonly path: string;
  readonly name: string;
  readonly mimeType: string;

  constructor({ path, name, mimeType }: Pick<SentFile, 'path' | 'name' | 'mimeType'>) {
    this.path = path;
    this.name = name;
    this.mimeType = mimeType;
  }
}
export const isSentFile = (value: unknown): value is SentFile => value instanceof SentFile;
