import { errorMessage } from '@tevu/contracts/user-errors';
import { isFixedSourceText } from '@tevu/i18n/source-recognition';
import type { Effect } from 'effect';
import { runCauseEffect } from '../../../backend/core/effect-boundary.ts';
import type { Application } from '../../application.ts';
import { HttpError } from '../http-error.ts';
import { type TeamApi, visibleAgentIds } from '../team-api.ts';

/** What the agent cannot do now, in the words of the application, is a conflict and no fault of the request. */
const unlessBusy = async <Value, Failure extends { readonly cause?: unknown }>(
  answer: Effect.Effect<Value, Failure>,
): Promise<Value> => {
  try {
    return await runCauseEffect(answer);
  } catch (failure) {
    const message = errorMessage(failure, '');
    throw isFixedSourceText(message) ? new HttpError(409, message) : failure;
  }
};

/** What members do around the chats of agents. */
export const serveChats = (api: TeamApi, { services }: Application): void => {
  const { agentService } = services;
  api.serve('messages', {
    search: (request, caller) => agentService.searchConversationMessages(request, [...visibleAgentIds(caller)]),
  });
  api.serve('conversationFileSearch', {
    search: (request, caller) => agentService.searchConversationFiles(request, [...visibleAgentIds(caller)]),
  });
  api.serve('messageReceipts', { check: (request, caller) => agentService.checkMessageReceipt(request, caller) });
  api.serve('sideQuestion', { ask: (question) => unlessBusy(agentService.askSideQuestion(question)) });
  api.serve('contextReset', { clear: ({ agentId }) => unlessBusy(agentService.clearAgentContext(agentId)) });
};
