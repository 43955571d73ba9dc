/** Questions about an agent's chat that leave no trace in it. */
import { type Decoder, decoder, identifier, list, type Rule, record, type TypeOf, text, where } from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';

/**
 * A finished question with its answer, bounded by the same limits as a new question and a
 * response.
 */
const turn = record({ question: text(INPUT_LIMITS.messageText), answer: text(INPUT_LIMITS.sideQuestionAnswer) });
export interface SideQuestionTurn extends TypeOf<typeof turn> {}

export interface SideQuestion {
  agentId: string;
  question: string;
  earlier: SideQuestionTurn[];
}
/**
 * The text rule alone lets an empty string through, so a question of nothing but spaces is refused
 * by the extra condition.
 */
const sideQuestion: Decoder<SideQuestion> = decoder(
  record({
    agentId: identifier,
    question: where(text(INPUT_LIMITS.messageText), (question) => question.trim() !== ''),
    earlier: list(turn as Rule<SideQuestionTurn>, INPUT_LIMITS.sideQuestionTurns),
  }),
  'Provide a valid side question.',
);
/**
 * Trims after decoding, so the length limit applies to the untrimmed question. Earlier turns are
 * passed on as they came.
 */
export const parseAskSideQuestion: Decoder<SideQuestion> = (value) => {
  const asked = sideQuestion(value);
  return { ...asked, question: asked.question.trim() };
};
export const decodeSideQuestionResponse: Decoder<{ answer: string }> = decoder(
  record({ answer: text(INPUT_LIMITS.sideQuestionAnswer) }),
  'Invalid side question answer.',
);
