/** Turns what Codex reports into the notifications that every client sends. */
import { anyText, type Fields, list, number, type Rule, record, when } from '@tevu/contracts/decoder-kit';
import { isDynamicRecord, isString } from '@tevu/contracts/runtime-values';
import type { ProviderNotification, ProviderNotificationParams, ThreadItem } from '../contract.ts';
import { decodeThreadItem } from '../thread-items.ts';

const inThread = (fields: Fields) => record({ threadId: anyText, ...fields });
const inTurn = (fields: Fields) => inThread({ turnId: anyText, ...fields });
const item: Rule<ThreadItem> = when(
  (value): value is ThreadItem => isDynamicRecord(value) && isString(value.type) && isString(value.id),
);

/** What the rest of the application relies on in each of them. */
const KNOWN: { readonly [Method in keyof ProviderNotificationParams]?: Rule<unknown> } = {
  'turn/started': inThread({ turn: record({ id: anyText }) }),
  'turn/completed': inThread({ turn: record({ id: anyText, status: anyText }) }),
  'item/started': inTurn({ item }),
  'item/completed': inTurn({ item }),
  'item/agentMessage/delta': inTurn({ itemId: anyText, delta: anyText }),
  'turn/plan/updated': inTurn({ plan: list(record({ step: anyText, status: anyText })) }),
  'thread/tokenUsage/updated': inThread({ tokenUsage: record({ last: record({ totalTokens: number }) }) }),
  error: inTurn({ error: record({ message: anyText }) }),
  'account/rateLimits/updated': record({ rateLimits: when(isDynamicRecord) }),
};

const isKnown = (method: string, params: unknown): boolean =>
  Object.hasOwn(KNOWN, method) && KNOWN[method as keyof typeof KNOWN]?.is(params) === true;

/** Thinking streams as an answer of its own kind; its paragraphs arrive as parts. */
const thinkingAsAnswer = (method: string, params: unknown): { readonly method: string; readonly params: unknown } => {
  const delta = 'item/agentMessage/delta';
  if (method === 'item/reasoning/summaryTextDelta') return { method: delta, params };
  if (method === 'item/reasoning/summaryPartAdded' && isDynamicRecord(params) && params.summaryIndex !== 0)
    return { method: delta, params: { ...params, delta: '\n\n' } };
  return { method, params };
};

export const codexNotification = (sentMethod: string, sentParams: unknown): ProviderNotification => {
  const { method, params } = thinkingAsAnswer(sentMethod, sentParams);
  if (!isKnown(method, params)) return { method: `other:${sentMethod}`, params: sentParams };
  const notification = { method, params } as ProviderNotification;
  if (notification.method !== 'item/started' && notification.method !== 'item/completed') return notification;
  return { method: notification.method, params: { ...notification.params, item: decodeThreadItem(notification.params.item) } };
};
