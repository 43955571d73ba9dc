/** Items of Muse in the words of the client contract. Muse sends the whole of an item with each change. */
import { type DynamicRecord, isDynamicRecord, isNumber, isString } from '@tevu/contracts/runtime-values';
import type { ThreadItem } from '../contract.ts';

export interface MuseItem {
  readonly itemId: string;
  readonly kind: string;
  readonly status: string;
  readonly revision: number;
  readonly turnId?: string;
  readonly text?: string;
  readonly summary?: readonly string[];
  readonly args?: string;
  readonly visibleOutput?: string;
  readonly commandText?: string;
  readonly exitCode?: number;
  readonly failureReason?: string;
  readonly tool?: string;
}

/**
 * The optional fields that hold plain text. readMuseItem copies them and fieldsOf cleans them, so
 * a new text field must be added here to pass through both.
 */
const TEXTS = ['turnId', 'text', 'args', 'visibleOutput', 'commandText', 'failureReason', 'tool'] as const;

/**
 * Gives null without a text itemId and kind. Other gaps are filled: a missing status counts as
 * 'completed', a missing revision as 0, and absent or null texts are left out.
 */
export const readMuseItem = (value: unknown): MuseItem | null => {
  if (!isDynamicRecord(value) || !isString(value.itemId) || !isString(value.kind)) return null;
  const { exitCode, itemId, kind, revision, status, summary } = value;
  // A value that is not text is kept as JSON: args of { path: 'a' } become '{"path":"a"}'.
  const asText = (field: unknown) => (isString(field) ? field : JSON.stringify(field));
  return {
    ...{ itemId, kind, status: isString(status) ? status : 'completed', revision: isNumber(revision) ? revision : 0 },
    ...Object.fromEntries(
      TEXTS.flatMap((key) => (value[key] === undefined || value[key] === null ? [] : [[key, asText(value[key])]])),
    ),
    ...(Array.isArray(summary) && { summary: summary.filter(isString) }),
    ...(isNumber(exitCode) && { exitCode }),
  };
};

export const museThreadItem = (item: MuseItem): ThreadItem => {
  const { args = '', commandText = '', exitCode = null, failureReason = null, itemId: id, kind, status, visibleOutput } = item;
  const { summary = [], text = '', tool } = item;
  switch (kind) {
    case 'agentMessage':
      return { type: kind, id, status, text };
    case 'userMessage':
      return { type: kind, id, status, content: [{ type: 'inputText', text }] };
    case 'reasoning':
      return { type: kind, id, status, summary: summary.map((part) => ({ type: 'summaryText', text: part })) };
    case 'userShell':
    case 'commandExecution':
      return { type: 'commandExecution', id, status, command: commandText, aggregatedOutput: visibleOutput ?? '', exitCode };
    case 'compaction':
      return { type: 'contextCompaction', id, status };
    // Any kind not named above is shown as a tool call, so a new kind still appears. Without a
    // tool name the kind stands in for it.
    default: {
      // Only missing output falls back to text; an empty output stays empty.
      const result = visibleOutput ?? text;
      return {
        type: 'mcpToolCall',
        id,
        status,
        server: 'muse',
        tool: tool ?? kind,
        arguments: args,
        result,
        error: failureReason,
      };
    }
  }
};

/**
 * Takes secrets out of a text that still grows. Its end is held back when a secret could begin there, so that no piece of one is
 * ever shown.
 */
export class GrowingTexts {
  readonly #redact: (text: string) => string;
  /**
   * Asked again on each call of shown, so a secret that becomes known later counts from then on.
   */
  readonly #secrets: () => Iterable<string>;

  constructor(redact: (text: string) => string, secrets: () => Iterable<string>) {
    this.#redact = redact;
    this.#secrets = secrets;
  }

  /**
   * Takes the whole text so far, not just the new piece, since nothing is kept between calls. With
   * the secret 'abcdef', 'key abc' gives 'key '; once the text has grown to 'key abcx', all of it
   * is given.
   */
  shown(text: string): string {
    const clean = this.#redact(text);
    let held = 0;
    for (const secret of this.#secrets()) {
      // Tries the longest tail first and stops at the first match. It begins one short of the
      // whole secret, as whole ones are left to redact. held carries over between secrets, so a
      // later one can only lengthen it.
      for (let length = Math.min(secret.length - 1, clean.length); length > held; length--) {
        if (secret.startsWith(clean.slice(-length))) held = length;
      }
    }
    return clean.slice(0, clean.length - held);
  }
}

/**
 * Cleans a copy and leaves the item as it was. turnId is passed over because it is an identifier,
 * and each summary part is cleaned by itself.
 */
export const fieldsOf = (item: MuseItem, clean: (text: string) => string): MuseItem => ({
  ...item,
  ...Object.fromEntries(TEXTS.flatMap((key) => (item[key] === undefined || key === 'turnId' ? [] : [[key, clean(item[key])]]))),
  ...(item.summary && { summary: item.summary.map(clean) }),
});

export type MuseQuestion = DynamicRecord;
/** How Muse reads the answers: an offered choice apart from what the person wrote. */
export const museAnswer = (question: MuseQuestion, answers: readonly string[]): DynamicRecord => {
  // An option may be a record with a label or the bare value.
  const offered = (Array.isArray(question.options) ? question.options : []).map((option) =>
    isDynamicRecord(option) ? option.label : option,
  );
  const selected = answers.filter((answer) => offered.includes(answer));
  const free = answers.filter((answer) => !offered.includes(answer)).join('\n');
  // A question without a selection record counts as single, and then only the first chosen label
  // is sent.
  const isSingle = !isDynamicRecord(question.selection) || question.selection.mode === 'single';
  // With 'Red' and 'Blue' offered, the answers 'Red' and 'dark' give selectedLabel 'Red' and note
  // 'dark'; 'dark' alone gives freeText 'dark'. With no answers only the questionId remains.
  return {
    questionId: question.id,
    ...(selected.length > 0 && (isSingle ? { selectedLabel: selected[0] } : { selectedLabels: selected })),
    ...(free !== '' && (selected.length > 0 ? { note: free } : { freeText: free })),
  };
};
