import { Show } from 'solid-js';
import type { AgentMessage } from '../model/agent-message.ts';
import { UiBlockingBlock } from './blocks/ui-blocking-block.tsx';
import { AnsweredQuestions } from './question/answered-questions.tsx';

const ignore = (): void => {};

/** What an agent asked in this message, and what came of it. While it is open, `ChatCards` draws it. */
export const BlockCards = (props: { row: AgentMessage }) => (
  <Show
    when={props.row.uiBlock}
    fallback={
      <Show when={props.row.questionPrompt?.resolution}>
        {(resolution) => (
          <AnsweredQuestions
            questions={props.row.questionPrompt!.questions}
            resolution={resolution()}
            autoPick={props.row.questionPrompt!.automaticChoice ?? props.row.questionPrompt!.autoPick}
          />
        )}
      </Show>
    }
  >
    {(block) => <UiBlockingBlock spec={block().spec} state={block().state} onRespond={ignore} disabled />}
  </Show>
);
