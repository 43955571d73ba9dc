/**
 * Newer facts travel beside the records of a released version, each from the version and under the capability that it came with.
 * The host adds them to what it sends; a member keeps what it gets, and its own decoders judge it.
 */
import { REFUSED, type Rule } from '../decoder-kit.ts';
import { type DynamicRecord, isDynamicRecord, isString } from '../runtime-values.ts';
import { linkRecoveries, plan, senderMember, subagents, uiBlock } from './released/extras.ts';

/** Tells whether a peer takes an extra. */
export type Allows = (since: number, capability?: string) => boolean;

const UI_BLOCKS_BUDGET = 262_144;
const SUBAGENTS_BUDGET = 262_144;

interface MessageExtra {
  readonly key: string;
  readonly since: number;
  readonly capability?: string;
  readonly rule: Rule<unknown>;
  /** Characters that all of one conversation may take together. The newest messages are served first. */
  readonly budget?: number;
}
const MESSAGE_EXTRAS: readonly MessageExtra[] = [
  { key: 'plan', since: 4, rule: plan },
  { key: 'senderMember', since: 5, rule: senderMember },
  { key: 'uiBlock', since: 7, capability: 'ui-blocks-v1', rule: uiBlock, budget: UI_BLOCKS_BUDGET },
  { key: 'subagents', since: 7, capability: 'subagents-v1', rule: subagents, budget: SUBAGENTS_BUDGET },
];

const listOf = (value: unknown): unknown[] => (Array.isArray(value) ? value : []);
const messagesOf = (conversation: DynamicRecord): DynamicRecord[] =>
  [
    ...listOf(conversation.messages).toReversed(),
    ...(isDynamicRecord(conversation.references) ? Object.values(conversation.references) : []),
  ].filter(isDynamicRecord);

/** The flags of questions, which keep their order. */
export const withMultiSelect = (questions: unknown, source: unknown): unknown => {
  if (!Array.isArray(questions) || !Array.isArray(source)) return questions;
  return questions.map((question, index) => {
    const other = source[index];
    return isDynamicRecord(question) && isDynamicRecord(other) && other.multiSelect === true
      ? { ...question, multiSelect: true }
      : question;
  });
};

type Patch = (message: DynamicRecord) => DynamicRecord;

const nested = (message: DynamicRecord, key: string, change: (part: DynamicRecord) => DynamicRecord): DynamicRecord => {
  const part = message[key];
  return isDynamicRecord(part) ? { ...message, [key]: change(part) } : message;
};

/** How one message is completed, by what its source says beside the released keys. */
const patchesOf = (source: DynamicRecord, allows: Allows, take: (extra: MessageExtra, value: unknown) => unknown): Patch[] => {
  const patches: Patch[] = [];
  for (const extra of MESSAGE_EXTRAS) {
    if (source[extra.key] === undefined || !allows(extra.since, extra.capability)) continue;
    const value = take(extra, source[extra.key]);
    if (value !== undefined) patches.push((message) => ({ ...message, [extra.key]: value }));
  }
  const { exchange, questionPrompt } = source;
  if (isDynamicRecord(exchange) && exchange.expectsReply !== undefined && allows(4)) {
    const { expectsReply } = exchange;
    patches.push((message) => nested(message, 'exchange', (part) => ({ ...part, expectsReply })));
  }
  if (isDynamicRecord(questionPrompt) && allows(7, 'prompt-multi-select-v1')) {
    patches.push((message) =>
      nested(message, 'questionPrompt', (part) => ({
        ...part,
        questions: withMultiSelect(part.questions, questionPrompt.questions),
      })),
    );
  }
  return patches;
};

const complete = (
  conversation: DynamicRecord,
  source: DynamicRecord,
  allows: Allows,
  take: (extra: MessageExtra, value: unknown) => unknown,
): DynamicRecord => {
  const patches = new Map<string, Patch[]>();
  for (const message of messagesOf(source)) {
    if (!isString(message.id) || patches.has(message.id)) continue;
    patches.set(message.id, patchesOf(message, allows, take));
  }
  const patched = (message: unknown): unknown =>
    isDynamicRecord(message) && isString(message.id)
      ? (patches.get(message.id) ?? []).reduce((result, patch) => patch(result), message)
      : message;
  const { messages, references } = conversation;
  return {
    ...conversation,
    ...(Array.isArray(messages) && { messages: messages.map(patched) }),
    ...(isDynamicRecord(references) && {
      references: Object.fromEntries(Object.entries(references).map(([id, message]) => [id, patched(message)])),
    }),
  };
};

/** For the host: `source` is the conversation in the words of the application. */
export const withConversationExtras = (conversation: DynamicRecord, source: DynamicRecord, allows: Allows): DynamicRecord => {
  const left = new Map<string, number>(MESSAGE_EXTRAS.map(({ key, budget = Number.POSITIVE_INFINITY }) => [key, budget]));
  const completed = complete(conversation, source, allows, ({ key, rule, budget }, value) => {
    const read = rule.read(value);
    if (read === REFUSED) return undefined;
    if (budget === undefined) return read;
    const rest = left.get(key)! - JSON.stringify(read).length;
    // A smaller one of an older message may still fit.
    if (rest < 0) return undefined;
    left.set(key, rest);
    return read;
  });
  const recoveries = allows(8, 'link-recovery-v1') ? linkRecoveries.read(source.linkRecoveries) : REFUSED;
  return recoveries === REFUSED ? completed : { ...completed, linkRecoveries: recoveries };
};

/** For a member: `source` is what arrived. */
export const keepConversationExtras = (conversation: DynamicRecord, source: DynamicRecord): DynamicRecord => ({
  ...complete(
    conversation,
    source,
    () => true,
    (_, value) => value,
  ),
  ...(source.linkRecoveries !== undefined && { linkRecoveries: source.linkRecoveries }),
});
