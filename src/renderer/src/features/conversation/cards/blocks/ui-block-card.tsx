/*
 * Frames the content of a card that an agent has made: a title, a button to skip it, an outcome
 * line and a footer for sending or errors. The concrete cards pass their own props as block and
 * their controls as children, so the frame reads state, busy, disabled and onSkip from one place.
 * An open block can show the skip button and the footer; an ended one loses both and shows its
 * outcome, if there is a text for it.
 */
import { Button } from '@tevu/ui/button.tsx';
import { CircleCheckIcon, ClockIcon, XIcon } from '@tevu/ui/icon.tsx';
import { Spinner } from '@tevu/ui/spinner.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { type JSX, Show } from 'solid-js';
import { Dynamic } from 'solid-js/web';
import { ChatCard } from '../chat-card.tsx';
import { isFrozen, type UiBlockProps } from './block-props.ts';
import './ui-block.css';

const OUTCOME_ICONS = { answered: CircleCheckIcon, expired: ClockIcon, closed: XIcon } as const;

/** How it ended. */
const UiBlockOutcome = (props: Pick<UiBlockProps, 'state'>) => {
  const { t, sourceText } = useText();
  // An outcome that came with the state wins over the built-in texts. An answered block without
  // one gives an empty string, and then no line is drawn.
  const text = (): string => {
    const { status, outcome } = props.state;
    if (outcome !== undefined) return sourceText(outcome);
    return status === 'expired' || status === 'closed' ? t(`uiBlock.outcome.${status}`) : '';
  };
  // The condition yields the status itself instead of true, so the callback receives a value that
  // TypeScript knows to be a key of OUTCOME_ICONS.
  return (
    <Show when={props.state.status !== 'pending' && text() !== '' ? props.state.status : null}>
      {(status) => (
        <p class="ui-block-outcome" data-status={status()}>
          <Dynamic component={OUTCOME_ICONS[status()]} size="sm" />
          <span>{text()}</span>
        </p>
      )}
    </Show>
  );
};

const UiBlockFooter = (props: UiBlockProps) => {
  const { t } = useText();
  // While an answer is on its way the alert stands there empty, which also hides the error of the
  // previous try.
  return (
    <Show when={!isFrozen(props) && (props.error || props.busy)}>
      <div class="ui-block-footer">
        <Show when={props.busy}>
          <span class="ui-block-sending" role="status">
            <Spinner size="sm" /> {t('common.sending')}
          </span>
        </Show>
        <span class="ui-block-error" role="alert">
          {props.busy ? '' : props.error}
        </span>
      </div>
    </Show>
  );
};

/** What all cards share that an agent makes of its own: a title, an end, and a way to pass it by. */
export const UiBlockCard = (props: {
  block: UiBlockProps;
  title: string | undefined;
  /**
   * Shown in place of the block's own error if it is set.
   */
  error?: string | undefined;
  children: JSX.Element;
}) => {
  const { t, sourceText } = useText();
  // An empty title leaves out the heading, and the card then takes a general label, so it still
  // has a name for screen readers.
  const title = (): string => (props.title === undefined ? '' : sourceText(props.title));
  return (
    <ChatCard
      ref={props.block.ref}
      class="ui-block-card"
      isSettled={isFrozen(props.block)}
      label={title() || t('prompt.question.controls')}
    >
      <div class="ui-block-head">
        <Show when={title()}>
          <h3 class="ui-block-title">{title()}</h3>
        </Show>
        <Show when={!isFrozen(props.block) && props.block.onSkip}>
          {(skip) => (
            <Button
              variant="ghost"
              size="xs"
              data-sound-close=""
              disabled={props.block.busy || props.block.disabled}
              onClick={() => skip()()}
            >
              {t('uiBlock.skip')}
            </Button>
          )}
        </Show>
      </div>
      {props.children}
      {/* The values of an answered form stand above. */}
      <Show when={props.block.spec.type !== 'form' || props.block.state.status !== 'answered'}>
        <UiBlockOutcome state={props.block.state} />
      </Show>
      <UiBlockFooter {...props.block} error={props.error ?? props.block.error} />
    </ChatCard>
  );
};
