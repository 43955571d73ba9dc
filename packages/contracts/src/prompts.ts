/** Questions that stop a turn until a person answers them. */
import {
  anyText,
  boolean,
  either,
  flag,
  identifier,
  list,
  literal,
  mapOf,
  nullable,
  oneOf,
  optional,
  type Predicate,
  position,
  type Rule,
  record,
  requestId,
  type TypeOf,
  text,
  variants,
  where,
} from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';
import { deliveryStatus } from './queue.ts';

const option = record({
  label: text(INPUT_LIMITS.promptOptionLabel),
  description: text(INPUT_LIMITS.promptOptionDescription),
  recommended: flag,
});
export interface AgentPromptOption extends TypeOf<typeof option> {}
const question = record({
  id: text(INPUT_LIMITS.identifier),
  header: text(INPUT_LIMITS.promptHeader),
  question: text(INPUT_LIMITS.promptQuestion),
  /** The answer is never shown again. */
  isSecret: boolean,
  multiSelect: optional(boolean),
  /** Null asks for free text. */
  options: nullable(list(option as Rule<AgentPromptOption>, INPUT_LIMITS.promptOptions)),
});
export interface AgentPromptQuestion extends TypeOf<typeof question> {}
export const agentPromptQuestion: Rule<AgentPromptQuestion> = question;
export const isAgentPromptQuestion: Predicate<AgentPromptQuestion> = question.is;

export const QUESTION_AUTO_PICK_MINUTES = [1, 2, 5, 10, 30] as const;
export const DEFAULT_QUESTION_AUTO_PICK = { enabled: true, minutes: 10 } as const;
export const isQuestionAutoPickMinutes: Predicate<(typeof QUESTION_AUTO_PICK_MINUTES)[number]> =
  oneOf(QUESTION_AUTO_PICK_MINUTES).is;

const autoPickFields = {
  minutes: oneOf(QUESTION_AUTO_PICK_MINUTES),
  choices: list(
    record({ questionId: text(INPUT_LIMITS.identifier), label: text(INPUT_LIMITS.promptOptionLabel) }),
    INPUT_LIMITS.promptQuestions,
    { minimum: 1 },
  ),
};
const counting = record({ ...autoPickFields, state: literal('counting'), at: text(80) });
const still = record({ ...autoPickFields, state: oneOf(['armed', 'done']) });
/** The answer that the application gives when nobody answers in time. */
export type QuestionAutoPick = TypeOf<typeof counting> | (TypeOf<typeof still> & { at?: undefined });
export const questionAutoPick: Rule<QuestionAutoPick> = where(
  either(counting, still) as Rule<QuestionAutoPick>,
  (pick) => pick.state === 'counting' || pick.at === undefined,
);
export const isQuestionAutoPick: Predicate<QuestionAutoPick> = questionAutoPick.is;

const response = either(
  record({ status: literal('skipped') }),
  record({ status: literal('answered'), answers: optional(list(anyText)) }),
);
const resolution = variants('status', {
  cancelled: {},
  expired: {},
  answered: { responses: mapOf(response, Number.POSITIVE_INFINITY, anyText) },
});
export type AgentPromptResolution = TypeOf<typeof resolution>;
export const agentPromptResolution: Rule<AgentPromptResolution> = resolution;
export const isAgentPromptResolution: Predicate<AgentPromptResolution> = resolution.is;

const prompt = record({
  requestId,
  questions: list(agentPromptQuestion, INPUT_LIMITS.promptQuestions),
  resolution: nullable(agentPromptResolution),
  automaticChoice: optional(questionAutoPick),
  /** Older name of `automaticChoice`: read, never written. */
  autoPick: optional(questionAutoPick),
});
export interface ConversationQuestionPrompt extends TypeOf<typeof prompt> {}
export const conversationQuestionPrompt: Rule<ConversationQuestionPrompt> = prompt;
export const isConversationQuestionPrompt: Predicate<ConversationQuestionPrompt> = prompt.is;

/** Answers by question id. An empty record cancels the prompt; an empty list skips its question. */
export type PromptAnswers = Record<string, string[]>;
/** The answers, however long they are together. */
export const promptAnswerLists: Rule<PromptAnswers> = mapOf(
  list(text(INPUT_LIMITS.promptAnswerText), INPUT_LIMITS.promptAnswersPerQuestion),
  INPUT_LIMITS.promptQuestions,
  text(INPUT_LIMITS.identifier),
);
export const arePromptAnswersTooLong = (given: PromptAnswers): boolean =>
  Object.values(given)
    .flat()
    .reduce((sum, answer) => sum + answer.length, 0) > INPUT_LIMITS.promptAnswersTotalText;
export const promptAnswers: Rule<PromptAnswers> = where(promptAnswerLists, (given) => !arePromptAnswersTooLong(given));

const exchange = record({
  direction: oneOf(['incoming', 'outgoing']),
  messageId: identifier,
  senderAgentId: identifier,
  recipientAgentIds: list(identifier, INPUT_LIMITS.messageRecipients),
  replyToMessageId: nullable(identifier),
  deliveries: list(
    record({
      id: identifier,
      recipientAgentId: identifier,
      status: deliveryStatus,
      position: nullable(position),
      error: nullable(text(INPUT_LIMITS.messageText)),
    }),
    INPUT_LIMITS.messageRecipients,
  ),
  /** Written only as false: the sender waits for no answer. */
  expectsReply: optional(boolean),
});
/** A message between agents, as the chat of one of them shows it. */
export interface AgentExchangeSummary extends TypeOf<typeof exchange> {}
export const agentExchangeSummary: Rule<AgentExchangeSummary> = exchange;
export const isAgentExchangeSummary: Predicate<AgentExchangeSummary> = exchange.is;
