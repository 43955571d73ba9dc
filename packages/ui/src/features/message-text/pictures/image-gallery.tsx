import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { createMemo, createSignal, Index, onCleanup, Show } from 'solid-js';
import { DownloadIcon } from '../../../icon.tsx';
import { IconButton } from '../../../icon-button.tsx';
import { useText } from '../../../text.tsx';
import { justifiedGalleryLayout } from './gallery-layout.ts';
import './image-gallery.css';
import { PictureMenu } from './picture-menu.tsx';

export interface ImageGalleryProps {
  readonly images: readonly AttachmentSummary[];
  /** The tile is where the picture grows out of. */
  readonly onOpen: (image: AttachmentSummary, tile: HTMLElement) => void;
  readonly onDownload?: ((image: AttachmentSummary) => void) | undefined;
  readonly onCopy?: ((image: AttachmentSummary) => void) | undefined;
  /** The address of a picture that has none of its own yet. */
  readonly address?: ((image: AttachmentSummary) => string | undefined) | undefined;
}

const options = { gap: 4, rowHeight: 180, minPerRow: 2, maxRowHeight: 260 };
/** The pictures of a gallery lie in this shape until they are known. */
const usualRatio = 4 / 3;

/** Two pictures or more, in rows that keep their shapes. */
export const ImageGallery = (props: ImageGalleryProps) => {
  const { t } = useText();
  const [width, setWidth] = createSignal(0);
  const [ratios, setRatios] = createSignal<ReadonlyMap<string, number>>(new Map());
  const layout = createMemo(() =>
    justifiedGalleryLayout(
      props.images.map(({ id }) => ratios().get(id) ?? usualRatio),
      { ...options, width: width() },
    ),
  );
  const learn = (id: string, { naturalWidth, naturalHeight }: HTMLImageElement): void => {
    if (naturalWidth > 0 && naturalHeight > 0) setRatios((known) => new Map(known).set(id, naturalWidth / naturalHeight));
  };
  const observer = new ResizeObserver(([entry]) => setWidth(Math.floor(entry?.contentRect.width ?? 0)));
  onCleanup(() => observer.disconnect());
  return (
    <ul ref={(list) => observer.observe(list)} class="tevu-image-gallery" style={{ height: `${layout().height}px` }}>
      <Index each={props.images}>
        {(image, index) => {
          const box = () => layout().boxes[index];
          return (
            <li
              style={{
                left: `${box()?.left ?? 0}px`,
                top: `${box()?.top ?? 0}px`,
                width: `${box()?.width ?? 0}px`,
                height: `${box()?.height ?? 0}px`,
              }}
            >
              <PictureMenu picture={image()} onCopy={props.onCopy}>
                <button
                  type="button"
                  class="tevu-image-open"
                  data-attachment-id={image().id}
                  data-sound-open=""
                  aria-label={t('chat.image.preview', { name: image().name })}
                  onClick={(event) => props.onOpen(image(), event.currentTarget)}
                >
                  <img
                    src={image().previewUrl ?? props.address?.(image())}
                    alt=""
                    decoding="async"
                    onLoad={(event) => learn(image().id, event.currentTarget)}
                  />
                </button>
              </PictureMenu>
              <Show when={props.onDownload}>
                {(download) => (
                  <IconButton
                    class="tevu-image-download"
                    size="icon-sm"
                    label={t('attachment.download', { name: image().name })}
                    onClick={() => download()(image())}
                  >
                    <DownloadIcon />
                  </IconButton>
                )}
              </Show>
            </li>
          );
        }}
      </Index>
    </ul>
  );
};
