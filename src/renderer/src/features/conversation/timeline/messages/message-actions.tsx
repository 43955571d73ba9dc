/*
 * Puts copy, reply and "more" beside a message. Copy and reply depend on the rights in this chat,
 * while "more" is there in any case. That button holds no menu of its own: openMessageMenu() sends
 * a contextmenu event from it, which bubbles up to MessageMenu, and there the message is found by
 * the row around the button.
 */
import { CopyButton } from '@tevu/ui/copy-button.tsx';
import { EllipsisIcon, ReplyIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { toast } from '@tevu/ui/toast.tsx';
import { Show } from 'solid-js';
import { useComposers } from '../../../composer/composers-context.tsx';
import type { AgentMessage } from '../../model/agent-message.ts';
import { useChatView } from '../chat-view.ts';
import { copyMessage } from './copy-message.ts';
import { openMessageMenu } from './message-menu.tsx';

/** Beside a message that the reader points at. The menu has everything else. */
export const MessageActions = (props: { row: AgentMessage }) => {
  const { t, errorMessage } = useText();
  const { rights, target } = useChatView();
  const { replyTo } = useComposers();
  // CopyButton gets the plain body as its value, but writes through copyMessage(), so that
  // attachments go along. A failed copy ends in a toast, as it does from the menu.
  return (
    <>
      <Show when={rights.copy}>
        <CopyButton
          iconOnly
          size="icon-sm"
          value={props.row.body}
          write={() => copyMessage(props.row)}
          label={t('chat.actions.copy')}
          onCopyError={(failure) => toast.error(errorMessage(failure, t('app.clipboard.copyFailed')))}
        />
      </Show>
      <Show when={rights.reply}>
        <IconButton size="icon-sm" label={t('chat.actions.reply')} onClick={() => replyTo(target, props.row.id)}>
          <ReplyIcon />
        </IconButton>
      </Show>
      <IconButton
        size="icon-sm"
        label={t('chat.actions.more')}
        aria-haspopup="menu"
        onClick={({ currentTarget }) => openMessageMenu(currentTarget)}
      >
        <EllipsisIcon />
      </IconButton>
    </>
  );
};
