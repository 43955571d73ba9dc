import { cutText } from '@tevu/contracts/clip-text';
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import type { SideQuestion } from '@tevu/contracts/side-questions';
import { errorMessage } from '@tevu/contracts/user-errors';
import { sourceText } from '@tevu/i18n/source-text';
import { Effect } from 'effect';
import { createTevuLogger } from '../../core/logger.ts';
import type { AgentProviderClient } from '../../providers/clients/contract.ts';
import { isUsageLimitDiagnostic } from '../../providers/clients/usage-limit-text.ts';
import { sideQuestionPrompt } from '../prompts/side-question.ts';
import type { ProfileClients } from '../roster/settings/profile-clients.ts';
import type { AgentCollaborators } from './collaborators.ts';
import { AgentOperationFailed, rewrap, sync } from './failures.ts';
import { generateText } from './text-generation.ts';

const logger = createTevuLogger('side-questions');
const PATIENCE_MS = 120_000;
const INSTRUCTIONS = 'You answer one question, in plain text or Markdown. You have no tools.';

export interface SideQuestions {
  /** Answers a question about an agent's chat, and leaves no trace in it. */
  askSideQuestion(asked: SideQuestion): Effect.Effect<{ answer: string }, AgentOperationFailed>;
}

export const sideQuestions = (
  { agents: { store }, conversations, providers }: AgentCollaborators,
  clients: ProfileClients<AgentProviderClient>,
): SideQuestions => {
  const requireAgent = (agentId: string) => {
    const agent = store.get(agentId);
    if (agent === null) throw new Error(sourceText('error.agent.gone'));
    if (clients.busy) throw new Error(sourceText('error.agent.sideQuestionBusy'));
    return agent;
  };
  const failed = (cause: unknown): AgentOperationFailed => {
    logger.warn('Could not answer a side question.', cause);
    const isLimit = isUsageLimitDiagnostic(errorMessage(cause, ''));
    const text = sourceText(isLimit ? 'error.provider.usageLimitReached' : 'error.agent.sideQuestionFailed');
    return new AgentOperationFailed({ cause: new Error(text, { cause }) });
  };

  return {
    askSideQuestion: Effect.fn('AgentService.askSideQuestion')(function* (asked) {
      const { agentId } = asked;
      yield* rewrap(providers.ensureClientForAgent(yield* sync(() => requireAgent(agentId))));
      const { client, request } = yield* sync(() => {
        const agent = requireAgent(agentId);
        const { messages } = conversations.runtime.ensureSnapshot(agentId);
        return {
          client: providers.createProfileClient(agent.provider, agent.providerAccountId),
          request: {
            model: agent.model,
            effort: agent.reasoningEffort,
            instructions: INSTRUCTIONS,
            prompt: sideQuestionPrompt(agent, messages, asked),
          },
        };
      });
      const answer = yield* clients
        .run(client, () => generateText(client, request))
        .pipe(
          Effect.timeout(PATIENCE_MS),
          Effect.mapError((failure) => failed(failure.cause ?? failure)),
        );
      return { answer: cutText(answer, INPUT_LIMITS.sideQuestionAnswer) };
    }),
  };
};
