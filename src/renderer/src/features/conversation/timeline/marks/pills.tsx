/*
 * Draws two pills for the chat: one leads down to the newest message, the other back to the reply
 * whose quote was followed. Both read their state from the chat view and hand their clicks to its
 * jumps and replies, so neither moves the list itself. The first is kept drawn for a moment after
 * it is no longer wanted, so that it can leave; the second ends itself when the reply's row comes
 * into view.
 */
import { Button } from '@tevu/ui/button.tsx';
import { createExitPresence } from '@tevu/ui/exit-presence.ts';
import { ArrowDownIcon, CornerDownLeftIcon, XIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { createEffect, onCleanup, Show, untrack } from 'solid-js';
import { useChatView } from '../chat-view.ts';
import './pills.css';

const EXIT_MS = 120;

/** Down to the newest message, with the number of those that came meanwhile. */
export const ToNewestPill = () => {
  const { t } = useText();
  const { chat, list, news, jumps } = useChatView();
  // Outside 'around' mode both list tests must agree, so a list that still follows its end shows
  // no pill even while it is not near it.
  const isAway = (): boolean => chat.windowMode === 'around' || (!list.isNearEnd() && !list.isFollowing());
  const presence = createExitPresence(() => isAway() || null, EXIT_MS);
  return (
    <Show when={presence.value()}>
      <div class="chat-pill" data-leaving={presence.leaving() ? '' : undefined} aria-live="off">
        <Show
          when={news.count() > 0}
          fallback={
            <IconButton label={t('chat.newMessages.toNewest')} data-sound-navigate="" onClick={() => void jumps.toNewest()}>
              <ArrowDownIcon />
            </IconButton>
          }
        >
          <Button variant="ghost" data-sound-navigate="" onClick={() => void jumps.toNewest()}>
            <ArrowDownIcon />
            {t('chat.newMessages.count', { count: news.count() })}
          </Button>
        </Show>
      </div>
    </Show>
  );
};

/** Back to the reply from which the reader came. It goes when he gets there by himself. */
export const ReturnPill = () => {
  const { t } = useText();
  const { list, timeline, replies } = useChatView();
  let back!: HTMLElement;
  createEffect(() => {
    const key = timeline.keyOf(replies.returnId() ?? '');
    const isDrawn = list.drawnRows().some((row) => timeline.rowKey(row) === key);
    // While a jump runs there is no watch, since the reply may still be in view then and would end
    // the pill at once. elementOf() is untracked: the effect runs again for the drawn rows, the
    // return id and the jump, which decide whether there is an element to watch.
    const row = key !== undefined && isDrawn && !replies.isJumping() ? untrack(() => list.elementOf(key)) : null;
    if (!row) return;
    // The first call comes soon after observe(), with the state at that time, so a reply that is
    // already in view ends the pill without any scrolling. The negative margin asks for the row to
    // reach 24 pixels into the list.
    const watch = new IntersectionObserver(([entry]) => entry?.isIntersecting && replies.stay(), {
      root: row.closest('.tevu-message-list'),
      rootMargin: '-24px',
    });
    watch.observe(row);
    onCleanup(() => watch.disconnect());
  });
  // The quote that had the focus may no longer be drawn.
  createEffect(() => {
    // Focus is taken only when nothing else has it, so a reader who is typing is not interrupted.
    if (!replies.isJumping() && document.activeElement === document.body) back.focus({ preventScroll: true });
  });
  return (
    <div class="chat-pill" data-reply-return="true" aria-live="off">
      <Button ref={(element) => (back = element)} variant="ghost" data-sound-navigate="" onClick={() => void replies.back()}>
        <CornerDownLeftIcon />
        {t('chat.reply.back')}
      </Button>
      <IconButton label={t('chat.reply.stay')} data-sound-close="" onClick={() => replies.stay()}>
        <XIcon />
      </IconButton>
    </div>
  );
};
