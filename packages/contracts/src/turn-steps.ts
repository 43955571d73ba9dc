/** What a tool was given in one step of a turn, and what it answered. The texts hold no secrets any more. */
import {
  anyText,
  count,
  type Decoder,
  decoder,
  identifier,
  integer,
  nullable,
  oneOf,
  optional,
  type Predicate,
  type Rule,
  record,
  type TypeOf,
  text,
  variants,
} from './decoder-kit.ts';

const reference = record({ agentId: identifier, threadId: identifier, turnId: identifier, itemId: identifier });
export interface TurnStepReference extends TypeOf<typeof reference> {}
export const parseTurnStepReference: Decoder<TurnStepReference> = decoder<TurnStepReference>(reference, 'Invalid tool step.');

const toolName = text(64);
export const isToolName: Predicate<string> = toolName.is;
const exitCode = nullable(integer(Number.MIN_SAFE_INTEGER));
export const isExitCode: Predicate<number | null> = exitCode.is;
export const isByteCount: Predicate<number> = count.is;

const stepText = record({ text: anyText, shownBytes: count, totalBytes: count });
/** `totalBytes` counts the whole text, also when it was cut. */
export interface TurnStepText extends TypeOf<typeof stepText> {}
const turnStepText: Rule<TurnStepText> = stepText;
export const isTurnStepText: Predicate<TurnStepText> = stepText.is;

/** Why a step kept its facts and not its texts. */
export const TURN_STEP_META_REASONS = ['too-large', 'not-text', 'mask-timeout'] as const;
export type TurnStepMetaReason = (typeof TURN_STEP_META_REASONS)[number];
export const TURN_STEP_NOT_SAVED_REASONS = ['expired', 'evicted', 'interrupted', 'legacy', 'deleted'] as const;
export type TurnStepNotSavedReason = (typeof TURN_STEP_NOT_SAVED_REASONS)[number];

const savedTexts = {
  toolName,
  input: optional(turnStepText),
  output: optional(turnStepText),
  exitCode,
  secretsMasked: count,
};
const detail = variants('state', {
  ready: savedTexts,
  partial: savedTexts,
  meta: { reason: oneOf(TURN_STEP_META_REASONS), toolName, exitCode },
  'not-saved': { reason: oneOf(TURN_STEP_NOT_SAVED_REASONS) },
  running: {},
  /** A step of a joined server, which keeps the details to itself. */
  remote: {},
});
export type TurnStepDetail = TypeOf<typeof detail>;
export const turnStepDetail: Rule<TurnStepDetail> = detail;
export const isTurnStepDetail: Predicate<TurnStepDetail> = detail.is;
export const decodeTurnStepDetail: Decoder<TurnStepDetail> = decoder(turnStepDetail, 'Invalid step details.');
