/** Turns documents of a word processor into HTML, in a process of its own. */
export interface DocumentPreview {
  /** Null when the document cannot be converted. */
  convert(document: Uint8Array): Promise<string | null>;
}
