/** What stands in place of a secret that the host took out of a text. */
const marks = /\[redacted(?:-email)?\]/g;

export interface RedactedText {
  /** One more than there are marks. */
  readonly parts: readonly string[];
  readonly marks: readonly string[];
}

/** A text cut at the places where secrets were taken out. */
export const splitRedacted = (text: string): RedactedText => ({ parts: text.split(marks), marks: text.match(marks) ?? [] });

export const hasRedactionMark = (text: string): boolean => text.includes('[redacted');
