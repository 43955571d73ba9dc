import type { AgentPromptQuestion, AgentPromptResolution, PromptAnswers } from '@tevu/contracts/prompts';
import { ownValue } from '@tevu/contracts/runtime-values';

/** What a person has done about one question so far. */
export interface GivenAnswer {
  /** What will be sent: an empty list for a question that was skipped, null while it is open. */
  readonly answer: readonly string[] | null;
  /** Options that are on, where several may be. */
  readonly picks: readonly string[];
  /** The option that the keyboard has reached, but not taken. */
  readonly marked: string | null;
  /** What stands in the field for own words. */
  readonly words: string;
}
export const NO_ANSWER: GivenAnswer = { answer: null, picks: [], marked: null, words: '' };

/** By question id. */
export type GivenAnswers = ReadonlyMap<string, GivenAnswer>;
export const givenAnswer = (given: GivenAnswers, id: string): GivenAnswer => given.get(id) ?? NO_ANSWER;

/** The next open question behind the given one, going round; -1 when there is none. */
export const nextOpenQuestion = (questions: readonly AgentPromptQuestion[], index: number, given: GivenAnswers): number => {
  const round = questions.map((_, step) => (index + 1 + step) % questions.length);
  return round.find((place) => givenAnswer(given, questions[place]!.id).answer === null) ?? -1;
};

/** The picked options, then the own words. */
export const severalAnswers = ({ picks, words }: GivenAnswer): string[] => [
  ...picks,
  ...(words.trim() === '' ? [] : [words.trim()]),
];

export const promptAnswersOf = (questions: readonly AgentPromptQuestion[], given: GivenAnswers): PromptAnswers =>
  Object.fromEntries(questions.map(({ id }) => [id, [...(givenAnswer(given, id).answer ?? [])]]));

/** What was sent, as the chat shows it afterwards. */
export const summaryResolution = (questions: readonly AgentPromptQuestion[], answers: PromptAnswers): AgentPromptResolution => {
  if (Object.keys(answers).length === 0) return { status: 'cancelled' };
  const responses = questions.map(({ id, isSecret }) => {
    const told = ownValue(answers, id) ?? [];
    if (told.length === 0) return [id, { status: 'skipped' as const }] as const;
    return [id, { status: 'answered' as const, ...(!isSecret && { answers: [...told] }) }] as const;
  });
  return { status: 'answered', responses: Object.fromEntries(responses) };
};
