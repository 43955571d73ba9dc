/**
 * A card as ordinary questions, for clients that know no cards. The answers to the questions read back to the answer to
 * the card, and every answer to the card can be told as answers to the questions.
 */
import { clipText } from './clip-text.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import type { AgentPromptQuestion, PromptAnswers } from './prompts.ts';
import { ownValue } from './runtime-values.ts';
import { UI_CHOICE_VALUES_KEY, type UiBlockResponse, validateUiBlockResponse } from './ui-block-state.ts';
import {
  isSecretFormField,
  labelKey,
  UI_BLOCK_LIMITS,
  UI_BLOCK_SUBMIT_ACTION_ID,
  UI_BLOCK_TEXT_ACTION_ID,
  type UiBlockSpec,
  type UiFormField,
  uiSelectRows,
} from './ui-blocks.ts';

/**
 * A confirm keeps this answer in one record with the picks of its select rows, which are keyed by
 * `row.select`. A row with the same id would overwrite the pressed button.
 */
export const UI_CONFIRM_ACTION_QUESTION_ID = '_action';
export const UI_QUICK_REPLIES_QUESTION_ID = '_reply';
export const UI_CHOICE_QUESTION_ID = 'choice';

interface Option {
  label: string;
  description?: string | undefined;
}
interface NamedOption {
  id: string;
  label: string;
}
/**
 * Cuts the texts to INPUT_LIMITS, so that a card with long texts still gives a valid question.
 * Without listed options the person answers freely, and `multiSelect` falls away too, as there is
 * nothing to tick.
 */
const question = (
  id: string,
  header: string,
  body: string,
  options: Option[] | null,
  { isSecret = false, multiSelect = false } = {},
): AgentPromptQuestion => {
  // A question lists few options; a longer list is told in words and answered in words.
  const listed = options && options.length <= INPUT_LIMITS.promptOptions ? options : null;
  // A body `Which?` with too many options becomes `Which?` followed by the lines `- A`, `- B` and
  // so on. Descriptions are left out, and the clip below may cut the end of the list.
  const told = options && !listed ? `${body}\n${options.map((option) => `- ${option.label}`).join('\n')}` : body;
  return {
    id,
    header: clipText(header, INPUT_LIMITS.promptHeader),
    question: clipText(told, INPUT_LIMITS.promptQuestion),
    isSecret,
    ...(multiSelect && listed && { multiSelect }),
    options:
      listed?.map(({ label, description = '' }) => ({
        label: clipText(label, INPUT_LIMITS.promptOptionLabel),
        description: clipText(description, INPUT_LIMITS.promptOptionDescription),
      })) ?? null,
  };
};

const texts = (options: readonly string[]): Option[] => options.map((label) => ({ label }));
const fieldName = (field: UiFormField): string => field.label ?? field.id;

const formQuestion = (title: string, field: UiFormField): AgentPromptQuestion => {
  const body = field.kind === 'date' ? `${title} (YYYY-MM-DD)` : title;
  const isSecret = isSecretFormField(field);
  return question(field.id, fieldName(field), body, 'options' in field ? texts(field.options) : null, { isSecret });
};

/**
 * The question ids are the keys that uiBlockAnswersFromResponse writes and structuredResponse
 * reads, so the three must change together. The order counts too: an answer in words is stored
 * under the first question, which for a confirm is the one about the button.
 */
export const uiBlockFallbackQuestions = (spec: UiBlockSpec): AgentPromptQuestion[] => {
  switch (spec.type) {
    case 'confirm': {
      const rows = (spec.fields ?? []).flatMap((row) => ('value' in row ? [`${row.label}: ${row.value}`] : []));
      const body = [spec.title, ...rows, ...(spec.preview === undefined ? [] : [spec.preview])].join('\n');
      return [
        question(UI_CONFIRM_ACTION_QUESTION_ID, spec.title, body, spec.actions),
        ...uiSelectRows(spec).map((row) => question(row.select, row.label, row.label, texts(row.options))),
      ];
    }
    case 'quick_replies': {
      const title = spec.title ?? 'Choose a reply';
      return [question(UI_QUICK_REPLIES_QUESTION_ID, title, title, spec.options)];
    }
    case 'choice': {
      const options = spec.options.map(({ label, meta }) => ({ label, description: meta }));
      return [question(UI_CHOICE_QUESTION_ID, spec.title, spec.title, options, { multiSelect: spec.multiple === true })];
    }
    case 'form':
      return spec.fields.map((field) => formQuestion(spec.title, field));
  }
};

const labelOf = (options: readonly NamedOption[], id: string): string => options.find((option) => option.id === id)?.label ?? id;
/** A label of several lines would fall apart when it is read back line by line. */
const lineOf = (options: readonly NamedOption[], id: string): string => {
  // The id can stand in for the label, because matchLabel tries the ids once no label fits.
  const label = labelOf(options, id);
  return /[\r\n]/.test(label) ? id : label;
};
const chosenIds = (response: UiBlockResponse): string[] => {
  const ids = ownValue(response.values ?? {}, UI_CHOICE_VALUES_KEY);
  return Array.isArray(ids) ? ids : [];
};
const asText = (value: string | string[]): string => (Array.isArray(value) ? value.join(', ') : value);

export const uiBlockAnswersFromResponse = (spec: UiBlockSpec, response: UiBlockResponse): PromptAnswers => {
  if (response.actionId === UI_BLOCK_TEXT_ACTION_ID) {
    // Words belong to no single question, so they go under the first one. On a confirm, `later`
    // names no button, and uiBlockResponseFromAnswers turns it back into words.
    const first = uiBlockFallbackQuestions(spec)[0];
    return first ? { [first.id]: [response.text ?? ''] } : {};
  }
  const values = Object.entries(response.values ?? {});
  switch (spec.type) {
    case 'confirm':
      return Object.fromEntries([
        [UI_CONFIRM_ACTION_QUESTION_ID, [labelOf(spec.actions, response.actionId)]],
        ...values.map(([id, value]) => [id, [asText(value)]]),
      ]);
    case 'quick_replies':
      return { [UI_QUICK_REPLIES_QUESTION_ID]: [labelOf(spec.options, response.actionId)] };
    case 'choice': {
      const ids = chosenIds(response);
      // A multiple choice is told as one answer with a line for each option: `A` and `a; b` stay
      // apart because choiceOptionsIn splits by line before it looks for separators. A single
      // choice can keep a label of several lines, since the whole answer is matched first.
      const answers = spec.multiple
        ? [ids.map((id) => lineOf(spec.options, id)).join('\n')]
        : ids.map((id) => labelOf(spec.options, id));
      return { [UI_CHOICE_QUESTION_ID]: answers };
    }
    case 'form':
      // An emptied field is left out, because a blank answer counts as no answer when it is read
      // back.
      return Object.fromEntries(values.filter(([, value]) => value !== '').map(([id, value]) => [id, [asText(value)]]));
  }
};

/**
 * Gives the card's own spelling and not the typed one, since validation looks the value up with
 * `includes`.
 */
const matchText = (options: readonly string[], answer: string): string | undefined =>
  options.find((option) => labelKey(option) === labelKey(answer));
/**
 * When an answer is the label of one option and the id of another, the label wins.
 */
const matchLabel = <T extends NamedOption>(options: readonly T[], answer: string): T | undefined =>
  options.find((option) => labelKey(option.label) === labelKey(answer)) ?? options.find((option) => option.id === answer.trim());

/** The options that one typed answer names, or null. A label may itself hold a comma, so whole lines are tried first. */
export const choiceOptionsIn = <T extends NamedOption>(options: readonly T[], answer: string): T[] | null => {
  // Blank text names nothing, which is an empty list and not the null of a wrong name.
  if (answer.trim() === '') return [];
  const whole = matchLabel(options, answer);
  if (whole) return [whole];
  const found: T[] = [];
  for (const line of answer.split(/\r\n|\r|\n/)) {
    const named = matchLabel(options, line);
    // A line that is itself a label or an id stays whole; otherwise it is cut at commas and
    // semicolons, and blank parts are skipped. With options `a` and `b`, `a, b;` gives both, but
    // `a; none` gives `a` and undefined, and that one miss refuses the whole answer.
    const parts = named ? [named] : line.split(/[,;]/).flatMap((part) => (part.trim() === '' ? [] : [matchLabel(options, part)]));
    for (const option of parts) {
      if (!option) return null;
      found.push(option);
    }
  }
  return found;
};

/**
 * Missing and blank answers alike count as unanswered. The others keep their outer blanks, which
 * matters for free text.
 */
const answersTo = (answers: PromptAnswers, id: string): string[] =>
  (ownValue(answers, id) ?? []).filter((answer) => answer.trim() !== '');

/** The answer to the card that the answers name, not yet checked; null when one of them names nothing. */
export const structuredResponse = (spec: UiBlockSpec, answers: PromptAnswers): UiBlockResponse | null => {
  const first = (id: string): string | undefined => answersTo(answers, id)[0];
  switch (spec.type) {
    case 'confirm': {
      const action = matchLabel(spec.actions, first(UI_CONFIRM_ACTION_QUESTION_ID) ?? '');
      if (!action) return null;
      const values: Record<string, string> = {};
      for (const row of uiSelectRows(spec)) {
        const answer = first(row.select);
        if (answer === undefined) continue;
        const option = matchText(row.options, answer);
        if (option === undefined) return null;
        values[row.select] = option;
      }
      // `values` is left out when nothing was picked, so a plain button press reads back as `{
      // actionId: 'yes' }`.
      return Object.keys(values).length > 0 ? { actionId: action.id, values } : { actionId: action.id };
    }
    case 'quick_replies': {
      const option = matchLabel(spec.options, first(UI_QUICK_REPLIES_QUESTION_ID) ?? '');
      return option ? { actionId: option.id } : null;
    }
    case 'choice': {
      // The set spans several answers, because validation refuses an id that is listed twice. It
      // keeps the order in which the ids were first named.
      const ids = new Set<string>();
      for (const answer of answersTo(answers, UI_CHOICE_QUESTION_ID)) {
        const options = choiceOptionsIn(spec.options, answer);
        if (!options) return null;
        for (const option of options) ids.add(option.id);
      }
      return { actionId: UI_BLOCK_SUBMIT_ACTION_ID, values: { [UI_CHOICE_VALUES_KEY]: [...ids] } };
    }
    case 'form': {
      const values: Record<string, string> = {};
      for (const field of spec.fields) {
        const answer = first(field.id);
        if (answer === undefined) continue;
        // Outer blanks are dropped from a date before it is checked, while other free text keeps
        // them: ` k ` stays ` k `.
        const value = 'options' in field ? matchText(field.options, answer) : field.kind === 'date' ? answer.trim() : answer;
        if (value === undefined) return null;
        values[field.id] = value;
      }
      return { actionId: UI_BLOCK_SUBMIT_ACTION_ID, values };
    }
  }
};

/** The answer to the card, in words when the answers do not fit it, or null when nothing was answered. */
export const uiBlockResponseFromAnswers = (spec: UiBlockSpec, answers: PromptAnswers): UiBlockResponse | null => {
  const questions = uiBlockFallbackQuestions(spec);
  const given = questions
    .map((asked) => ({ asked, texts: answersTo(answers, asked.id) }))
    .filter(({ texts }) => texts.length > 0);
  if (given.length === 0) return null;
  const structured = structuredResponse(spec, answers);
  // Known names alone are not enough: two options for a single choice, or a required field left
  // out, give null here, and the answer falls back to words.
  const response = structured && validateUiBlockResponse(spec, structured);
  if (response) return response;
  // Secret answers are taken out before the words are made, as those become plain text in the
  // response.
  const open = given.filter(({ asked }) => !asked.isSecret);
  // The number of questions decides, not the number of answers: `huge` as the one answer to a form
  // of two fields becomes `size: huge`, while a card with a single question gives the bare words.
  const only = questions.length === 1 ? open[0]?.texts.join('\n').trim() : undefined;
  const text = only || open.map(({ asked, texts }) => `${asked.header}: ${texts.join(', ')}`).join('\n');
  return { actionId: UI_BLOCK_TEXT_ACTION_ID, text: clipText(text, UI_BLOCK_LIMITS.fieldValue) };
};

/** The line that an answered card shows; it never holds a secret. `list` joins its parts in the reader's language. */
export const uiBlockOutcomeText = (
  spec: UiBlockSpec,
  response: UiBlockResponse,
  list: (parts: string[]) => string = (parts) => parts.join(', '),
): string => clipText(outcomeOf(spec, response, list), UI_BLOCK_LIMITS.outcome);

const outcomeOf = (spec: UiBlockSpec, response: UiBlockResponse, list: (parts: string[]) => string): string => {
  if (response.actionId === UI_BLOCK_TEXT_ACTION_ID) return response.text ?? '';
  const shown = (value: string | string[]): string => (Array.isArray(value) ? list(value) : value);
  const values = response.values ?? {};
  switch (spec.type) {
    case 'quick_replies':
      return labelOf(spec.options, response.actionId);
    case 'choice':
      return list(chosenIds(response).map((id) => labelOf(spec.options, id)));
    case 'form':
      return list(
        spec.fields.flatMap((field) => {
          const value = ownValue(values, field.id);
          // The response may still hold the secret at this point, so the field is skipped whole,
          // name and value.
          return value === undefined || value === '' || isSecretFormField(field) ? [] : [`${fieldName(field)}: ${shown(value)}`];
        }),
      );
    case 'confirm': {
      const picks = Object.values(values);
      const label = labelOf(spec.actions, response.actionId);
      // The picks are told without the names of their rows, as in `yes · Bo`.
      return picks.length > 0 ? `${label} · ${list(picks.map(shown))}` : label;
    }
  }
};
