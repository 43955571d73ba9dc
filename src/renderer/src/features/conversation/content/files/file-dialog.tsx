import { Dialog } from '@tevu/ui/dialog.tsx';
import { createEffect, on } from 'solid-js';
import type { ChatFile, ChatFiles } from './chat-files.ts';
import './file-dialog.css';
import { FileReader } from './file-reader.tsx';

export interface FileDialogProps {
  readonly file: ChatFile;
  readonly files: ChatFiles;
  readonly onOpen: (file: ChatFile) => void;
  readonly onClose: () => void;
}

/** A file or folder that was opened from a chat, over the whole window. */
export const FileDialog = (props: FileDialogProps) => {
  let title: HTMLElement | undefined;
  // What was pressed in the dialog to come here is gone, and the keyboard must stay.
  createEffect(
    on(
      () => props.file,
      () => title?.focus(),
      { defer: true },
    ),
  );
  return (
    <Dialog open onOpenChange={(open) => !open && props.onClose()}>
      <Dialog.Content class="file-dialog">
        <FileReader
          file={props.file}
          files={props.files}
          onOpen={props.onOpen}
          title={({ name, path }) => (
            <Dialog.Title ref={(element: HTMLElement) => (title = element)} tabIndex={-1} title={path}>
              {name}
            </Dialog.Title>
          )}
        />
        <Dialog.Close />
      </Dialog.Content>
    </Dialog>
  );
};
