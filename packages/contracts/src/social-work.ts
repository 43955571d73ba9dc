/**
 * Work requests: a task that someone in a friend or group chat asks of another person's agent. Its owner decides, or a rule
 * that the owner set for that person and chat.
 */
import { hasUnsafeAccountNameCharacters } from './account-names.ts';
import { modelId, providerId } from './agents.ts';
import {
  boolean,
  type Decoder,
  decoder,
  fieldDecoder,
  filled,
  finite,
  identifier,
  instant,
  integer,
  list,
  nullable,
  oneOf,
  optional,
  position,
  prepared,
  type Rule,
  record,
  spare,
  strictRecord,
  type TypeOf,
  text,
  uuid,
  visible,
  where,
} from './decoder-kit.ts';
import { isDynamicRecord, isOneOf } from './runtime-values.ts';

/** An id of the social service. */
export const socialId: Rule<string> = filled(80);
/** A name that shows all of its characters. */
export const shownName = (maximum: number): Rule<string> =>
  where(visible(maximum), (name) => !hasUnsafeAccountNameCharacters(name));
const chat = record({ kind: oneOf(['friend', 'group']), id: socialId });
/** A friend's chat goes by the friend's account id. */
export interface SocialChat extends TypeOf<typeof chat> {}
export const socialChat: Rule<SocialChat> = chat;

export const SOCIAL_WORK_LIMITS = { task: 4000, context: 20, reason: 200, name: 120, step: 80, estimateUsd: 10_000 } as const;
const blockFields = {
  requestId: uuid,
  targetAccountId: socialId,
  /** The name of the model that the requester wishes for; null leaves it to the owner. */
  model: nullable(strictRecord({ label: shownName(80) })),
  task: visible(SOCIAL_WORK_LIMITS.task),
  contextMessageIds: list(socialId, SOCIAL_WORK_LIMITS.context),
  /** "agent-reply": the request answers a message of one of the owner's agents, and that agent answers. */
  mode: oneOf(['answer', 'agent-reply']),
};
const block = record(blockFields);
export interface WorkRequestBlock extends TypeOf<typeof block> {}
const isAnswerable = ({ mode, contextMessageIds, model }: WorkRequestBlock): boolean =>
  mode === 'answer' || (contextMessageIds.length === 1 && model === null);
export const workRequestBlock: Rule<WorkRequestBlock> = where<WorkRequestBlock>(block, isAnswerable);
/** What this person sends must be exact. */
export const sentWorkRequestBlock: Rule<WorkRequestBlock> = where<WorkRequestBlock>(strictRecord(blockFields), isAnswerable);

const estimate = where(
  record({
    minUsd: finite,
    maxUsd: finite,
    /** How the owner pays for the model. */
    basis: oneOf(['api', 'subscription', 'unknown']),
  }),
  ({ minUsd, maxUsd }) => minUsd >= 0 && minUsd <= maxUsd && maxUsd <= SOCIAL_WORK_LIMITS.estimateUsd,
);
export interface SocialWorkRequestEstimate extends TypeOf<typeof estimate> {}
export const socialWorkRequestEstimate: Rule<SocialWorkRequestEstimate> = estimate;

/** The service sets "answered" once the answer has arrived. */
export const SOCIAL_WORK_REQUEST_STATES = ['sent', 'accepted', 'running', 'answered', 'declined', 'failed'] as const;
export type SocialWorkRequestStateName = (typeof SOCIAL_WORK_REQUEST_STATES)[number];
export const isFinalWorkRequestState = (state: SocialWorkRequestStateName): boolean =>
  state === 'answered' || state === 'declined' || state === 'failed';
export const SOCIAL_WORK_REQUEST_FAILURES = ['stopped', 'error'] as const;

const stateRecord = record({
  id: uuid,
  chat: socialChat,
  requesterAccountId: socialId,
  targetAccountId: socialId,
  requestMessageId: socialId,
  state: oneOf(SOCIAL_WORK_REQUEST_STATES),
  /** A higher one is newer. */
  rev: position,
  /** A failure's code, or the owner's words with a decline. */
  reason: spare(text(SOCIAL_WORK_LIMITS.reason), 'reason of a work request'),
  agentName: spare(text(SOCIAL_WORK_LIMITS.name), 'agent of a work request'),
  modelName: spare(text(SOCIAL_WORK_LIMITS.name), 'model of a work request'),
  step: spare(text(SOCIAL_WORK_LIMITS.step), 'step of a work request'),
  estimate: spare(socialWorkRequestEstimate, 'estimate of a work request'),
  resultMessageId: spare(socialId, 'result of a work request'),
  updatedAt: instant,
});
export interface SocialWorkRequestState extends TypeOf<typeof stateRecord> {}
/** Words in place of a failure's code could be anybody's. */
const withoutForeignReason = (value: unknown): unknown =>
  isDynamicRecord(value) && value.state === 'failed' && !isOneOf(value.reason, SOCIAL_WORK_REQUEST_FAILURES)
    ? { ...value, reason: undefined }
    : value;
export const socialWorkRequestState: Rule<SocialWorkRequestState> = prepared<SocialWorkRequestState>(
  stateRecord,
  withoutForeignReason,
);
export const decodeSocialWorkRequestState: Decoder<SocialWorkRequestState> = decoder(
  socialWorkRequestState,
  'Invalid work request state.',
);

const model = strictRecord({
  provider: providerId,
  id: modelId,
  /** Null: the provider's own sign-in. */
  providerAccountId: nullable(socialId),
});
/** One of the owner's models. */
export interface SocialWorkModelRef extends TypeOf<typeof model> {}
export const socialWorkModelRef: Rule<SocialWorkModelRef> = model;
export const decodeSocialWorkModelRef: Decoder<SocialWorkModelRef> = fieldDecoder<SocialWorkModelRef>(model, 'Invalid model.');

// Requests of the owner's window.

const decision = strictRecord({
  requestId: uuid,
  decision: oneOf(['run', 'decline']),
  agentId: optional(identifier),
  model: optional(socialWorkModelRef),
  /** Holds the answer until the owner has read it. */
  reviewBeforeSend: optional(boolean),
  /** Gives the agent the newest messages of the chat too. */
  includeRecent: optional(boolean),
  reason: optional(text(SOCIAL_WORK_LIMITS.reason)),
});
export interface SocialWorkDecision extends TypeOf<typeof decision> {}
export const decodeSocialWorkDecideInput: Decoder<SocialWorkDecision> = fieldDecoder<SocialWorkDecision>(
  decision,
  'Invalid work decision.',
);

/** The longest text that an agent releases to a friend. */
export const SOCIAL_RELEASED_TEXT_LIMIT = 8000;
const review = strictRecord({
  requestId: uuid,
  action: oneOf(['send', 'edit', 'discard']),
  text: optional(text(SOCIAL_RELEASED_TEXT_LIMIT)),
});
export interface SocialWorkReview extends TypeOf<typeof review> {}
const readReview = fieldDecoder<SocialWorkReview>(review, 'Invalid work review.');
export const decodeSocialWorkReviewInput: Decoder<SocialWorkReview> = (value) => {
  const input = readReview(value);
  if (input.action === 'edit' && input.text === undefined) throw new Error('Invalid text.');
  return input;
};

const ruleFields = {
  peerAccountId: socialId,
  chat: socialChat,
  agentId: identifier,
  /** Null: the agent's own model. */
  model: nullable(socialWorkModelRef),
  maxPerDay: integer(1, 100),
  /** Null: no cap. */
  maxEstimateUsd: nullable(where(finite, (value) => value >= 0 && value <= 1000)),
  reviewBeforeSend: boolean,
};
const ruleInput = strictRecord(ruleFields);
export interface SocialWorkRuleInput extends TypeOf<typeof ruleInput> {}
export const decodeSocialWorkTrustSetInput: Decoder<SocialWorkRuleInput> = fieldDecoder<SocialWorkRuleInput>(
  ruleInput,
  'Invalid trust rule.',
);
const rule = strictRecord({ ruleId: identifier, ...ruleFields, createdAt: instant });
/** The owner's standing consent to the requests of one person in one chat. */
export interface SocialWorkTrustRule extends TypeOf<typeof rule> {}
export const socialWorkTrustRule: Rule<SocialWorkTrustRule> = rule;
export const decodeSocialWorkTrustRule: Decoder<SocialWorkTrustRule> = fieldDecoder<SocialWorkTrustRule>(
  rule,
  'Invalid trust rule.',
);

export const decodeSocialWorkStatesInput: Decoder<{ chat: SocialChat }> = decoder(
  strictRecord({ chat: socialChat }),
  'Invalid work request chat.',
);
export const decodeSocialWorkRequestIdInput: Decoder<{ requestId: string }> = decoder(
  strictRecord({ requestId: uuid }),
  'Invalid work request id.',
);
export const decodeSocialWorkTrustRevokeInput: Decoder<{ ruleId: string }> = decoder(
  strictRecord({ ruleId: identifier }),
  'Invalid trust rule id.',
);
