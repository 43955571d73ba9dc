/*
 * Lists attachments as a row of chips, each with a button that opens it and one that removes it.
 * The row keeps no state: both actions pass the attachment to the parent, and the list changes
 * when the parent passes another one. While files are being imported a spinner follows the last
 * chip. With no files and no import nothing is rendered, not even an empty list.
 */
import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { AttachmentReferenceVisual } from '@tevu/ui/features/message-text/files/attachment-reference-visual.tsx';
import { fileReferenceTone } from '@tevu/ui/features/message-text/files/file-references.ts';
import { ImageRemoveButton } from '@tevu/ui/image-remove-button.tsx';
import { Spinner } from '@tevu/ui/spinner.tsx';
import { useText } from '@tevu/ui/text.tsx';
import { For, Show } from 'solid-js';
import './attachment-row.css';

interface AttachmentRowProps {
  readonly attachments: readonly AttachmentSummary[];
  /** More files are on their way. */
  readonly isImporting?: boolean;
  /**
   * Blocks removing only; a file can still be opened.
   */
  readonly isDisabled?: boolean;
  /**
   * When absent, the open button stays in place and a click on it does nothing.
   */
  readonly onOpen?: ((attachment: AttachmentSummary) => void) | undefined;
  readonly onRemove: (attachment: AttachmentSummary) => void;
}

/**
 * The inside of the open button: either the picture alone, or a file mark with name and size. The
 * picture has an empty `alt` because the button around it already carries a label for images.
 * Other files get no such label, so there the visible words name the button.
 */
const AttachmentChip = (props: { attachment: AttachmentSummary }) => {
  const { format } = useText();
  // Null for whatever is not an image. An image without a preview address is falsy too, so it
  // falls back to the mark with name and size.
  const picture = () => (props.attachment.kind === 'image' ? props.attachment.previewUrl : null);
  return (
    <Show
      when={picture()}
      fallback={
        <>
          <span class="composer-attachment-mark" data-file-tone={fileReferenceTone(props.attachment.name)}>
            <AttachmentReferenceVisual name={props.attachment.name} />
          </span>
          <span class="composer-attachment-words">
            <span class="composer-attachment-name">{props.attachment.name}</span>
            <span class="composer-attachment-size">{format.fileSize(props.attachment.size)}</span>
          </span>
        </>
      }
    >
      {(address) => <img src={address()} alt="" draggable={false} />}
    </Show>
  );
};

/** The files of a message that its words do not name. */
export const AttachmentRow = (props: AttachmentRowProps) => {
  const { t } = useText();
  // The import alone is enough to show the row: with 0 files and `isImporting` true it holds just
  // the spinner, whose hidden text tells screen readers what it means.
  return (
    <Show when={props.attachments.length > 0 || props.isImporting}>
      <ul class="composer-attachments">
        <For each={props.attachments}>
          {(attachment) => (
            <li class="composer-attachment tevu-removable-image" data-kind={attachment.kind}>
              <button
                type="button"
                class="composer-attachment-open"
                title={attachment.name}
                aria-label={attachment.kind === 'image' ? t('attachment.preview', { name: attachment.name }) : undefined}
                data-sound-open=""
                onClick={() => props.onOpen?.(attachment)}
              >
                <AttachmentChip attachment={attachment} />
              </button>
              <ImageRemoveButton
                label={t('composer.attachment.remove', { name: attachment.name })}
                disabled={props.isDisabled}
                onClick={() => props.onRemove(attachment)}
              />
            </li>
          )}
        </For>
        <Show when={props.isImporting}>
          <li class="composer-attachment composer-attachment-coming">
            <Spinner />
            <span class="tevu-visually-hidden">{t('composer.attachment.importing')}</span>
          </li>
        </Show>
      </ul>
    </Show>
  );
};
