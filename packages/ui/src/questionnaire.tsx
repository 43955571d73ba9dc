import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { type ComponentProps, createContext, createEffect, type JSX, Show, splitProps, useContext } from 'solid-js';
import { Button, type ButtonProps } from './button.tsx';
import { cx } from './cx.ts';
import { Input as TextInput } from './input.tsx';
import './questionnaire.css';
import { useText } from './text.tsx';

interface Steps {
  /** From 1 on. */
  readonly current: number;
  /** 0 when there is no question. */
  readonly total: number;
  readonly disabled: boolean;
  readonly first: boolean;
  readonly last: boolean;
  readonly previous: () => void;
  readonly next: () => void;
  readonly skip: () => void;
  readonly cancel: () => void;
}

const StepsContext = createContext<Steps>();

const useSteps = (part: string): Steps => {
  const steps = useContext(StepsContext);
  if (!steps) throw new Error(`Questionnaire.${part} stands outside a Questionnaire.Root`);
  return steps;
};

export interface QuestionnaireRootProps extends ComponentProps<'form'> {
  current: number;
  total: number;
  disabled?: boolean | undefined;
  onPrevious?: () => void;
  onNext?: () => void;
  onSkip?: () => void;
  onCancel?: () => void;
}

/** A form that asks one question at a time. The caller holds the answers and the step. */
export const QuestionnaireRoot = (props: QuestionnaireRootProps) => {
  const [own, rest] = splitProps(props, ['current', 'total', 'disabled', 'onPrevious', 'onNext', 'onSkip', 'onCancel', 'class']);
  const steps: Steps = {
    get current() {
      return own.current;
    },
    get total() {
      return own.total;
    },
    get disabled() {
      return Boolean(own.disabled);
    },
    get first() {
      return own.current <= 1;
    },
    get last() {
      return own.total === 0 || own.current >= own.total;
    },
    previous: () => own.onPrevious?.(),
    next: () => own.onNext?.(),
    skip: () => own.onSkip?.(),
    cancel: () => own.onCancel?.(),
  };
  return (
    <StepsContext.Provider value={steps}>
      <form
        noValidate
        data-slot="questionnaire"
        data-current={own.current}
        data-total={own.total}
        data-disabled={own.disabled ? '' : undefined}
        {...rest}
        class={cx('tevu-questionnaire', own.class)}
      />
    </StepsContext.Provider>
  );
};

export const QuestionnaireProgress = (props: ComponentProps<'div'>) => {
  const steps = useSteps('Progress');
  const { t } = useText();
  const [own, rest] = splitProps(props, ['class', 'children']);
  const any = () => steps.total > 0;
  return (
    <div
      data-slot="questionnaire-progress"
      role="progressbar"
      aria-live="polite"
      aria-label={t('app.questionnaire.progress')}
      aria-valuemin={any() ? 1 : undefined}
      aria-valuemax={any() ? steps.total : undefined}
      aria-valuenow={any() ? steps.current : undefined}
      aria-valuetext={
        any() ? t('app.questionnaire.step', { current: steps.current, total: steps.total }) : t('app.questionnaire.empty')
      }
      {...rest}
      class={cx('tevu-questionnaire-progress', own.class)}
    >
      {own.children ?? `${steps.current} / ${steps.total}`}
    </div>
  );
};

export interface QuestionnaireItemProps extends ComponentProps<'div'> {
  active?: boolean | undefined;
}

/** One question with its answers. Only the active one shows. */
export const QuestionnaireItem = (props: QuestionnaireItemProps) => {
  const [own, rest] = splitProps(props, ['active', 'class']);
  return (
    <div
      data-slot="questionnaire-item"
      data-active={own.active ? '' : undefined}
      {...rest}
      hidden={!own.active}
      class={cx('tevu-questionnaire-item', own.class)}
    />
  );
};

const Title = (props: ComponentProps<'h3'>) => <h3 {...props} class={cx('tevu-questionnaire-title', props.class)} />;
const Description = (props: ComponentProps<'p'>) => <p {...props} class={cx('tevu-questionnaire-description', props.class)} />;
const Choices = (props: ComponentProps<'div'>) => <div {...props} class={cx('tevu-questionnaire-choices', props.class)} />;
const Actions = (props: ComponentProps<'div'>) => <div {...props} class={cx('tevu-questionnaire-actions', props.class)} />;
/** An answer in the person's own words. */
const Input = (props: ComponentProps<typeof TextInput>) => (
  <TextInput {...props} class={cx('tevu-questionnaire-text', props.class)} />
);

export interface QuestionnaireChoiceProps extends Omit<ComponentProps<'label'>, 'onChange'> {
  value: string;
  checked?: boolean | undefined;
  disabled?: boolean | undefined;
  /** Several answers may be on. */
  multiple?: boolean | undefined;
  name?: string | undefined;
  /** The key that chooses it. */
  letter?: string | undefined;
  description?: JSX.Element;
  /** Stands at the end, such as "Recommended". */
  hint?: JSX.Element;
  /** Called too when the person presses the chosen answer of a single choice again, which may confirm it. */
  onChange?: (value: string) => void;
}

export const QuestionnaireChoice = (props: QuestionnaireChoiceProps) => {
  const [own, rest] = splitProps(props, [
    'value',
    'checked',
    'disabled',
    'multiple',
    'name',
    'letter',
    'description',
    'hint',
    'onChange',
    'class',
    'children',
  ]);
  let input!: HTMLInputElement;
  const showState = () => {
    input.checked = own.checked ?? false;
  };
  createEffect(showState);
  return (
    <label
      data-slot="questionnaire-choice"
      data-checked={own.checked ? '' : undefined}
      data-disabled={own.disabled ? '' : undefined}
      data-sound-select=""
      {...rest}
      class={cx('tevu-questionnaire-choice', own.class)}
    >
      <input
        ref={input}
        class="tevu-questionnaire-choice-input"
        type={own.multiple ? 'checkbox' : 'radio'}
        name={own.name}
        value={own.value}
        disabled={own.disabled}
        onChange={() => {
          own.onChange?.(own.value);
          // The caller decides what is on.
          showState();
        }}
        // Comes before the change, so a first press does not count twice.
        onClick={() => {
          if (!own.multiple && own.checked) own.onChange?.(own.value);
        }}
      />
      <Show when={own.letter}>
        <span class="tevu-questionnaire-letter" aria-hidden="true">
          {own.letter}
        </span>
      </Show>
      <span class="tevu-questionnaire-answer">
        {own.children}
        <Show when={own.description}>
          <span class="tevu-questionnaire-choice-description">{own.description}</span>
        </Show>
      </span>
      <Show when={own.hint}>
        <span class="tevu-questionnaire-hint">{own.hint}</span>
      </Show>
    </label>
  );
};

export interface QuestionnaireErrorProps extends ComponentProps<'div'> {
  /** Only false hides it. */
  visible?: boolean | undefined;
}

export const QuestionnaireError = (props: QuestionnaireErrorProps) => {
  const [own, rest] = splitProps(props, ['visible', 'class']);
  return (
    <div
      data-slot="questionnaire-error"
      role={own.visible === false ? undefined : 'alert'}
      hidden={own.visible === false}
      {...rest}
      class={cx('tevu-questionnaire-error', own.class)}
    />
  );
};

interface Step extends ButtonProps {
  readonly label: MessageKey;
}

/** A button of the questionnaire: the caller may change everything but whether its step can be taken. */
const createStepButton =
  (part: string, stepOf: (steps: Steps) => Step) =>
  (props: ButtonProps): JSX.Element => {
    const steps = useSteps(part);
    const { t } = useText();
    const [own, rest] = splitProps(props, ['disabled', 'children']);
    const [, button] = splitProps(stepOf(steps), ['label']);
    const disabled = () => steps.disabled || Boolean(stepOf(steps).disabled) || Boolean(own.disabled);
    return (
      <Button type="button" data-slot={`questionnaire-${part.toLowerCase()}`} {...button} {...rest} disabled={disabled()}>
        {own.children ?? t(stepOf(steps).label)}
      </Button>
    );
  };

export const QuestionnairePrevious = createStepButton('Previous', (steps) => ({
  label: 'app.questionnaire.previous',
  variant: 'ghost',
  'data-sound-navigate': '',
  disabled: steps.first,
  onClick: steps.previous,
}));

export const QuestionnaireSkip = createStepButton('Skip', (steps) => ({
  label: 'app.questionnaire.skip',
  variant: 'ghost',
  'data-sound-navigate': '',
  onClick: steps.skip,
}));

export const QuestionnaireCancel = createStepButton('Cancel', (steps) => ({
  label: 'common.cancel',
  variant: 'ghost',
  'data-sound-close': '',
  onClick: steps.cancel,
}));

export const QuestionnaireNext = createStepButton('Next', (steps) => ({
  label: 'app.questionnaire.next',
  'data-sound-navigate': '',
  disabled: steps.last,
  onClick: steps.next,
}));

const SubmitButton = createStepButton('Submit', () => ({ label: 'app.questionnaire.submit', type: 'submit' }));

/** Shows on the last step only. */
export const QuestionnaireSubmit = (props: ButtonProps) => {
  const steps = useSteps('Submit');
  return <SubmitButton {...props} hidden={!steps.last || steps.total === 0} />;
};

export const Questionnaire = {
  Root: QuestionnaireRoot,
  Progress: QuestionnaireProgress,
  Item: QuestionnaireItem,
  Title,
  Description,
  Choices,
  Choice: QuestionnaireChoice,
  Input,
  Error: QuestionnaireError,
  Actions,
  Previous: QuestionnairePrevious,
  Skip: QuestionnaireSkip,
  Cancel: QuestionnaireCancel,
  Next: QuestionnaireNext,
  Submit: QuestionnaireSubmit,
};
