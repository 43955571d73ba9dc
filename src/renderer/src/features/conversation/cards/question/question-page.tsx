/*
 * Draws one question of a prompt and turns clicks, keys and typed words into an answer. The page
 * holds no answer itself: it reads `given`, reports unfinished work through `onChange` and a
 * settled answer through `onAnswer`. With a single choice, a click answers at once, while arrows
 * and letters only mark an option until Enter takes it. With several choices, options are switched
 * on and off and the button confirms them together with the own words. Keys typed in the text
 * field go to `followWords`; the rest are handled by `followKeys` on the whole page.
 */
import { INPUT_LIMITS } from '@tevu/contracts/input-limits';
import type { AgentPromptQuestion } from '@tevu/contracts/prompts';
import { Button } from '@tevu/ui/button.tsx';
import { isSendKey, type SendShortcut, sendShortcutAriaKey } from '@tevu/ui/features/conversation/send-shortcut.ts';
import { ArrowUpIcon, CheckIcon, ChevronRightIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { Input } from '@tevu/ui/input.tsx';
import { Questionnaire } from '@tevu/ui/questionnaire.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Textarea } from '@tevu/ui/textarea.tsx';
import { createUniqueId, For, Show } from 'solid-js';
import { guardPresses } from '../press-guard.ts';
import { stripRecommendedLabel } from './auto-pick.ts';
import { type GivenAnswer, severalAnswers } from './question-answers.ts';

/**
 * The position of a letter is the index of its option. From the sixth option on there is no
 * letter, and such an option is reached by arrows or pointer only.
 */
const LETTERS = 'ABCDE';
const STEPS: Readonly<Record<string, number>> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 };

interface QuestionPageProps {
  readonly question: AgentPromptQuestion;
  readonly given: GivenAnswer;
  readonly onChange: (change: Partial<GivenAnswer>) => void;
  /** The answer stands. */
  readonly onAnswer: (answer: readonly string[]) => void;
  readonly sendShortcut: SendShortcut;
  readonly isBusy: boolean;
  /** From where the page comes in. */
  readonly from?: 'left' | 'right' | undefined;
  /** The person has come here from another page. */
  readonly takesFocus?: boolean | undefined;
}

/**
 * Radio buttons and checkboxes are input elements too, but there letters and arrows must work as
 * shortcuts.
 */
const isTextField = (target: EventTarget | null): boolean =>
  target instanceof HTMLTextAreaElement ||
  (target instanceof HTMLInputElement && target.type !== 'radio' && target.type !== 'checkbox');

/** One question: its options, and a field for an answer of the person's own. */
export const QuestionPage = (props: QuestionPageProps) => {
  const { t } = useText();
  const id = createUniqueId();
  let page!: HTMLDivElement;
  const isMultiple = (): boolean => props.question.multiSelect === true;
  const options = () => props.question.options ?? [];
  // Read from the page at each use, in document order. `mark` and `followKeys` rely on that order
  // being the same as that of `options()`.
  const inputs = () => [...page.querySelectorAll<HTMLInputElement>('input:is([type="radio"], [type="checkbox"])')];

  const choose = (label: string): void => {
    if (!isMultiple()) {
      // The label is passed on unchanged; only the drawn text goes through
      // `stripRecommendedLabel`.
      props.onAnswer([label]);
      return;
    }
    const { picks } = props.given;
    // A changed answer must be confirmed again.
    props.onChange({ picks: picks.includes(label) ? picks.filter((one) => one !== label) : [...picks, label], answer: null });
  };
  const isOn = (label: string): boolean => {
    const { picks, marked, answer } = props.given;
    // With a single choice the mark wins over an earlier answer, so a person who comes back and
    // moves with the arrows sees the option they have reached, not the one they took before.
    return isMultiple() ? picks.includes(label) : (marked ?? answer?.[0]) === label;
  };
  // Moves the mark and the focus together, without answering.
  const mark = (index: number): void => {
    props.onChange({ marked: options()[index]?.label ?? null });
    inputs()[index]?.focus();
  };
  // With a single choice only the typed words count here, since options are sent by `choose`. With
  // several, the picks come first and the words last.
  const ownAnswer = (): string[] => (isMultiple() ? severalAnswers(props.given) : severalAnswers({ ...props.given, picks: [] }));
  const commit = (): void => {
    // Enter in an empty field does nothing. An empty list must not go out from here, because it
    // stands for a skipped question.
    if (ownAnswer().length > 0) props.onAnswer(ownAnswer());
  };

  const followKeys = (event: KeyboardEvent): void => {
    const { key, target } = event;
    // Key presses in the text field bubble up to the page as well. Without this check, typing "a"
    // there would pick the first option. Combinations with modifiers stay with the browser.
    if (props.isBusy || event.metaKey || event.ctrlKey || event.altKey || isTextField(target)) return;
    // This is -1 when the focus is on something other than an option, for instance a button.
    const place = inputs().indexOf(target as HTMLInputElement);
    if (key === 'Enter') {
      const marked = props.given.marked ?? options()[place]?.label;
      // With several choices Enter takes nothing here, as the confirm button does that. On a
      // button, Enter must press the button and not take the marked option.
      if (isMultiple() || marked === undefined || target instanceof HTMLButtonElement) return;
      event.preventDefault();
      choose(marked);
    } else if (!isMultiple() && place >= 0 && key in STEPS) {
      // By itself the browser would choose each option on the way.
      event.preventDefault();
      // Adding the length keeps the step back from going below zero. With three options, up from
      // the first gives (0 - 1 + 3) % 3 = 2, the last; down from the last gives (2 + 1 + 3) % 3 =
      // 0.
      mark((place + STEPS[key]! + options().length) % options().length);
    } else if (key.length === 1) {
      // A key outside the letters gives index -1, which finds no option, so it keeps its usual
      // effect.
      const option = options()[LETTERS.indexOf(key.toUpperCase())];
      if (!option) return;
      event.preventDefault();
      // A letter switches an option on or off where several may be, but only marks it where one
      // answer would be sent at once.
      if (isMultiple()) choose(option.label);
      else mark(options().indexOf(option));
    }
  };
  const followWords = (event: KeyboardEvent): void => {
    if (props.isBusy) return;
    // A secret has one line, so there every Enter means the same.
    const isSent =
      isSendKey(event, props.sendShortcut) ||
      (props.question.isSecret && props.sendShortcut === 'enter' && event.key === 'Enter' && !event.isComposing);
    if (!isSent) return;
    event.preventDefault();
    commit();
  };

  const field = () => ({
    'aria-label': t('prompt.question.customAnswerFor', { question: props.question.question }),
    'aria-keyshortcuts': sendShortcutAriaKey(props.sendShortcut),
    maxLength: INPUT_LIMITS.promptAnswerText,
    disabled: props.isBusy,
    value: props.given.words,
    // New words change what a confirmed answer with several choices would contain, so it is open
    // again. With a single choice the earlier answer stands until the words are sent.
    onValueChange: (words: string) => props.onChange({ words, ...(isMultiple() && { answer: null }) }),
    onKeyDown: followWords,
  });

  // `page` must be set before anything calls `inputs`. `guardPresses` registers its cleanup with
  // the running component, so it is called right here and not in the microtask below.
  const arrive = (element: HTMLDivElement): void => {
    page = element;
    guardPresses(element);
    if (!props.takesFocus) return;
    // The element is not yet in the document when its ref runs, and focusing it then would do
    // nothing.
    queueMicrotask(() => {
      const { answer, words } = props.given;
      // If the answer holds the person's own words, the focus goes back to the text field.
      // Otherwise it goes to the checked option, then to the first one, and to the field when
      // there are no options.
      const isOwn = answer?.includes(words.trim());
      const choices = isOwn ? [] : inputs();
      (choices.find(({ checked }) => checked) ?? choices[0] ?? page.querySelector<HTMLElement>('.question-words'))?.focus();
    });
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the letters are a second way to its options.
    <div ref={arrive} class="question-page" data-from={props.from} onKeyDown={followKeys}>
      <Questionnaire.Title id={`${id}-title`} class="question-title">
        {props.question.question}
      </Questionnaire.Title>
      <Show when={options().length > 0}>
        <Questionnaire.Choices role={isMultiple() ? 'group' : 'radiogroup'} aria-labelledby={`${id}-title`}>
          <For each={options()}>
            {(option, index) => (
              <Questionnaire.Choice
                name={id}
                value={option.label}
                letter={LETTERS[index()]}
                description={option.description}
                multiple={isMultiple()}
                checked={isOn(option.label)}
                disabled={props.isBusy}
                onChange={choose}
                hint={
                  <span class="question-option-end">
                    <Show when={option.recommended}>{t('prompt.question.recommended')}</Show>
                    <Show when={isMultiple()} fallback={<ChevronRightIcon />}>
                      <CheckIcon class="question-option-check" />
                    </Show>
                  </span>
                }
              >
                {stripRecommendedLabel(option.label)}
              </Questionnaire.Choice>
            )}
          </For>
        </Questionnaire.Choices>
      </Show>
      <div class="question-answer">
        <Show
          when={props.question.isSecret}
          fallback={<Textarea {...field()} class="question-words" rows={1} placeholder={t('prompt.customPlaceholder')} />}
        >
          <Input
            {...field()}
            class="question-words"
            type="password"
            autocomplete="off"
            placeholder={t('prompt.question.privatePlaceholder')}
          />
        </Show>
        <Show when={!isMultiple()}>
          <IconButton
            size="icon-sm"
            class="question-submit"
            label={t('prompt.question.submitAnswer')}
            aria-keyshortcuts={sendShortcutAriaKey(props.sendShortcut)}
            disabled={props.isBusy || ownAnswer().length === 0}
            onClick={commit}
          >
            <ArrowUpIcon />
          </IconButton>
        </Show>
      </div>
      <Show when={isMultiple()}>
        <Button class="question-confirm" disabled={props.isBusy || ownAnswer().length === 0} onClick={commit}>
          {t('prompt.question.submitAnswer')}
        </Button>
      </Show>
    </div>
  );
};
