import { Button } from '@tevu/ui/button.tsx';
import { ArrowUpIcon, SquareIcon } from '@tevu/ui/icon.tsx';
import { Spinner } from '@tevu/ui/spinner.tsx';
import { Match, Show, Switch } from 'solid-js';
import './send-button.css';

export interface SendButtonProps {
  readonly label: string;
  /** What the keyboard does, for the hint. */
  readonly shortcut?: string | undefined;
  readonly ariaShortcut?: string | undefined;
  /** The agent works and nothing is written: the button stops it. */
  readonly isStopping?: boolean;
  /** There is nothing to send: it only looks quiet, and stays where the keyboard finds it. */
  readonly isEmpty?: boolean;
  readonly isBusy?: boolean;
  /** How many messages have left: each sends out a ring. */
  readonly sendCount?: number;
  readonly onClick: () => void;
}

export const SendButton = (props: SendButtonProps) => (
  <Button
    size="icon"
    class="composer-send-button"
    data-quiet={props.isStopping || props.isEmpty ? '' : undefined}
    data-stopping={props.isStopping ? '' : undefined}
    data-sound-tap="navigate"
    disabled={props.isBusy}
    aria-label={props.label}
    aria-keyshortcuts={props.ariaShortcut}
    title={[props.label, props.shortcut].filter(Boolean).join(' ')}
    onClick={() => props.onClick()}
  >
    <Switch fallback={<ArrowUpIcon />}>
      <Match when={props.isStopping}>
        <SquareIcon />
      </Match>
      <Match when={props.isBusy}>
        <Spinner />
      </Match>
    </Switch>
    <Show when={props.sendCount} keyed>
      {(_count) => <span class="composer-send-ring" aria-hidden="true" />}
    </Show>
  </Button>
);
