/*
 * Tells how many messages are unseen and offers a jump to the first unread one or marking as read.
 * Whether it shows hangs on news.unseenCount() alone. A jump that finds its row reports back
 * through news.seeDivider(), while marking goes through the source; failures of both are added to
 * the UI errors of this chat.
 */
import { Button } from '@tevu/ui/button.tsx';
import { ArrowUpIcon } from '@tevu/ui/icon.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createSignal, Show } from 'solid-js';
import { useUiErrors } from '../../ui-errors-context.tsx';
import { useChatView } from '../chat-view.ts';
import './unread-banner.css';

/** Over the chat, while its first unread message lies further up than the reader has been. */
export const UnreadMessagesBanner = () => {
  const { t } = useText();
  const { chat, source, target, news, jumps } = useChatView();
  const { appendUiError } = useUiErrors();
  const [isMarking, setMarking] = createSignal(false);
  const markRead = async (): Promise<void> => {
    setMarking(true);
    // The failure is caught before the await ends, so the line after it runs either way and the
    // button can be used again.
    await source.markRead(null).catch((failure) => appendUiError(target, failure, t('chat.unread.markReadFailed')));
    setMarking(false);
  };
  const jump = (): void => {
    const id = chat.unreadFrom?.messageId;
    if (id === undefined) return;
    // The callback gives a third of the view's height, for example 200 in a view of 600. Without a
    // row as the result, the divider does not count as seen.
    jumps
      .reveal(id, (_row, view) => view.height / 3)
      .then(
        (row) => row && news.seeDivider(),
        (failure) => appendUiError(target, failure, t('app.errorStatus.messageLoad')),
      );
  };
  return (
    <Show when={news.unseenCount() > 0}>
      <div class="unread-banner" role="status">
        <Button
          variant="ghost"
          size="sm"
          aria-label={t('chat.newMessages.jump', { count: news.unseenCount() })}
          data-sound-navigate=""
          onClick={jump}
        >
          <ArrowUpIcon />
          {t('chat.newMessages.count', { count: news.unseenCount() })}
        </Button>
        <Button variant="ghost" size="sm" disabled={isMarking()} onClick={() => void markRead()}>
          {t(isMarking() ? 'chat.unread.marking' : 'chat.unread.markRead')}
        </Button>
      </div>
    </Show>
  );
};
