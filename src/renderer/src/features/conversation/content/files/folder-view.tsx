import type { WorkspaceDirectory, WorkspaceDirectoryEntry } from '@tevu/contracts/ipc-attachments';
import { FileIcon, FolderIcon } from '@tevu/ui/icon.tsx';
import { Item, ItemContent, ItemGroup, ItemMedia, ItemTitle } from '@tevu/ui/item.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { For, Show } from 'solid-js';

/** What lies in a folder of the agent's workspace. */
export const FolderView = (props: { folder: WorkspaceDirectory; onOpen: (entry: WorkspaceDirectoryEntry) => void }) => {
  const { t, format } = useText();
  return (
    <div class="file-view" data-kind="folder">
      <ItemGroup aria-label={props.folder.name}>
        <For each={props.folder.entries}>
          {(entry) => (
            <Item as="button" title={entry.path} data-sound-open="" onClick={() => props.onOpen(entry)}>
              <ItemMedia>{entry.kind === 'directory' ? <FolderIcon /> : <FileIcon />}</ItemMedia>
              <ItemContent>
                <ItemTitle>{entry.name}</ItemTitle>
              </ItemContent>
              <span class="file-view-fact">{entry.kind === 'file' && format.fileSize(entry.size)}</span>
              <span class="file-view-fact">{entry.modifiedAt > 0 && format.date(entry.modifiedAt, { dateStyle: 'medium' })}</span>
            </Item>
          )}
        </For>
      </ItemGroup>
      <Show when={props.folder.entries.length === 0}>
        <p class="file-view-note">{t('preview.folder.empty')}</p>
      </Show>
      <Show when={props.folder.truncated}>
        <p class="file-view-note">{t('preview.folder.truncated', { limit: format.number(props.folder.entries.length) })}</p>
      </Show>
    </div>
  );
};
