/** What redaction writes in place of what it removes. */
export const REDACTED = '[redacted]';
export const REDACTED_EMAIL = '[redacted-email]';
/** In place of a registered value that is itself a word such as "password": later rules still know it as a label. */
export const REDACTED_LABEL = '[redacted-label]';
export const CIRCULAR = '[circular]';
export const TOO_DEEP = '[too deep]';
export const UNSERIALIZABLE = '[unserializable]';
export const hiddenMark = (hidden: string): string => `[hidden: ${hidden.length} characters]`;

const MARK = /\[(?:redacted(?:-email|-label)?|circular|too deep|unserializable|hidden: \d{1,16} characters)\]/y;

/** The length of the mark that begins at a position, or 0. */
export const markLength = (text: string, start: number): number => {
  MARK.lastIndex = start;
  return MARK.exec(text)?.[0].length ?? 0;
};

const SECRET_MARKS = /\[redacted(?:-email|-label)?\]/g;
/** How many secrets were masked in a text. */
export const countSecretMarks = (text: string): number => text.match(SECRET_MARKS)?.length ?? 0;
