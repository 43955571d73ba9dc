/*
 * Shows the fill level as a ring that opens a panel with the counts, the bar by category, the last
 * shortening and up to two actions. The usage comes in through props; the signals here only track
 * the panel, the dialog, a running request and its failure. Shortening runs from the panel and
 * closes it on success. Starting a new chat closes the panel first and then hands over to a
 * confirmation dialog, which stands beside the popover and not in it.
 */
import { Button } from '@tevu/ui/button.tsx';
import type { AgentFace } from '@tevu/ui/features/avatar/agent-avatar.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { Popover } from '@tevu/ui/popover.tsx';
import { RadialProgress } from '@tevu/ui/radial-progress.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, Show } from 'solid-js';
import { type ContextUsage, usageTone, usedShare } from './context-usage.ts';
import { ContextUsageBar } from './context-usage-bar.tsx';
import './context-usage-meter.css';
import { AgentNewChatDialog } from './new-chat-dialog.tsx';

interface ContextUsageMeterProps {
  readonly usage: ContextUsage;
  /**
   * When absent, both the button in the panel and the dialog are left out.
   */
  readonly newChat?:
    | { readonly agent: AgentFace & { readonly name: string }; readonly start: () => Promise<unknown> }
    | undefined;
  /** Shortens the chat now. Only where the application does that at all. */
  readonly compact?: (() => Promise<unknown>) | undefined;
}

/** While the chat is being shortened nobody knows how full it is. */
const COMPACTING_RING = 28;

/** A ring that says how full an agent's memory of the chat is, and in its panel why, and what to do about it. */
export const ContextUsageMeter = (props: ContextUsageMeterProps) => {
  const { t, format, errorMessage } = useText();
  const [isOpen, setOpen] = createSignal(false);
  // Opens the confirmation dialog. It is separate from `isOpen` because the panel is closed while
  // the dialog asks.
  const [isAsking, setAsking] = createSignal(false);
  // Covers the time until the promise of `start` settles. The button also shows as loading while
  // `usage.isCompacting` is true, so a shortening that was started elsewhere counts too.
  const [isRequesting, setRequesting] = createSignal(false);
  const [refusal, setRefusal] = createSignal<string | null>(null);
  // Set when the trigger renders and passed to the dialog as the place where focus returns. The
  // button that opened the dialog cannot serve, since its panel is closed by then.
  let trigger: HTMLElement | undefined;
  // For 50,000 of 200,000 tokens the formatter gets 0.25, while the ring takes the same share
  // times 100, so 25. During a shortening the ring stands at its fixed value, but this label still
  // follows the reported usage.
  const percent = () => format.percent(usedShare(props.usage));

  // Catches a failure of `start` itself, so the click handler can drop the promise with `void`.
  // The button exists only if `autoCompactAt` is not null and `compact` was given. `Show` hands on
  // the last operand of that `&&`, so `start()` in the click handler reads the function and does
  // not run it.
  const compact = async (start: () => Promise<unknown>): Promise<void> => {
    setRequesting(true);
    setRefusal(null);
    try {
      await start();
      // Reached only when `start` resolved. After a failure the panel stays open, because the
      // refusal is shown inside it.
      setOpen(false);
    } catch (failure) {
      setRefusal(errorMessage(failure, t('composer.context.compactFailed')));
    }
    // Runs after success and failure alike, since the catch does not throw again. Without it the
    // button would stay loading.
    setRequesting(false);
  };

  return (
    <>
      <Popover
        open={isOpen()}
        onOpenChange={(open) => {
          // Cleared on opening and on closing, so that a failure of an earlier try does not greet
          // the person at the next opening.
          setRefusal(null);
          setOpen(open);
        }}
        placement="top-end"
        gutter={8}
      >
        <Popover.Trigger
          as={IconButton}
          ref={(element: HTMLElement) => {
            trigger = element;
          }}
          label={t('composer.context.label', { percent: percent() })}
          data-sound-open=""
        >
          <RadialProgress
            class="context-meter-ring"
            value={props.usage.isCompacting ? COMPACTING_RING : usedShare(props.usage) * 100}
            tone={usageTone(props.usage)}
            data-compacting={props.usage.isCompacting ? '' : undefined}
          />
        </Popover.Trigger>
        <Popover.Content class="context-meter-panel">
          <Popover.Title>{t('composer.context.title')}</Popover.Title>
          <p class="context-meter-count">
            {t(props.usage.estimated ? 'composer.context.usedAbout' : 'composer.context.used', {
              used: format.compact(props.usage.usedTokens),
              window: format.compact(props.usage.windowTokens),
            })}
          </p>
          <ContextUsageBar usage={props.usage} />
          <Show when={props.usage.lastCompaction}>
            {(last) => (
              <p class="context-meter-note">
                {t('composer.context.lastCompaction', {
                  before: format.compact(last().beforeTokens),
                  after: format.compact(last().afterTokens),
                })}
              </p>
            )}
          </Show>
          <Show when={refusal()}>
            <p class="context-meter-refusal" role="alert">
              {refusal()}
            </p>
          </Show>
          <div class="context-meter-actions">
            <Show when={props.newChat}>
              <Button
                variant="ghost"
                size="sm"
                onClick={() => {
                  setOpen(false);
                  // The dialog is rendered outside the popover, so closing the panel in the step
                  // before does not take it away.
                  setAsking(true);
                }}
              >
                {t('agentSettings.newChat.confirm')}
              </Button>
            </Show>
            <Show when={props.usage.autoCompactAt !== null && props.compact}>
              {(start) => (
                <Button
                  variant="secondary"
                  size="sm"
                  loading={isRequesting() || props.usage.isCompacting}
                  onClick={() => void compact(start())}
                >
                  {t('composer.context.compact')}
                </Button>
              )}
            </Show>
          </div>
        </Popover.Content>
      </Popover>
      <Show when={props.newChat}>
        {(newChat) => (
          <AgentNewChatDialog
            open={isAsking()}
            agent={newChat().agent}
            start={newChat().start}
            restoreFocusTarget={trigger}
            onClose={() => setAsking(false)}
          />
        )}
      </Show>
    </>
  );
};
