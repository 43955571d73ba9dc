/*
 * Draws the divider and reports it through news.seeDivider() once its line comes into view, which
 * can be right after mounting.
 */
import { useText } from '@tevu/ui/text.tsx';
import { onCleanup, onMount } from 'solid-js';
import { useChatView } from '../chat-view.ts';
import './unread-divider.css';

/** Above the first message that the person has not seen. */
export const UnreadDivider = () => {
  const { t } = useText();
  const { news } = useChatView();
  let line!: HTMLHRElement;
  onMount(() => {
    // The watch lasts until unmounting, so seeDivider() can be called again each time the line
    // comes back into view.
    const watch = new IntersectionObserver(([entry]) => entry?.isIntersecting && news.seeDivider());
    watch.observe(line);
    onCleanup(() => watch.disconnect());
  });
  return (
    <div class="unread-divider">
      <hr ref={line} aria-label={t('chat.unread.dividerLabel')} />
      <span aria-hidden="true">{t('chat.unread.dividerBadge')}</span>
    </div>
  );
};
