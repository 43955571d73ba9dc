/** Cards that an agent, or the host on its behalf, puts into a chat for a person to answer. */
import { isCalendarDate } from './calendar-date.ts';
import {
  boolean,
  identifier,
  integer,
  list,
  literal,
  oneOf,
  optional,
  type Predicate,
  REFUSED,
  type Rule,
  record,
  type TypeOf,
  text,
  variants,
  visible,
  when,
  where,
} from './decoder-kit.ts';
import { isDynamicRecord } from './runtime-values.ts';

export const UI_BLOCK_LIMITS = {
  specJson: 65_536,
  responseJson: 262_144,
  title: 200,
  label: 120,
  text: 2000,
  preview: 16_000,
  meta: 120,
  fieldValue: 8192,
  outcome: 500,
  timestamp: 160,
  holdMinMs: 500,
  holdMaxMs: 5000,
  actions: 5,
  confirmFields: 20,
  quickReplies: 8,
  choiceOptions: 20,
  selectOptions: 20,
  segmentedOptions: 5,
  formFields: 16,
} as const;

/** The action of an answer in words, possible for every card. */
export const UI_BLOCK_TEXT_ACTION_ID = '_text';
/** The action of an answered choice or form. */
export const UI_BLOCK_SUBMIT_ACTION_ID = '_submit';

const RESERVED_IDS = ['botId', 'agentId', 'constructor', 'prototype'];
/** Ids inside a card become keys of its answer; names that begin with an underscore are the application's own. */
const partId = where(identifier, (id) => !id.startsWith('_') && !RESERVED_IDS.includes(id));

const label = visible(UI_BLOCK_LIMITS.label);
const title = visible(UI_BLOCK_LIMITS.title);
export const isUiDate: Predicate<string> = isCalendarDate;

/** Two labels that differ only in case or outer blanks look the same to a person who types them. */
export const labelKey = (value: string): string => value.trim().toLowerCase();
const labelled = <T extends { id: string; label: string }>(rule: Rule<T>, maximum: number): Rule<T[]> =>
  where(
    list(rule, maximum, { minimum: 1, distinct: (part) => part.id }),
    (parts) => new Set(parts.map((part) => labelKey(part.label))).size === parts.length,
  );
const optionTexts = (maximum: number): Rule<string[]> => list(label, maximum, { minimum: 1, distinct: labelKey });

export const UI_ACTION_STYLES = ['primary', 'secondary', 'ghost', 'danger'] as const;
const action = record({ id: partId, label, style: optional(oneOf(UI_ACTION_STYLES)), confirm: optional(boolean) });
/** A button of a confirm card; with `confirm` the page asks once more before it acts. */
export interface UiBlockAction extends TypeOf<typeof action> {}

const selectRow = record({ label, select: partId, options: optionTexts(UI_BLOCK_LIMITS.selectOptions) });
const valueRow = record({ label, value: text(UI_BLOCK_LIMITS.text) });
export type UiConfirmRow = TypeOf<typeof selectRow> | TypeOf<typeof valueRow>;
const rowRule = (value: unknown): Rule<UiConfirmRow> =>
  isDynamicRecord(value) && value.select !== undefined ? selectRow : valueRow;
const confirmRow: Rule<UiConfirmRow> = {
  is: (value): value is UiConfirmRow => rowRule(value).is(value),
  read: (value) => rowRule(value).read(value),
};

const reply = record({ id: partId, label });
const choiceOption = record({
  id: partId,
  label,
  meta: optional(visible(UI_BLOCK_LIMITS.meta)),
  selected: optional(boolean),
});
export interface UiChoiceOption extends TypeOf<typeof choiceOption> {}

const fieldHead = { id: partId, required: optional(boolean) };
const typedField = {
  ...fieldHead,
  label,
  placeholder: optional(label),
  value: optional(text(UI_BLOCK_LIMITS.fieldValue)),
};
const selectField = (maximum: number) => ({
  ...fieldHead,
  options: optionTexts(maximum),
  label: optional(label),
  value: optional(label),
});
const formFields = variants('kind', {
  text: { ...typedField, secret: optional(boolean) },
  textarea: { ...typedField, secret: optional(literal(false)) },
  select: selectField(UI_BLOCK_LIMITS.selectOptions),
  segmented: selectField(UI_BLOCK_LIMITS.segmentedOptions),
  date: { ...fieldHead, label, value: optional(when(isUiDate)) },
});
export type UiFormField = TypeOf<typeof formFields>;
const formField: Rule<UiFormField> = where(formFields, (field) => {
  if (field.kind === 'text') return !(field.secret && field.value !== undefined);
  return !('options' in field) || field.value === undefined || field.options.includes(field.value);
});
/** What a person types into a secret field is kept nowhere but where it was asked for. */
export const isSecretFormField = (field: UiFormField): boolean => field.kind === 'text' && field.secret === true;

const blocks = variants('type', {
  confirm: {
    title,
    actions: labelled<UiBlockAction>(action, UI_BLOCK_LIMITS.actions),
    danger: optional(boolean),
    confirmHold: optional(integer(UI_BLOCK_LIMITS.holdMinMs, UI_BLOCK_LIMITS.holdMaxMs)),
    fields: optional(list(confirmRow, UI_BLOCK_LIMITS.confirmFields)),
    preview: optional(visible(UI_BLOCK_LIMITS.preview)),
  },
  quick_replies: { options: labelled(reply, UI_BLOCK_LIMITS.quickReplies), title: optional(title), allowText: optional(boolean) },
  choice: {
    title,
    options: labelled<UiChoiceOption>(choiceOption, UI_BLOCK_LIMITS.choiceOptions),
    multiple: optional(boolean),
    submit: optional(label),
  },
  form: {
    title,
    fields: list(formField, UI_BLOCK_LIMITS.formFields, { minimum: 1, distinct: (field) => field.id }),
    submit: optional(label),
  },
});
export type UiBlockSpec = TypeOf<typeof blocks>;

/** The rows of a confirm card in which the person picks an option. */
export const uiSelectRows = (spec: UiBlockSpec): TypeOf<typeof selectRow>[] =>
  spec.type === 'confirm' ? (spec.fields ?? []).filter((row) => 'select' in row) : [];

const isConsistent = (spec: UiBlockSpec): boolean => {
  if (spec.type === 'choice') return spec.multiple === true || spec.options.filter((option) => option.selected).length <= 1;
  const rows = uiSelectRows(spec);
  return new Set(rows.map((row) => row.select)).size === rows.length;
};

/** Refuses a value whose JSON text is too long, before any of it is read. */
export const withinJson = <T>(rule: Rule<T>, maximum: number): Rule<T> => {
  const fits = (value: unknown): boolean => {
    try {
      return (JSON.stringify(value)?.length ?? 0) <= maximum;
    } catch {
      return false;
    }
  };
  return {
    is: (value): value is T => fits(value) && rule.is(value),
    read: (value) => (fits(value) ? rule.read(value) : REFUSED),
  };
};

export const uiBlockSpec: Rule<UiBlockSpec> = withinJson(where(blocks, isConsistent), UI_BLOCK_LIMITS.specJson);

/** The card as every side reads it, or null when it breaks a rule. */
export const normalizeUiBlockSpec = (value: unknown): UiBlockSpec | null => {
  const spec = uiBlockSpec.read(value);
  return spec === REFUSED ? null : spec;
};

/** Whether only the server's owner and admins may take the action. */
export const uiBlockActionIsPrivileged = (spec: UiBlockSpec, actionId: string): boolean => {
  const button = spec.type === 'confirm' ? spec.actions.find(({ id }) => id === actionId) : undefined;
  if (!button) return false;
  return (
    button.style === 'danger' ||
    button.confirm === true ||
    (spec.type === 'confirm' && spec.danger === true && button.style === 'primary')
  );
};

/** An answer in words could stand for any button, so it needs the right to all of them. */
export const uiBlockHasPrivilegedAction = (spec: UiBlockSpec): boolean =>
  spec.type === 'confirm' && spec.actions.some(({ id }) => uiBlockActionIsPrivileged(spec, id));
