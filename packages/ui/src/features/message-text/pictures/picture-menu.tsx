import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { type ParentProps, Show } from 'solid-js';
import { CopyIcon } from '../../../icon.tsx';
import { ContextMenu } from '../../../menu.tsx';
import { useText } from '../../../text.tsx';
import './picture-menu.css';

interface PictureMenuProps extends ParentProps {
  readonly picture: AttachmentSummary | undefined;
  readonly onCopy?: ((picture: AttachmentSummary) => void) | undefined;
}

/** What a press with the other mouse button offers for a picture of the chat. */
export const PictureMenu = (props: PictureMenuProps) => {
  const { t } = useText();
  return (
    <Show when={props.onCopy && props.picture} fallback={props.children}>
      {(picture) => (
        <ContextMenu modal={false}>
          <ContextMenu.Trigger class="tevu-picture-menu" onContextMenu={(event) => event.stopPropagation()}>
            {props.children}
          </ContextMenu.Trigger>
          <ContextMenu.Content>
            <ContextMenu.Item icon={<CopyIcon />} onSelect={() => props.onCopy?.(picture())}>
              {t('chat.image.copy')}
            </ContextMenu.Item>
          </ContextMenu.Content>
        </ContextMenu>
      )}
    </Show>
  );
};
