import { withoutMarkPiles } from '../drawing/mark-piles.ts';

/** What a piece of code is, as far as colours tell it. */
export type CodeKind =
  'keyword' | 'function' | 'number' | 'string' | 'comment' | 'type' | 'name' | 'added' | 'removed' | 'redacted';

export interface CodeToken {
  readonly text: string;
  /** Absent for plain code. */
  readonly kind?: CodeKind | undefined;
}

/** Without its line break. */
export interface CodeLine {
  readonly text: string;
  /** Absent until the line is highlighted. */
  readonly tokens?: readonly CodeToken[] | undefined;
}

/** The lines of a code, each with its colours when the same line had them before. */
export const codeLines = (code: string, before: readonly CodeLine[]): readonly CodeLine[] =>
  withoutMarkPiles(code)
    .split('\n')
    .map((text, index) => {
      const earlier = before[index];
      return earlier?.text === text ? earlier : { text };
    });
