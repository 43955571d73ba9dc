import type { AgentPromptQuestion, AgentPromptResolution, PromptAnswers, QuestionAutoPick } from '@tevu/contracts/prompts';
import { Button } from '@tevu/ui/button.tsx';
import type { SendShortcut } from '@tevu/ui/features/conversation/send-shortcut.ts';
import { ChevronLeftIcon, ChevronRightIcon, XIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { Questionnaire } from '@tevu/ui/questionnaire.tsx';
import { Spinner } from '@tevu/ui/spinner.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, Show } from 'solid-js';
import { ChatCard } from '../chat-card.tsx';
import { AnsweredQuestions } from './answered-questions.tsx';
import { AutoPickLine } from './auto-pick-line.tsx';
import './question.css';
import {
  type GivenAnswer,
  type GivenAnswers,
  givenAnswer,
  nextOpenQuestion,
  promptAnswersOf,
  summaryResolution,
} from './question-answers.ts';
import { QuestionPage } from './question-page.tsx';

export interface QuestionPromptBubbleProps {
  readonly questions: readonly AgentPromptQuestion[];
  /** Answers whether the host took them. No answers at all close the questions. */
  readonly onSubmit: (answers: PromptAnswers) => Promise<boolean>;
  readonly sendShortcut?: SendShortcut | undefined;
  readonly autoPick?: QuestionAutoPick | undefined;
  readonly onWait?: (() => void) | undefined;
  readonly ref?: ((card: HTMLElement) => void) | undefined;
}

/** What an agent asks, one question at a time. The last answer sends them all. */
export const QuestionPromptBubble = (props: QuestionPromptBubbleProps) => {
  const { t } = useText();
  const [given, setGiven] = createSignal<GivenAnswers>(new Map());
  const [page, setPage] = createSignal<{ readonly step: number; readonly from?: 'left' | 'right' }>({ step: 0 });
  const [submitting, setSubmitting] = createSignal(false);
  const [sent, setSent] = createSignal<AgentPromptResolution | null>(null);
  const step = (): number => Math.min(page().step, props.questions.length - 1);
  const total = (): number => props.questions.length;

  const change = (id: string, changes: Partial<GivenAnswer>): void => {
    setGiven((all) => new Map(all).set(id, { ...givenAnswer(all, id), ...changes }));
  };
  const moveTo = (target: number): void => {
    const next = Math.max(0, Math.min(target, total() - 1));
    if (next !== step()) setPage({ step: next, from: next > step() ? 'right' : 'left' });
  };
  const submit = async (answers: PromptAnswers): Promise<void> => {
    if (submitting()) return;
    setSubmitting(true);
    const isTaken = await props.onSubmit(answers).catch(() => false);
    setSubmitting(false);
    if (isTaken) setSent(summaryResolution(props.questions, answers));
  };
  const finish = (index: number, answer: readonly string[]): void => {
    const question = props.questions[index];
    if (!question || submitting()) return;
    change(question.id, { answer, marked: null });
    const next = nextOpenQuestion(props.questions, index, given());
    if (next >= 0) moveTo(next);
    else void submit(promptAnswersOf(props.questions, given()));
  };

  return (
    <ChatCard ref={props.ref} class="question-card" label={t('prompt.question.controls')}>
      <Show when={!sent()} fallback={<AnsweredQuestions questions={props.questions} resolution={sent()!} />}>
        <Questionnaire.Root
          current={step() + 1}
          total={total()}
          disabled={submitting()}
          aria-label={t('prompt.question.controls')}
          onSubmit={(event) => event.preventDefault()}
        >
          <fieldset class="question-head" aria-label={t('prompt.question.navigation')}>
            <span class="question-progress" aria-live="polite">
              <Show when={total() > 1} fallback={props.questions[0]?.header || t('prompt.question.controls')}>
                {t('prompt.question.progress', { current: step() + 1, total: total() })}
              </Show>
            </span>
            <Show when={total() > 1}>
              <Button variant="ghost" size="xs" data-sound-navigate="" disabled={submitting()} onClick={() => finish(step(), [])}>
                {t('app.questionnaire.skip')}
              </Button>
              <IconButton
                size="icon-xs"
                label={t('prompt.question.previous')}
                data-sound-navigate=""
                disabled={submitting() || step() === 0}
                onClick={() => moveTo(step() - 1)}
              >
                <ChevronLeftIcon />
              </IconButton>
              <IconButton
                size="icon-xs"
                label={t('prompt.question.next')}
                data-sound-navigate=""
                disabled={submitting() || step() === total() - 1}
                onClick={() => moveTo(step() + 1)}
              >
                <ChevronRightIcon />
              </IconButton>
            </Show>
            <IconButton
              size="icon-xs"
              label={t('prompt.question.cancel')}
              data-sound-close=""
              disabled={submitting()}
              onClick={() => void submit({})}
            >
              <XIcon />
            </IconButton>
          </fieldset>
          <div class="question-stage">
            <Show when={page()} keyed>
              {({ from }) => (
                <Show when={props.questions[step()]}>
                  {(question) => (
                    <QuestionPage
                      question={question()}
                      given={givenAnswer(given(), question().id)}
                      onChange={(changes) => change(question().id, changes)}
                      onAnswer={(answer) => finish(step(), answer)}
                      sendShortcut={props.sendShortcut ?? 'enter'}
                      isBusy={submitting()}
                      from={from}
                      takesFocus={from !== undefined}
                    />
                  )}
                </Show>
              )}
            </Show>
          </div>
          <Show when={submitting()}>
            <div class="question-sending" role="status">
              <Spinner size="sm" /> {t('common.sending')}
            </div>
          </Show>
          <Show when={!submitting() && props.autoPick}>
            {(autoPick) => <AutoPickLine autoPick={autoPick()} questions={props.questions} onWait={props.onWait} />}
          </Show>
        </Questionnaire.Root>
      </Show>
    </ChatCard>
  );
};
