import { PanelLeftIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { useLayout } from './layout-context.tsx';

/** In a small window the chats come into view only when they are asked for. The focus comes back to it when they go unused. */
export const ShowChatsButton = () => {
  const { t } = useText();
  const { isDrawerOpen, setDrawerOpen } = useLayout();
  return (
    <IconButton
      label={t('conversation.header.showChats')}
      data-shows-chats=""
      aria-controls="agent-sidebar"
      aria-expanded={isDrawerOpen()}
      onClick={() => setDrawerOpen(true)}
    >
      <PanelLeftIcon />
    </IconButton>
  );
};
