import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { createSignal, Show } from 'solid-js';
import { DownloadIcon, ImageOffIcon } from '../../../icon.tsx';
import { IconButton } from '../../../icon-button.tsx';
import { Spinner } from '../../../spinner.tsx';
import { useText } from '../../../text.tsx';
import './image-gallery.css';
import { PictureMenu } from './picture-menu.tsx';

export interface ImageGenerationProps {
  /** A picture that somebody attached says nothing about itself. */
  readonly presentation?: 'attachment' | 'generated';
  readonly status: 'generating' | 'completed' | 'failed' | 'interrupted';
  readonly prompt?: string | null | undefined;
  /** As asked for, such as "16:9" or "landscape". */
  readonly aspectRatio?: string | null | undefined;
  readonly error?: string | null | undefined;
  readonly attachment?: AttachmentSummary | undefined;
  /** The address of the picture when the attachment has none of its own. */
  readonly address?: string | undefined;
  readonly onPreview?: ((attachment: AttachmentSummary, origin: HTMLElement) => void) | undefined;
  readonly onDownload?: ((attachment: AttachmentSummary) => void) | undefined;
  readonly onCopy?: ((attachment: AttachmentSummary) => void) | undefined;
}

const shapes: Readonly<Partial<Record<string, string>>> = { square: '1', landscape: '3 / 2', portrait: '2 / 3' };
const ratioOf = (asked: string | null | undefined): string => {
  const [, width, height] = /^(\d+)\s*[:/x]\s*(\d+)$/.exec(asked ?? '') ?? [];
  return width && height ? `${width} / ${height}` : (shapes[asked ?? ''] ?? '1');
};

/** One picture: attached, made by an agent, or still being made. */
export const ImageGeneration = (props: ImageGenerationProps) => {
  const { t } = useText();
  const [isBroken, setBroken] = createSignal(false);
  const isAttached = () => props.presentation === 'attachment';
  const address = () => props.attachment?.previewUrl ?? props.address;
  const label = (): string => {
    if (props.status === 'generating') return t('chat.image.generating');
    if (props.status === 'interrupted') return t('chat.image.interrupted');
    if (props.status === 'failed') return t('chat.image.failed');
    if (isBroken() || !address()) return t('chat.image.unavailable');
    return t(isAttached() ? 'chat.image.attached' : 'chat.image.generated');
  };
  const picture = () => (isBroken() || !props.attachment ? undefined : address());
  return (
    <figure class="tevu-image-tile" data-status={props.status}>
      <Show
        when={picture()}
        fallback={
          <div class="tevu-image-tile-placeholder" style={{ '--image-ratio': ratioOf(props.aspectRatio) }}>
            <Show when={props.status === 'generating'} fallback={<ImageOffIcon />}>
              <Spinner />
            </Show>
          </div>
        }
      >
        {(source) => (
          <PictureMenu picture={props.attachment} onCopy={props.onCopy}>
            <button
              type="button"
              class="tevu-image-open"
              data-attachment-id={props.attachment?.id}
              data-sound-open=""
              aria-label={t('chat.image.preview', { name: props.attachment?.name ?? label() })}
              onClick={(event) => props.attachment && props.onPreview?.(props.attachment, event.currentTarget)}
            >
              <img src={source()} alt={props.prompt ?? ''} decoding="async" onError={() => setBroken(true)} />
            </button>
          </PictureMenu>
        )}
      </Show>
      <Show when={picture() !== undefined && props.onDownload}>
        {(download) => (
          <IconButton
            class="tevu-image-download"
            size="icon-sm"
            label={t('attachment.download', { name: props.attachment?.name ?? '' })}
            onClick={() => props.attachment && download()(props.attachment)}
          >
            <DownloadIcon />
          </IconButton>
        )}
      </Show>
      <Show when={!isAttached() || picture() === undefined}>
        <figcaption>
          <span>{label()}</span>
          <Show when={props.prompt}>{(prompt) => <span>{t('chat.image.prompt', { prompt: prompt() })}</span>}</Show>
          <Show when={props.status === 'failed' && props.error}>{(error) => <span data-failure="">{error()}</span>}</Show>
        </figcaption>
      </Show>
    </figure>
  );
};
