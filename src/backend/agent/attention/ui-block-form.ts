/** A card with buttons, choices or a form that an agent shows. */

import type { PromptAnswers } from '@tevu/contracts/prompts';
import { uiBlockFallbackQuestions, uiBlockOutcomeText, uiBlockResponseFromAnswers } from '@tevu/contracts/ui-block-questions';
import {
  type AutoAnswer,
  normalizeConversationUiBlock,
  type UiBlockResponse,
  type UiBlockState,
  validateUiBlockResponse,
} from '@tevu/contracts/ui-block-state';
import {
  UI_BLOCK_TEXT_ACTION_ID,
  type UiBlockSpec,
  uiBlockActionIsPrivileged,
  uiBlockHasPrivilegedAction,
} from '@tevu/contracts/ui-blocks';
import { sourceText } from '@tevu/i18n/source-text';
import { withoutKnownSecrets, withoutSecrets } from '../../core/logging/without-secrets.ts';
import type { ToolResult } from '../../providers/clients/contract.ts';
import { answerResult, toolFailure } from '../tools/tool-result.ts';
import { ForbiddenAttentionAnswer } from './failures.ts';
import type { PromptForm } from './question-forms.ts';
import { promptResolution, validPromptQuestions } from './questions.ts';
import { mayDecideForOwner, type Responder } from './responder.ts';

export interface UiBlockRequest {
  readonly blockId: string;
  readonly spec: UiBlockSpec;
}
/** The button that the application presses when nobody does. */
export interface TimedAnswer {
  readonly actionId: string;
  readonly afterMs: number;
}

export const UI_BLOCK_REFUSED: ToolResult = toolFailure('Tevu could not show this block.');
const ASK_AGAIN = 'The block closed before the user answered. Ask again only if you still need the answer.';

/** Null: the person skipped the card. */
const uiBlockAnswer = (spec: UiBlockSpec, answers: PromptAnswers, responder?: Responder): UiBlockResponse | null => {
  const read = uiBlockResponseFromAnswers(spec, answers);
  if (read === null) return null;
  const response = validateUiBlockResponse(spec, read);
  if (response === null) throw new Error(sourceText('error.backend.uiBlockAnswerInvalid'));
  const isPrivileged =
    response.actionId === UI_BLOCK_TEXT_ACTION_ID
      ? uiBlockHasPrivilegedAction(spec)
      : uiBlockActionIsPrivileged(spec, response.actionId);
  if (isPrivileged && !mayDecideForOwner(responder)) throw new ForbiddenAttentionAnswer();
  return response;
};

const answeredState = (
  spec: UiBlockSpec,
  response: UiBlockResponse | null,
  { sender, automatic }: Partial<Responder> = {},
  autoAnswer?: AutoAnswer,
): UiBlockState => {
  const outcome = response === null ? '' : uiBlockOutcomeText(spec, response).trim();
  return withoutSecrets({
    ...(response === null ? { status: 'closed' } : { status: 'answered', response }),
    ...(outcome !== '' && { outcome }),
    ...(autoAnswer && automatic && { autoAnswer: { ...autoAnswer, done: true } }),
    ...(sender && { respondedBy: sender }),
    respondedAt: new Date().toISOString(),
  });
};

/** Null for a card that can't be shown. */
export const uiBlockForm = ({ blockId, spec: asked }: UiBlockRequest, timed?: TimedAnswer): PromptForm | null => {
  const autoAnswer = timed && { actionId: timed.actionId, at: new Date(Date.now() + timed.afterMs).toISOString() };
  const state: UiBlockState = { status: 'pending', ...(autoAnswer && { autoAnswer }) };
  const uiBlock = normalizeConversationUiBlock({ version: 1, blockId, spec: withoutKnownSecrets(asked), state });
  const questions = uiBlock === null ? [] : uiBlockFallbackQuestions(uiBlock.spec);
  if (uiBlock === null || !validPromptQuestions(questions)) return null;
  const { spec } = uiBlock;
  return {
    questions,
    uiBlock,
    mayAutoPick: false,
    answer: (answers, responder) => {
      const response = uiBlockAnswer(spec, answers, responder);
      return {
        reply: answerResult(response === null ? { status: 'closed', blockId } : { status: 'answered', blockId, ...response }),
        resolution: promptResolution(questions, answers),
        blockState: answeredState(spec, response, responder, autoAnswer),
      };
    },
    expire: () => ({
      reply: { ...answerResult({ status: 'expired', blockId, next: ASK_AGAIN }), success: false },
      resolution: { status: 'expired' },
      blockState: { status: 'expired' },
    }),
  };
};
