import { Button } from '@tevu/ui/button.tsx';
import { Spinner } from '@tevu/ui/spinner.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';
import { useChatView } from '../chat-view.ts';
import './older-pages.css';

/** Above the first row: earlier messages are on their way, or did not come. It keeps its height, so that nothing moves. */
export const OlderPages = () => {
  const { t } = useText();
  const { chat, source } = useChatView();
  return (
    <Show when={chat.page.hasOlder} fallback={<div class="chat-beginning" />}>
      <div class="older-pages">
        <Show
          when={chat.olderError}
          fallback={
            <p role="status">
              <Spinner size="sm" />
              {t('chat.history.loadingOlder')}
            </p>
          }
        >
          {(error) => (
            <p role="alert">
              {error()}
              <Button size="sm" variant="secondary" onClick={() => void source.loadOlder()}>
                {t('common.retry')}
              </Button>
            </p>
          )}
        </Show>
      </div>
    </Show>
  );
};
