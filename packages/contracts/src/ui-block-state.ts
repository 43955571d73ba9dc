/** What a person answered to a card, and the card as its chat message keeps it. */
import {
  anyText,
  boolean,
  count,
  either,
  filled,
  identifier,
  instant,
  integer,
  list,
  literal,
  mapOf,
  matching,
  oneOf,
  optional,
  REFUSED,
  type Rule,
  record,
  spare,
  type TypeOf,
  text,
  variants,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { messageSender } from './queue.ts';
import { ownValue } from './runtime-values.ts';
import {
  isSecretFormField,
  isUiDate,
  UI_BLOCK_LIMITS,
  UI_BLOCK_SUBMIT_ACTION_ID,
  UI_BLOCK_TEXT_ACTION_ID,
  type UiBlockSpec,
  type UiFormField,
  uiBlockSpec,
  uiSelectRows,
  withinJson,
} from './ui-blocks.ts';

/** The key under which the answer to a choice lists the chosen ids. */
export const UI_CHOICE_VALUES_KEY = 'choice';

type Values = Record<string, string | string[]>;
const responseRecord = record({
  actionId: anyText,
  values: optional(mapOf(either(anyText, list(anyText)), Number.POSITIVE_INFINITY, anyText)),
  text: optional(filled(UI_BLOCK_LIMITS.fieldValue)),
});
export interface UiBlockResponse extends TypeOf<typeof responseRecord> {}
const response: Rule<UiBlockResponse> = withinJson(responseRecord, UI_BLOCK_LIMITS.responseJson);

const actionIds = (spec: UiBlockSpec): string[] => {
  if (spec.type === 'confirm') return spec.actions.map(({ id }) => id);
  if (spec.type === 'quick_replies') return spec.options.map(({ id }) => id);
  return [UI_BLOCK_SUBMIT_ACTION_ID];
};

const chosen = (spec: UiBlockSpec & { type: 'choice' }, values: Values = {}): Values | null => {
  const ids = ownValue(values, UI_CHOICE_VALUES_KEY);
  const fits =
    Array.isArray(ids) &&
    Object.keys(values).length === 1 &&
    ids.length >= 1 &&
    (spec.multiple === true || ids.length === 1) &&
    new Set(ids).size === ids.length &&
    ids.every((id) => spec.options.some((option) => option.id === id));
  return fits ? values : null;
};

const fieldTakes = (field: UiFormField, value: string): boolean => {
  if ('options' in field) return field.options.includes(value);
  return field.kind === 'date' ? isUiDate(value) : value.length <= UI_BLOCK_LIMITS.fieldValue;
};

const entered = (spec: UiBlockSpec & { type: 'form' }, values: Values = {}, stored: boolean): Values | null => {
  if (Object.keys(values).some((key) => !spec.fields.some(({ id }) => id === key))) return null;
  const result: Values = {};
  for (const field of spec.fields) {
    const forgotten = stored && isSecretFormField(field);
    const value = forgotten ? undefined : ownValue(values, field.id);
    if (value === undefined || value === '') {
      if (field.required && !forgotten) return null;
    } else if (typeof value !== 'string' || !fieldTakes(field, value)) return null;
    if (value !== undefined) result[field.id] = value;
  }
  return result;
};

const picked = (spec: UiBlockSpec, values: Values): boolean => {
  const rows = uiSelectRows(spec);
  return Object.entries(values).every(([key, value]) =>
    rows.some((row) => row.select === key && typeof value === 'string' && row.options.includes(value)),
  );
};

const fitted = (spec: UiBlockSpec, answer: UiBlockResponse, stored: boolean): UiBlockResponse | null => {
  const { actionId, values } = answer;
  const inWords = actionId === UI_BLOCK_TEXT_ACTION_ID;
  if (inWords !== (answer.text !== undefined)) return null;
  if (inWords) return values ? null : answer;
  if (!actionIds(spec).includes(actionId)) return null;
  if (spec.type === 'quick_replies') return values ? null : answer;
  if (spec.type === 'confirm') return !values || picked(spec, values) ? answer : null;
  const read = spec.type === 'choice' ? chosen(spec, values) : entered(spec, values, stored);
  return read && { actionId, values: read };
};

/**
 * The answer when it fits the card, else null. An answer that is kept (`stored`) loses the values of secret fields, and
 * may lack required ones.
 */
export const validateUiBlockResponse = (spec: UiBlockSpec, value: unknown, stored = false): UiBlockResponse | null => {
  const read = response.read(value);
  return read === REFUSED ? null : fitted(spec, read, stored);
};

const moment = filled(UI_BLOCK_LIMITS.timestamp);
const shortName = filled(UI_BLOCK_LIMITS.label);
const accountId = filled(200);

export const RECEIPT_TEXT_LIMIT = 16_000;
export const RECEIPT_FILE_LIMIT = 10;
export const RECEIPT_FILE_ID = /^[A-Za-z0-9_-]{1,80}$/;
const receiptReplay = where(
  record({
    text: text(RECEIPT_TEXT_LIMIT),
    format: oneOf(['plain', 'markdown']),
    fileIds: list(matching(RECEIPT_FILE_ID), RECEIPT_FILE_LIMIT, { distinct: (id) => id }),
  }),
  (replay) => replay.text.trim().length > 0 || replay.fileIds.length > 0,
);
/** The exact send, so that a check can repeat it under the same key without sending twice. */
export interface ReceiptReplay extends TypeOf<typeof receiptReplay> {}

const autoAnswer = record({
  actionId: identifier,
  at: instant,
  done: optional(boolean),
});
/** The button that the host presses when nobody answers in time. */
export interface AutoAnswer extends TypeOf<typeof autoAnswer> {}

const cardFile = record({
  name: filled(INPUT_LIMITS.attachmentName),
  bytes: optional(count),
  origin: optional(oneOf(['workspace', 'shared', 'outside'])),
});
const cardPreview = {
  senderId: optional(accountId),
  message: optional(text(UI_BLOCK_LIMITS.preview)),
  format: spare(oneOf(['markdown', 'plain']), 'friend card format'),
  files: optional(list(cardFile, INPUT_LIMITS.attachments)),
  diagram: spare(literal(true), 'friend card diagram'),
};
const friendCard = variants('kind', {
  friend: {
    ...cardPreview,
    id: accountId,
    name: shortName,
    nick: shortName,
    quote: optional(record({ author: shortName, time: shortName, text: text(1000) })),
  },
  group: {
    ...cardPreview,
    id: optional(accountId),
    name: shortName,
    memberCount: integer(1, 99),
    members: text(UI_BLOCK_LIMITS.text),
  },
  read: { name: shortName, nick: shortName, reads: filled(UI_BLOCK_LIMITS.text) },
});
/** Whom an agent wants to write to, or whose messages it wants to read. */
export type FriendCard = TypeOf<typeof friendCard>;

/** Each kind of friend card has its own buttons, in this order. */
const asksFor = (card: FriendCard, buttons: string[]): boolean => {
  const answers = card.kind === 'friend' && !card.quote ? ['yes', 'always', 'no'] : ['yes', 'no'];
  const expected = card.kind === 'read' ? ['allow', 'deny'] : answers;
  return buttons.length === expected.length && expected.every((id, place) => buttons[place] === id);
};

export const UI_BLOCK_STATUSES = ['pending', 'answered', 'closed', 'expired'] as const;
export const UI_BLOCK_DELIVERIES = ['sent', 'queued', 'unknown', 'failed'] as const;
/** The key of one send to a friend or group, by which the service knows a repeat. */
export const friendSendKey: Rule<string> = matching(/^[A-Za-z0-9_-]{8,80}$/);
const state = record({
  status: oneOf(UI_BLOCK_STATUSES),
  response: optional(response),
  respondedBy: optional(messageSender),
  respondedAt: optional(moment),
  /** The line that the answered card shows. */
  outcome: optional(filled(UI_BLOCK_LIMITS.outcome)),
  /** What became of the message that the answer let an agent send to a friend. */
  delivery: optional(oneOf(UI_BLOCK_DELIVERIES)),
  failureReason: spare(filled(UI_BLOCK_LIMITS.outcome), 'delivery failure reason'),
  receiptKey: optional(text(80)),
  receiptReplay: spare<ReceiptReplay>(receiptReplay, 'receipt replay'),
  friendCard: optional(friendCard),
  autoAnswer: optional<AutoAnswer>(autoAnswer),
});
export interface UiBlockState extends TypeOf<typeof state> {}

/** The state without what may not be kept, or null when it does not belong to the card. */
const fittedState = (spec: UiBlockSpec, given: UiBlockState): UiBlockState | null => {
  const { response: answer, failureReason, receiptKey, ...kept } = given;
  const read = answer && fitted(spec, answer, true);
  if (read === null || (given.status === 'answered' && !read)) return null;
  const buttons = spec.type === 'confirm' || spec.type === 'quick_replies' ? actionIds(spec) : [];
  if (kept.autoAnswer && !buttons.includes(kept.autoAnswer.actionId)) return null;
  if (kept.friendCard && !(spec.type === 'confirm' && asksFor(kept.friendCard, buttons))) return null;
  return {
    ...kept,
    ...(read && { response: read }),
    ...(failureReason !== undefined && kept.delivery === 'failed' && { failureReason }),
    ...(friendSendKey.is(receiptKey) && { receiptKey }),
  };
};

const block = record({ version: literal(1), blockId: identifier, spec: uiBlockSpec, state: state as Rule<UiBlockState> });
/** A card inside the chat message that asks it. */
export interface ConversationUiBlock extends TypeOf<typeof block> {}
export const conversationUiBlock: Rule<ConversationUiBlock> = {
  is: (value): value is ConversationUiBlock => block.is(value) && fittedState(value.spec, value.state) !== null,
  read: (value) => {
    const read = block.read(value);
    const fits = read === REFUSED ? null : fittedState(read.spec, read.state);
    return read === REFUSED || !fits ? REFUSED : { ...read, state: fits };
  },
};
export const normalizeConversationUiBlock = (value: unknown): ConversationUiBlock | null => {
  const read = conversationUiBlock.read(value);
  return read === REFUSED ? null : read;
};
