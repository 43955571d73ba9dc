/*
 * Shows a closed prompt as a list of questions with the answer given to each. `answerTo` first
 * looks at the outcome of the whole prompt, then at the response stored under the question's id,
 * and a closing line is added when the application did the picking.
 */
import type { AgentPromptQuestion, AgentPromptResolution, QuestionAutoPick } from '@tevu/contracts/prompts';
import { ownValue } from '@tevu/contracts/runtime-values';
import { useText } from '@tevu/ui/text.tsx';
import { For, Show } from 'solid-js';
import './question.css';
import { stripRecommendedLabel } from './auto-pick.ts';

interface AnsweredQuestionsProps {
  readonly questions: readonly AgentPromptQuestion[];
  readonly resolution: AgentPromptResolution;
  /** The application gave the answers. */
  readonly autoPick?: QuestionAutoPick | undefined;
}

/** Once answered, only questions and answers stay. */
export const AnsweredQuestions = (props: AnsweredQuestionsProps) => {
  const { t } = useText();
  const answerTo = ({ id }: AgentPromptQuestion): string => {
    const { resolution } = props;
    // A prompt that was not answered as a whole has no single responses to look up, so every
    // question shows that same outcome.
    if (resolution.status !== 'answered') return t(`prompt.question.${resolution.status}`);
    const response = ownValue(resolution.responses, id);
    if (response?.status !== 'answered') return t('prompt.question.skipped');
    // An answered response may come without its text, as `summaryResolution` does for secrets.
    // Then it says only that there was an answer.
    return response.answers?.map(stripRecommendedLabel).join('\n') ?? t('prompt.question.answered');
  };
  return (
    <dl class="answered-questions">
      <For each={props.questions}>
        {(question) => (
          <div>
            <dt>{question.question}</dt>
            <dd>{answerTo(question)}</dd>
          </div>
        )}
      </For>
      <Show when={props.autoPick?.state === 'done'}>
        <p class="chat-card-hint">{t('prompt.autoPick.done')}</p>
      </Show>
    </dl>
  );
};
