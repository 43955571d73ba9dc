/*
 * Draws one notice as an alert: an icon, the words, a reference and, where given, buttons. The
 * title and body also go to the shared live text of the composer, which speaks them apart from the
 * buttons. The other notices hand their props to this component, so layout and announcement are
 * settled here once.
 */
import { Alert, AlertActions, AlertContent, AlertDescription, AlertIcon, AlertTitle } from '@tevu/ui/alert.tsx';
import { ErrorReference } from '@tevu/ui/error-reference.tsx';
import { InfoIcon, TriangleExclamationPointIcon, XIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { type JSX, Show } from 'solid-js';
import './composer-notice.css';
import { useNoticeLive } from './notice-live.tsx';

export interface ComposerNoticeProps {
  /**
   * Only danger changes the tone of the alert. A warning keeps it neutral but gets the triangle
   * icon, and without a tone the info icon stands there.
   */
  readonly tone?: 'warning' | 'danger' | undefined;
  /**
   * The source is drawn inside the title, so without a title it does not appear either.
   */
  readonly title?: string | undefined;
  /** Where it comes from, such as the provider and its model. */
  readonly source?: string | undefined;
  readonly body: string | undefined;
  /** More words, in smaller print. */
  readonly details?: string | undefined;
  readonly reference?: string | null | undefined;
  readonly action?: JSX.Element;
  readonly onDismiss?: (() => void) | undefined;
}

/** What a person should know before writing on. It stands above the composer. */
export const ComposerNotice = (props: ComposerNoticeProps) => {
  const { t } = useText();
  // Read through a function, so a changed title or body changes the spoken text too. Without a
  // title, the body "Waiting" is spoken as "Waiting", with no space before it.
  useNoticeLive(() => [props.title, props.body].filter(Boolean).join(' '));
  return (
    <Alert tone={props.tone === 'danger' ? 'danger' : 'neutral'} report={false} class="composer-notice" data-tone={props.tone}>
      <AlertIcon>{props.tone ? <TriangleExclamationPointIcon /> : <InfoIcon />}</AlertIcon>
      <AlertContent>
        <Show when={props.title}>
          <AlertTitle>
            {props.title}
            <Show when={props.source}>
              <span class="composer-notice-source"> · {props.source}</span>
            </Show>
          </AlertTitle>
        </Show>
        <AlertDescription>{props.body}</AlertDescription>
        <Show when={props.details}>
          <p class="composer-notice-details">{props.details}</p>
        </Show>
        <ErrorReference reference={props.reference} />
      </AlertContent>
      <Show when={props.action || props.onDismiss}>
        <AlertActions>
          {props.action}
          <Show when={props.onDismiss}>
            <IconButton size="icon-sm" label={t('common.close')} data-sound-tap="close" onClick={() => props.onDismiss?.()}>
              <XIcon />
            </IconButton>
          </Show>
        </AlertActions>
      </Show>
    </Alert>
  );
};
