/** The ways in which an agent asks a person, and what its program reads in the end. */

import type { AgentPromptQuestion, AgentPromptResolution, PromptAnswers } from '@tevu/contracts/prompts';
import { isDynamicRecord, ownValue } from '@tevu/contracts/runtime-values';
import type { ConversationUiBlock, UiBlockState } from '@tevu/contracts/ui-block-state';
import { withoutKnownSecrets } from '../../core/logging/without-secrets.ts';
import type { ToolResult } from '../../providers/clients/contract.ts';
import { answerResult, toolFailure } from '../tools/tool-result.ts';
import {
  answersInOwnWords,
  markRecommendedLabels,
  promptQuestions,
  promptResolution,
  validPromptQuestions,
} from './questions.ts';
import type { Responder } from './responder.ts';

export interface PromptEnd {
  /** For the program. */
  readonly reply: unknown;
  /** For the chat. */
  readonly resolution: AgentPromptResolution;
  readonly blockState?: UiBlockState;
  /** The answer, for a program that reads it in a message of the person. */
  readonly message?: string;
}

export interface PromptForm {
  /** As people and the chat may see them. */
  readonly questions: readonly AgentPromptQuestion[];
  readonly uiBlock?: ConversationUiBlock;
  readonly mayAutoPick: boolean;
  /** Throws for an answer that can't be taken: the question then stays open. */
  readonly answer: (answers: PromptAnswers, responder?: Responder) => PromptEnd;
  readonly expire: () => PromptEnd;
}

const CHOSEN_FOR_THE_USER = 'The user did not answer in time, so Tevu chose the recommended answers.';

interface Replies {
  readonly mayAutoPick: boolean;
  readonly answered: (answers: PromptAnswers, isAutomatic: boolean) => unknown;
  readonly expired: unknown;
}

const questionForm = (asked: readonly AgentPromptQuestion[], { mayAutoPick, answered, expired }: Replies): PromptForm | null => {
  const questions = withoutKnownSecrets(asked);
  if (!validPromptQuestions(questions)) return null;
  return {
    questions,
    mayAutoPick,
    answer: (answers, responder) => ({
      reply: answered(answersInOwnWords(asked, questions, answers), responder?.automatic === true),
      resolution: promptResolution(questions, answers),
    }),
    expire: () => ({ reply: expired, resolution: { status: 'expired' } }),
  };
};

export const NO_ANSWERS = { answers: {} };
/** The question tool of an agent program. */
export const userInputForm = (params: unknown): PromptForm | null =>
  questionForm(markRecommendedLabels(promptQuestions(params)), {
    // There the question comes from a server that the agent uses, not from the agent.
    mayAutoPick: !(isDynamicRecord(params) && params.sourceMethod === 'session/elicitation'),
    answered: (answers, isAutomatic) => ({
      answers: Object.fromEntries(Object.entries(answers).map(([id, given]) => [id, { answers: given }])),
      ...(isAutomatic && { _auto: CHOSEN_FOR_THE_USER }),
    }),
    expired: NO_ANSWERS,
  });

const quoted = (text: string): string => text.replace(/^/gm, '> ');
/** The question of a program that does not wait. It may be answered long after, so the answer repeats it. */
export const messageQuestionForm = (params: unknown): PromptForm | null => {
  const form = questionForm(markRecommendedLabels(promptQuestions(params)), {
    mayAutoPick: false,
    answered: () => null,
    expired: null,
  });
  return (
    form && {
      ...form,
      answer: (answers, responder) => {
        const given = form.questions.flatMap(({ id, question }) => {
          const words = (ownValue(answers, id) ?? []).join(', ').trim();
          return words === '' ? [] : [`${quoted(question)}\n\n${words}`];
        });
        return { ...form.answer(answers, responder), ...(given.length > 0 && { message: given.join('\n\n') }) };
      },
    }
  );
};

export const QUESTION_REFUSED: ToolResult = toolFailure('Tevu could not create a user question.');
/** The application's own question tool. */
export const askUserForm = (params: unknown): PromptForm | null => {
  const questions = promptQuestions(isDynamicRecord(params) ? params.arguments : null);
  return questionForm(questions, {
    mayAutoPick: true,
    answered: (answers, isAutomatic) => {
      if (Object.keys(answers).length === 0) {
        return answerResult({ status: 'cancelled', next: 'The user closed the question without an answer. Do not repeat it.' });
      }
      const responses = questions.map(({ id, question }) => {
        const given = ownValue(answers, id) ?? [];
        return { id, question, ...(given.length > 0 ? { answers: given } : { skipped: true }) };
      });
      return answerResult({ status: 'answered', responses, ...(isAutomatic && { note: CHOSEN_FOR_THE_USER }) });
    },
    expired: toolFailure('The question expired before the user answered.'),
  });
};
