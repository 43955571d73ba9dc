import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { type Accessor, createMemo, For, type ParentProps } from 'solid-js';
import type { Icon } from '../../../glyph.tsx';
import { CopyIcon, DownloadIcon, ExternalLinkIcon, FolderOpenIcon, LinkIcon } from '../../../icon.tsx';
import { ContextMenu } from '../../../menu.tsx';
import { useText } from '../../../text.tsx';
import { toast } from '../../../toast.tsx';
import type { AttachmentAction } from '../message-scope.tsx';

export interface LightboxActions {
  /** What can be done with the file of a picture. A picture from the web has none. */
  readonly actions?: ((image: AttachmentSummary) => readonly AttachmentAction[]) | undefined;
  readonly onAction?: ((image: AttachmentSummary, action: AttachmentAction) => void) | undefined;
}

export interface LightboxCommand {
  readonly icon: Icon;
  readonly label: string;
  readonly keys: string;
  readonly matches: (event: KeyboardEvent) => boolean;
  readonly run: () => void;
}

const isMac = /mac/i.test(navigator.platform);

const looks: Readonly<Record<AttachmentAction, { icon: Icon; label: MessageKey; key: string; alt?: true; shift?: true }>> = {
  copy: { icon: CopyIcon, label: 'chat.image.copy', key: 'c' },
  'copy-path': { icon: LinkIcon, label: 'chat.image.lightbox.copyPath', key: 'c', alt: true },
  download: { icon: DownloadIcon, label: 'common.download', key: 's' },
  open: { icon: ExternalLinkIcon, label: 'attachment.openFile', key: 'o' },
  reveal: { icon: FolderOpenIcon, label: 'files.action.revealFiles', key: 'r', shift: true },
};

const hasSelection = (): boolean => getSelection()?.isCollapsed === false;

export const createLightboxCommands = (
  shown: Accessor<AttachmentSummary | undefined>,
  props: LightboxActions,
): Accessor<readonly LightboxCommand[]> => {
  const { t } = useText();
  return createMemo(() => {
    const image = shown();
    if (!image || !props.onAction) return [];
    return (props.actions?.(image) ?? []).map((action): LightboxCommand => {
      const { icon, label, key, alt = false, shift = false } = looks[action];
      const held = isMac ? `${shift ? '⇧' : ''}${alt ? '⌥' : ''}⌘` : `Ctrl+${shift ? 'Shift+' : ''}${alt ? 'Alt+' : ''}`;
      return {
        icon,
        label: t(label),
        keys: held + key.toUpperCase(),
        matches: (event) =>
          (event.metaKey || event.ctrlKey) &&
          event.altKey === alt &&
          event.shiftKey === shift &&
          // With the option key a Mac types another character.
          (event.key.toLowerCase() === key || event.code === `Key${key.toUpperCase()}`) &&
          !(action === 'copy' && hasSelection()),
        run: () => {
          props.onAction?.(image, action);
          if (action === 'copy-path') toast.success(t('common.copied'));
        },
      };
    });
  });
};

/** What a press with the other mouse button offers for the picture. */
export const LightboxMenu = (props: ParentProps<{ commands: readonly LightboxCommand[] }>) => (
  <ContextMenu modal={false}>
    <ContextMenu.Trigger class="tevu-lightbox-menu-trigger" disabled={props.commands.length === 0}>
      {props.children}
    </ContextMenu.Trigger>
    <ContextMenu.Content>
      <For each={props.commands}>
        {(command) => (
          <ContextMenu.Item icon={<command.icon />} hint={command.keys} onSelect={command.run}>
            {command.label}
          </ContextMenu.Item>
        )}
      </For>
    </ContextMenu.Content>
  </ContextMenu>
);
