import { ArrowLeftIcon } from '@tevu/ui/icon.tsx';
import { IconButton } from '@tevu/ui/icon-button.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { Show } from 'solid-js';
import { attachmentsOf, createChatFiles } from '../../content/files/chat-files.ts';
import { FileReader } from '../../content/files/file-reader.tsx';
import { chatKey } from '../../model/chat-target.ts';
import { useAgentChatView } from '../../timeline/chat-view.ts';
import './files-pane.css';
import { panelFilesOf } from './panel-files.ts';

/** The agent's folder, and the files that were opened from there and from the chat. */
export const FilesPane = () => {
  const { t } = useText();
  const { agent, chat, target } = useAgentChatView();
  const shown = panelFilesOf(chatKey(target));
  return (
    <FileReader
      file={shown.file()}
      files={createChatFiles(target, () => attachmentsOf(chat))}
      onOpen={shown.open}
      title={({ name, path }) => (
        <h3 class="files-pane-title" title={path}>
          <Show when={shown.back()}>
            {(back) => (
              <IconButton size="icon-sm" label={t('common.back')} onClick={() => back()()}>
                <ArrowLeftIcon />
              </IconButton>
            )}
          </Show>
          {shown.back() ? name : t('conversation.sidePanel.files', { name: agent.name })}
        </h3>
      )}
    />
  );
};
