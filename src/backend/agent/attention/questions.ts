/** The questions of a prompt: as a program sends them, as people read them, and what was answered. */
import { randomUUID } from 'node:crypto';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import type { AgentPromptOption, AgentPromptQuestion, AgentPromptResolution, PromptAnswers } from '@tevu/contracts/prompts';
import { isDynamicRecord, isString, ownValue } from '@tevu/contracts/runtime-values';
import { withoutSecrets } from '../../core/logging/without-secrets.ts';

const textOr = (value: unknown, standIn: string): string => (isString(value) ? value : standIn);
const recordsIn = (value: unknown) => (Array.isArray(value) ? value.filter(isDynamicRecord) : []);

const readOption = ({ label, description, recommended }: Record<string, unknown>): AgentPromptOption => ({
  label: textOr(label, 'Option'),
  description: textOr(description, ''),
  ...(recommended === true && { recommended }),
});

const asksForSeveral = ({ multiSelect, selection }: Record<string, unknown>): boolean =>
  multiSelect === true || (isDynamicRecord(selection) && selection.mode === 'multiple');

export const promptQuestions = (params: unknown): AgentPromptQuestion[] =>
  recordsIn(isDynamicRecord(params) ? params.questions : null).map((question) => ({
    id: textOr(question.id, randomUUID()),
    header: textOr(question.header, 'Question'),
    question: textOr(question.question, 'The agent needs more information.'),
    isSecret: question.isSecret === true,
    options: Array.isArray(question.options) ? recordsIn(question.options).map(readOption) : null,
    ...(asksForSeveral(question) && { multiSelect: true }),
  }));

const RECOMMENDED_LABEL = /\(recommended\)\s*$/i;
/** Programs tell their recommendation in the label itself, which stays whole: it is what they get back. */
export const markRecommendedLabels = (questions: readonly AgentPromptQuestion[]): AgentPromptQuestion[] =>
  questions.map((question) => ({
    ...question,
    options:
      question.options?.map((option) => (RECOMMENDED_LABEL.test(option.label) ? { ...option, recommended: true } : option)) ??
      null,
  }));

const isWithin = (text: string, maximum: number, minimum = 0): boolean => text.length >= minimum && text.length <= maximum;
const isValidOption = ({ label, description }: AgentPromptOption): boolean =>
  isWithin(label, INPUT_LIMITS.promptOptionLabel, 1) && isWithin(description, INPUT_LIMITS.promptOptionDescription);

export const validPromptQuestions = (questions: readonly AgentPromptQuestion[]): boolean =>
  questions.length >= 1 &&
  questions.length <= INPUT_LIMITS.promptQuestions &&
  new Set(questions.map(({ id }) => id)).size === questions.length &&
  questions.every(
    ({ id, header, question, options }) =>
      isWithin(id, INPUT_LIMITS.identifier, 1) &&
      isWithin(header, INPUT_LIMITS.promptHeader) &&
      isWithin(question, INPUT_LIMITS.promptQuestion, 1) &&
      (options === null || (options.length <= INPUT_LIMITS.promptOptions && options.every(isValidOption))),
  );

/** The program gets its own labels back, also those of which people saw a part only. */
export const answersInOwnWords = (
  asked: readonly AgentPromptQuestion[],
  shown: readonly AgentPromptQuestion[],
  answers: PromptAnswers,
): PromptAnswers =>
  Object.fromEntries(
    asked.flatMap(({ id, options }, index) => {
      const given = ownValue(answers, id);
      const shownOptions = shown[index]?.options ?? [];
      const inOwnWords = (answer: string) => options?.[shownOptions.findIndex(({ label }) => label === answer)]?.label ?? answer;
      return given === undefined ? [] : [[id, given.map(inOwnWords)]];
    }),
  );

export const promptResolution = (questions: readonly AgentPromptQuestion[], answers: PromptAnswers): AgentPromptResolution => {
  if (Object.keys(answers).length === 0) return { status: 'cancelled' };
  const responses = questions.map(({ id, isSecret }) => {
    const given = ownValue(answers, id) ?? [];
    if (given.length === 0) return [id, { status: 'skipped' as const }] as const;
    return [id, { status: 'answered' as const, ...(!isSecret && { answers: withoutSecrets(given) }) }] as const;
  });
  return { status: 'answered', responses: Object.fromEntries(responses) };
};

export const questionPromptText = (
  questions: readonly AgentPromptQuestion[],
  resolution: AgentPromptResolution | null = null,
): string => {
  const answerLine = ({ id, isSecret }: AgentPromptQuestion): string[] => {
    if (resolution?.status !== 'answered') return [];
    const response = ownValue(resolution.responses, id);
    if (response?.status !== 'answered') return ['Answer: Skipped'];
    const isPrivate = isSecret || !response.answers?.length;
    return [`Answer: ${isPrivate ? 'Private answer' : response.answers?.join(', ')}`];
  };
  return questions.map((question) => [`Question: ${question.question}`, ...answerLine(question)].join('\n')).join('\n\n');
};
