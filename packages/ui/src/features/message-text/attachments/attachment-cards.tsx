import {
  type AttachmentSummary,
  isOpenableAttachmentName,
  mimeTypeForName,
  opensInExternalApp,
  playableMediaKind,
} from '@tevu/contracts/ipc-attachments';
import type { MessageKey } from '@tevu/i18n/messages/en/index';
import { createSignal, Index, Show } from 'solid-js';
import { DownloadIcon, ExternalLinkIcon, FolderOpenIcon, PlayIcon } from '../../../icon.tsx';
import { IconButton } from '../../../icon-button.tsx';
import { useText } from '../../../text.tsx';
import { fileReferenceTone } from '../files/file-references.ts';
import { useMessageScope } from '../message-scope.tsx';
import { isVectorType } from '../pictures/vector-picture.tsx';
import './attachment-cards.css';
import { AttachmentIcon } from './attachment-icon.tsx';
import { MediaFilePreview } from './media-player.tsx';
import { createNearScreenWatch } from './near-screen.ts';

const revealKeys: Readonly<Record<'finder' | 'explorer' | 'files', readonly [tooltip: MessageKey, label: MessageKey]>> = {
  finder: ['files.action.reveal', 'attachment.revealFinder'],
  explorer: ['files.action.revealExplorer', 'attachment.revealExplorer'],
  files: ['files.action.revealFiles', 'attachment.revealFiles'],
};

export interface AttachmentCardProps {
  readonly attachment: AttachmentSummary;
  /** Shows the file; the element is the one that was pressed. Without it the card opens what the scope can preview. */
  readonly onPreview?: ((attachment: AttachmentSummary, origin: HTMLElement) => void) | undefined;
  readonly watch?: ReturnType<typeof createNearScreenWatch> | undefined;
}

/** A file of a message: its kind or its picture, its name and size, and what can be done with it. */
export const AttachmentCard = (props: AttachmentCardProps) => {
  const { t, format } = useText();
  const scope = useMessageScope();
  const [isMissing, setMissing] = createSignal(false);
  const [isLoading, setLoading] = createSignal(false);
  const [isWanted, setWanted] = createSignal(false);

  const file = () => props.attachment;
  const name = () => file().name;
  const fact = () => (isMissing() ? t('attachment.notFound') : format.fileSize(file().size));
  const media = () => playableMediaKind(file().mimeType || mimeTypeForName(name()));
  const loaded = () => (file().previewUrl === null ? scope.mediaSource?.url(file().id) : undefined);
  const address = () => file().previewUrl ?? loaded();
  const isPicture = () => file().previewKind === 'image';
  const isLoadable = () => {
    const source = scope.mediaSource;
    return source !== undefined && media() !== undefined && address() === undefined && file().size <= source.mediaLimit;
  };
  const canPreview = () =>
    (isPicture() && address() !== undefined) || (scope.canPreviewAttachment?.(file()) ?? file().previewKind !== 'none');
  const canOpen = () => isOpenableAttachmentName(name()) || opensInExternalApp(name(), file().mimeType);

  const loadMedia = async (): Promise<void> => {
    if (isLoading()) return;
    setLoading(true);
    setWanted((await scope.mediaSource?.load(file()).catch(() => false)) ?? false);
    setLoading(false);
  };
  const watchPicture = (card: HTMLElement): void => {
    const source = scope.mediaSource;
    if (!source || !isPicture() || file().previewUrl !== null || file().size > source.thumbnailLimit) return;
    props.watch?.(card, {
      onNear: () => void scope.mediaSource?.load(file()).catch(() => false),
      onGone: () => scope.mediaSource?.cancel?.(file()),
    });
  };
  const preview = (origin: HTMLElement): void => (props.onPreview ?? scope.onPreviewAttachment)?.(file(), origin);
  const reveal = () => revealKeys[scope.fileManager ?? 'files'];

  return (
    <li ref={watchPicture} class="tevu-attachment" data-media={media()} data-status={isMissing() ? 'missing' : undefined}>
      <button
        type="button"
        class="tevu-attachment-preview"
        data-attachment-id={file().id}
        data-sound-open=""
        aria-label={`${t('attachment.preview', { name: name() })} ${fact()}`}
        disabled={isMissing() || !canPreview()}
        onClick={(event) => preview(event.currentTarget)}
      >
        <span class="tevu-attachment-visual" data-file-tone={fileReferenceTone(name())}>
          <Show
            when={isPicture() && !isVectorType(file().mimeType) && !isMissing() && address()}
            fallback={<AttachmentIcon name={name()} media={media()} />}
          >
            {(picture) => (
              <img src={picture()} alt="" decoding="async" onError={() => file().previewUrl !== null && setMissing(true)} />
            )}
          </Show>
        </span>
        <span class="tevu-attachment-words">
          <b title={name()}>{name()}</b> <small>{fact()}</small>
        </span>
      </button>
      <Show when={!isMissing()}>
        <Show when={scope.onAttachmentAction ?? isLoadable()}>
          <span class="tevu-attachment-actions">
            <Show when={isLoadable()}>
              <IconButton
                size="icon-sm"
                label={t('attachment.loadMedia', { name: name() })}
                loading={isLoading()}
                onClick={() => void loadMedia()}
              >
                <PlayIcon />
              </IconButton>
            </Show>
            <Show when={scope.onAttachmentAction}>
              {(act) => (
                <>
                  <IconButton
                    size="icon-sm"
                    label={t('attachment.download', { name: name() })}
                    tooltip={t('common.download')}
                    onClick={() => act()(file(), 'download')}
                  >
                    <DownloadIcon />
                  </IconButton>
                  <Show
                    when={canOpen()}
                    fallback={
                      <IconButton
                        size="icon-sm"
                        label={t(reveal()[1], { name: name() })}
                        tooltip={t(reveal()[0])}
                        onClick={() => act()(file(), 'reveal')}
                      >
                        <FolderOpenIcon />
                      </IconButton>
                    }
                  >
                    <IconButton
                      size="icon-sm"
                      label={t('attachment.open', { name: name() })}
                      tooltip={t('attachment.openFile')}
                      onClick={() => act()(file(), 'open')}
                    >
                      <ExternalLinkIcon />
                    </IconButton>
                  </Show>
                </>
              )}
            </Show>
          </span>
        </Show>
        <Show when={media() && address()}>
          {(source) => (
            <MediaFilePreview
              kind={media()}
              src={source()}
              name={name()}
              class="tevu-attachment-player"
              preload={file().previewUrl === null ? 'metadata' : 'none'}
              autoplay={isWanted()}
            />
          )}
        </Show>
      </Show>
    </li>
  );
};

export interface AttachmentCardsProps extends Pick<AttachmentCardProps, 'onPreview'> {
  readonly attachments: readonly AttachmentSummary[];
}

/** The files of a message. Pictures without an address load as they come near the screen, sounds and films when asked for. */
export const AttachmentCards = (props: AttachmentCardsProps) => {
  const watch = createNearScreenWatch();
  return (
    <ul class="tevu-attachments">
      <Index each={props.attachments}>
        {(attachment) => <AttachmentCard attachment={attachment()} onPreview={props.onPreview} watch={watch} />}
      </Index>
    </ul>
  );
};
