/*
 * Shows what a picture or video is expected to cost and lets the person allow it, skip it or, if
 * the caller offers that, stop being asked below the threshold. The buttons all go through answer
 * and share one sending signal, which shows the pressed button as loading, turns the others off
 * and refuses a second answer meanwhile. The card does not remove itself: after a taken answer it
 * stays locked until the parent drops it.
 */
import { Badge } from '@tevu/ui/badge.tsx';
import { Button } from '@tevu/ui/button.tsx';
import { LoaderCircleIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, Show } from 'solid-js';
import { ChatCard } from '../chat-card.tsx';
import './approval-card.css';
import type { MediaCostView } from './media-cost.ts';

interface MediaCostCardProps {
  readonly cost: MediaCostView;
  readonly agentName?: string | undefined;
  /** Each answers whether the host took the decision. */
  readonly onAllow: () => Promise<boolean>;
  readonly onSkip: () => Promise<boolean>;
  /** Allows this one, and later ones that stay below the daily limit. */
  readonly onDontAskBelowThreshold?: (() => Promise<boolean>) | undefined;
  readonly ref?: ((card: HTMLElement) => void) | undefined;
}

/** What a picture or a video would cost. */
export const MediaCostCard = (props: MediaCostCardProps) => {
  const { t, format } = useText();
  // The button whose answer is on its way; null means that the person can choose.
  const [sending, setSending] = createSignal<'allow' | 'skip' | 'always' | null>(null);
  const title = (): string => t(props.cost.kind === 'video' ? 'prompt.cost.video' : 'prompt.cost.image');
  // Two reasons name an amount, the threshold or the daily cap, and the others are plain
  // sentences. The text key is built from the reason itself, so a new reason needs a text under
  // prompt.cost.reason.
  const reason = (): string => {
    const { reason: why, askAboveUsd, dailyCapUsd } = props.cost;
    if (why === 'above-threshold') return t(`prompt.cost.reason.${why}`, { amount: format.currencyUsd(askAboveUsd) });
    if (why === 'daily-cap') return t(`prompt.cost.reason.${why}`, { amount: format.currencyUsd(dailyCapUsd) });
    return t(`prompt.cost.reason.${why}`);
  };
  // A rejected promise is treated like false: both free the buttons, so the person can try again.
  // On true, sending stays set on purpose, or a second click could land before the parent has
  // taken the card away.
  const answer = async (kind: 'allow' | 'skip' | 'always', respond: () => Promise<boolean>): Promise<void> => {
    if (sending()) return;
    setSending(kind);
    // A taken answer takes the card away.
    if (!(await respond().catch(() => false))) setSending(null);
  };
  // While 'allow' is being sent, this is true for 'skip' and 'always' but false for 'allow', whose
  // button shows that it is loading instead.
  const isOff = (kind: string): boolean => sending() !== null && sending() !== kind;
  return (
    <ChatCard ref={props.ref} class="approval-card" label={title()}>
      <Badge class="approval-status" data-waits="">
        <LoaderCircleIcon data-icon="inline-start" />
        {t('prompt.approval.badge')}
      </Badge>
      <p class="approval-reason">
        {title()} {reason()}
      </p>
      <div class="approval-block">
        <div class="approval-block-head">{[`${props.cost.provider} ${props.cost.model}`, ...props.cost.params].join(' · ')}</div>
        <b>
          {props.cost.estimateUsd === null
            ? t('prompt.cost.unknown')
            : t('prompt.cost.estimate', { amount: format.currencyUsd(props.cost.estimateUsd) })}
        </b>
      </div>
      <div class="chat-card-actions">
        <Button loading={sending() === 'allow'} disabled={isOff('allow')} onClick={() => void answer('allow', props.onAllow)}>
          {t('prompt.approval.allow')}
        </Button>
        <Show when={props.onDontAskBelowThreshold}>
          {(allow) => (
            <Button
              variant="secondary"
              loading={sending() === 'always'}
              disabled={isOff('always')}
              onClick={() => void answer('always', allow())}
            >
              {t('prompt.cost.dontAsk', { amount: format.currencyUsd(props.cost.askAboveUsd) })}
            </Button>
          )}
        </Show>
        <Button
          variant="secondary"
          data-sound-close=""
          loading={sending() === 'skip'}
          disabled={isOff('skip')}
          onClick={() => void answer('skip', props.onSkip)}
        >
          {t('prompt.cost.skip')}
        </Button>
        <span class="chat-card-hint">
          {t('prompt.cost.spent', {
            spent: format.currencyUsd(props.cost.spentTodayUsd),
            cap: format.currencyUsd(props.cost.dailyCapUsd),
          })}
        </span>
      </div>
    </ChatCard>
  );
};
