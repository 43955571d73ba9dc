/** Answers of the Codex app server that only its own client and the sign-in to Codex read. */
import { type Decoder, decodeRecord, requiredBoolean, requiredString } from '@tevu/contracts/decoder-kit';
import { isBoolean, isDynamicRecord, isHttpsUrl, isString } from '@tevu/contracts/runtime-values';
import type { ThreadItem } from '../contract.ts';
import { decodeThreadItem } from '../thread-items.ts';

export interface CodexModel {
  readonly model?: string;
  readonly displayName?: string;
  readonly description?: string;
  readonly defaultReasoningEffort?: string;
  readonly hidden?: boolean;
  readonly reasoningEffortConfigurable?: boolean;
  readonly serviceTiers?: readonly { readonly id: string; readonly name?: string }[];
  readonly additionalSpeedTiers?: readonly string[];
  readonly supportedReasoningEfforts?: readonly { readonly reasoningEffort: string }[];
}
export interface CodexModelPage {
  readonly data: readonly CodexModel[];
  readonly nextCursor?: string;
}

/** The records of a list that have a text under the key; absent when it is no list. */
const named = <Key extends string>(list: unknown, key: Key) =>
  Array.isArray(list)
    ? list.filter((entry): entry is Record<Key, string> => isDynamicRecord(entry) && isString(entry[key]))
    : undefined;

const readModel = (value: Record<string, unknown>): CodexModel => {
  const model: { -readonly [Key in keyof CodexModel]: CodexModel[Key] } = {};
  for (const key of ['model', 'displayName', 'description', 'defaultReasoningEffort'] as const)
    if (isString(value[key])) model[key] = value[key];
  for (const key of ['hidden', 'reasoningEffortConfigurable'] as const) if (isBoolean(value[key])) model[key] = value[key];
  const tiers = named(value.serviceTiers, 'id') as { id: string; name?: unknown }[] | undefined;
  if (tiers) model.serviceTiers = tiers.map(({ id, name }) => ({ id, ...(isString(name) && { name }) }));
  if (Array.isArray(value.additionalSpeedTiers)) model.additionalSpeedTiers = value.additionalSpeedTiers.filter(isString);
  const efforts = named(value.supportedReasoningEfforts, 'reasoningEffort');
  if (efforts) model.supportedReasoningEfforts = efforts.map(({ reasoningEffort }) => ({ reasoningEffort }));
  return model;
};

/** Keeps what it knows and drops the rest: a newer program must not cost a person all of their models. */
export const decodeModelListResponse: Decoder<CodexModelPage> = (value) => {
  const { data, nextCursor } = isDynamicRecord(value) ? value : {};
  return {
    data: Array.isArray(data) ? data.filter(isDynamicRecord).map(readModel) : [],
    ...(isString(nextCursor) && nextCursor !== '' && { nextCursor }),
  };
};

const loginStart = (value: unknown, label: string, type: string) => {
  const record = decodeRecord(value, label);
  if (record.type !== type) throw new Error('Unexpected Codex login type.');
  const safeAddress = (key: string): string => {
    const address = new URL(requiredString(record, key)).href;
    if (!isHttpsUrl(address)) throw new Error('Codex returned an unsafe login URL.');
    return address;
  };
  return { record, loginId: requiredString(record, 'loginId'), safeAddress };
};

/** A sign-in in the browser. */
export const decodeAccountLoginStartResult = (value: unknown) => {
  const { loginId, safeAddress } = loginStart(value, 'account login response', 'chatgpt');
  return { type: 'chatgpt' as const, loginId, authUrl: safeAddress('authUrl') };
};

/** A sign-in with a code, which the person types on a page. */
export const decodeAccountDeviceCodeLoginStartResult = (value: unknown) => {
  const { record, loginId, safeAddress } = loginStart(value, 'account device login response', 'chatgptDeviceCode');
  const userCode = requiredString(record, 'userCode');
  return { type: 'chatgptDeviceCode' as const, loginId, verificationUrl: safeAddress('verificationUrl'), userCode };
};

const textOrNull = (value: unknown): string | null => (isString(value) ? value : null);
/** The parameters of the notification that a sign-in ended. Without a login id it means whichever one waits. */
export const decodeAccountLoginCompletedResult = (value: unknown) => {
  const record = decodeRecord(value, 'account login completion');
  const { loginId, error } = record;
  return { loginId: textOrNull(loginId), success: requiredBoolean(record, 'success'), error: textOrNull(error) };
};

export interface CodexTurn {
  readonly id: string;
  readonly status?: string;
  readonly items?: readonly ThreadItem[];
}
export const decodeTurnRecord: Decoder<CodexTurn> = (value) => {
  const record = decodeRecord(value, 'thread turn');
  const { status, items } = record;
  return {
    id: requiredString(record, 'id'),
    ...(isString(status) && { status }),
    ...(Array.isArray(items) && { items: items.map(decodeThreadItem) }),
  };
};
