import { createUniqueId, Show } from 'solid-js';
import { InfoIcon } from '../../icon.tsx';
import { Spinner } from '../../spinner.tsx';
import { useText } from '../../text.tsx';
import { MessageQuote } from './message-quote.tsx';
import './quoted-message.css';
import type { QuotedMessage as Quoted } from './message-body.tsx';

/** The message that another one answers, above its words. A press leads to it. */
export const QuotedMessage = (props: { quoted: Quoted }) => {
  const { t } = useText();
  const quoteId = createUniqueId();
  const isLoading = () => props.quoted.state === 'loading';
  return (
    <Show
      when={props.quoted.message ?? (isLoading() || undefined)}
      fallback={
        <p class="tevu-quoted-message" data-unavailable="" role="status">
          <InfoIcon size="sm" />
          {t('chat.reply.originalUnavailable')}
        </p>
      }
    >
      <blockquote class="tevu-quoted-message" data-opens={props.quoted.onOpen ? '' : undefined}>
        <b>{props.quoted.authorName}</b>
        <Show when={!isLoading()} fallback={<Spinner size="sm" />}>
          <MessageQuote
            id={quoteId}
            text={props.quoted.message?.body ?? ''}
            attachments={props.quoted.message?.attachments}
            citations={props.quoted.message?.citations}
          />
        </Show>
        <Show when={props.quoted.onOpen}>
          {(open) => (
            <button
              type="button"
              aria-label={t('chat.reply.showOriginal')}
              aria-describedby={quoteId}
              aria-busy={isLoading() ? 'true' : undefined}
              data-sound-navigate=""
              onClick={() => open()()}
            />
          )}
        </Show>
      </blockquote>
    </Show>
  );
};
