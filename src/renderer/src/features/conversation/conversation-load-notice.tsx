import { createExitPresence } from '@tevu/ui/exit-presence.ts';
import { ChatSkeleton } from '@tevu/ui/features/message-list/chat-skeleton.tsx';
import { motionDuration } from '@tevu/ui/motion.ts';
import { useText } from '@tevu/ui/text.tsx';
import { createEffect, createSignal, onCleanup, Show } from 'solid-js';
import { PartNotice } from '../../part-notice.tsx';
import './conversation-load-notice.css';

interface ConversationLoadNoticeProps {
  /** Of the agent or the server. */
  readonly name: string;
  readonly loading: boolean;
  readonly error: string | null;
  readonly onRetry: () => void;
}

/** Covers a chat whose history comes for the first time, unless it comes at once. */
export const ConversationLoadNotice = (props: ConversationLoadNoticeProps) => {
  const { t } = useText();
  const [isSlow, setSlow] = createSignal(false);
  createEffect(() => {
    if (!props.loading || props.error) return;
    const timer = setTimeout(() => setSlow(true), motionDuration('--tevu-loading-indicator-delay', 400));
    onCleanup(() => {
      clearTimeout(timer);
      setSlow(false);
    });
  });
  const cover = createExitPresence(() => isSlow() || null, motionDuration('--tevu-duration-slow', 200));
  return (
    <Show
      when={props.error}
      fallback={
        <Show when={cover.value()}>
          <div class="conversation-cover" role="status" data-leaving={cover.leaving() ? '' : undefined}>
            <ChatSkeleton class="conversation-cover-messages" label={t('server.connection.loading', { name: props.name })} />
          </div>
        </Show>
      }
    >
      <PartNotice
        centered
        text={t('server.connection.conversationFailed')}
        action={t('server.connection.retry')}
        onAction={() => props.onRetry()}
      />
    </Show>
  );
};
