import { chatVisualPageUrl, chatVisualReply } from '@tevu/contracts/chat-visuals';
import type { ImageGeneration as ImageRequest } from '@tevu/contracts/conversation-message';
import type { AttachmentSummary } from '@tevu/contracts/ipc-attachments';
import { createMemo, createSignal, type JSX, Match, Show, Switch } from 'solid-js';
import { Bubble, BubbleContent } from '../../bubble.tsx';
import { AttachmentCards } from './attachments/attachment-cards.tsx';
import { Lightbox, type LightboxOpening } from './lightbox/lightbox.tsx';
import './message-body.css';
import { type AttachmentAction, useMessageScope } from './message-scope.tsx';
import { MessageText } from './message-text.tsx';
import { ImageGallery } from './pictures/image-gallery.tsx';
import { ImageGeneration } from './pictures/image-generation.tsx';
import { NamedPictures } from './pictures/named-pictures.tsx';
import { QuotedMessage as QuotedMessageView } from './quoted-message.tsx';
import type { MessageCitation } from './references/text-parts.ts';
import { createStreamingReveal } from './reveal/streaming-reveal.ts';
import { ChatVisual } from './visuals/chat-visual.tsx';

/** What a body draws of a message. A row of the view model fits. */
export interface BodyMessage {
  readonly id: string;
  readonly body: string;
  readonly author: 'you' | 'agent';
  readonly streaming?: boolean | undefined;
  readonly status?: 'streaming' | 'completed' | 'failed' | 'interrupted' | undefined;
  readonly itemType?: string | undefined;
  readonly attachments?: readonly AttachmentSummary[] | undefined;
  readonly imageGeneration?: ImageRequest | undefined;
  readonly citations?: readonly MessageCitation[] | undefined;
}

/** The message that this one answers. */
export interface QuotedMessage {
  readonly authorName: string;
  /** Absent while it loads, or when it is gone. */
  readonly message?: BodyMessage | undefined;
  readonly state?: 'loading' | 'unavailable' | undefined;
  /** Leads to it. */
  readonly onOpen?: (() => void) | undefined;
}

export interface MessageBodyProps {
  readonly message: BodyMessage;
  readonly quoted?: QuotedMessage | undefined;
  /** Beside the bubble of the person's own words: when they were said, and what became of them. */
  readonly aside?: JSX.Element;
}

const isPicture = ({ kind, previewKind }: AttachmentSummary): boolean => kind === 'image' && previewKind === 'image';
const none: readonly AttachmentSummary[] = [];
/** A fence or a table begins a line. */
const structure = /^ {0,3}(?:```|~~~|\|)/m;
const fileActions: readonly AttachmentAction[] = ['copy', 'copy-path', 'download', 'open', 'reveal'];

/** A picture that a text shows from elsewhere: there is no file of this chat behind it. */
const shownPicture = (picture: HTMLImageElement, index: number): AttachmentSummary => ({
  id: `markdown-image:${index}`,
  name: picture.alt || picture.src.slice(0, 100),
  size: 0,
  kind: 'image',
  mimeType: 'image/*',
  previewKind: 'image',
  previewUrl: picture.src,
});

/**
 * Everything that a message says: the message that it answers, its words in a bubble, pictures, a page of its own, and files.
 * It shows streamed words at a steady pace: give it all that has come so far.
 */
export const MessageBody = (props: MessageBodyProps) => {
  const scope = useMessageScope();
  const revealed = createStreamingReveal(
    () => props.message.body,
    () => props.message.streaming === true,
  );
  const isWide = createMemo<boolean>((was) => (was && revealed().isGrowing) || structure.test(revealed().text), false);
  const [opening, setOpening] = createSignal<LightboxOpening>();
  let content: HTMLDivElement | undefined;

  const attachments = () => props.message.attachments ?? none;
  const visual = () => chatVisualReply(props.message);
  const generated = () => (props.message.imageGeneration ? attachments().slice(0, 1) : []);
  const others = () => attachments().slice(generated().length);
  const pictures = () => others().filter(isPicture);
  const files = () => others().filter((file) => !isPicture(file));

  const addressOf = (file: AttachmentSummary | undefined): string | undefined =>
    file && (file.previewUrl ?? scope.mediaSource?.url(file.id));
  const open = (attachment: AttachmentSummary, origin?: HTMLElement): void => {
    const images = attachments()
      .filter((file) => isPicture(file) && addressOf(file) !== undefined)
      .map((file) => ({ ...file, previewUrl: addressOf(file) ?? null }));
    const index = images.findIndex(({ id }) => id === attachment.id);
    if (index < 0) scope.onPreviewAttachment?.(attachment);
    else setOpening({ images, index, origin });
  };
  /** All pictures of the text, in their order. */
  const openFromText = (picture: HTMLImageElement): void => {
    const shown = [...(content?.querySelectorAll<HTMLImageElement>('.tevu-message-picture img') ?? [])];
    const index = shown.indexOf(picture);
    if (index >= 0) setOpening({ images: shown.map(shownPicture), index, origin: picture });
  };
  const action = (name: AttachmentAction) => {
    const act = scope.onAttachmentAction;
    return act && ((attachment: AttachmentSummary) => act(attachment, name));
  };
  const imageStatus = () => {
    if (props.message.streaming) return 'generating';
    if (props.message.status === 'interrupted') return 'interrupted';
    return props.message.status === 'failed' || props.message.imageGeneration?.error ? 'failed' : 'completed';
  };

  return (
    <div ref={content} class="tevu-message-body" data-author={props.message.author}>
      <Show when={props.quoted}>{(quoted) => <QuotedMessageView quoted={quoted()} />}</Show>
      <Switch>
        <Match when={visual()}>
          {(reply) => (
            <ChatVisual
              src={chatVisualPageUrl(reply().attachment.previewUrl)}
              title={props.message.body}
              height={reply().height}
            />
          )}
        </Match>
        <Match when={revealed().text.trim() !== '' || revealed().isGrowing}>
          <Bubble variant={props.message.author === 'you' ? 'secondary' : 'default'} data-wide={isWide() ? '' : undefined}>
            <BubbleContent>
              <MessageText
                text={revealed().text}
                streaming={revealed().isGrowing}
                attachments={attachments()}
                citations={props.message.citations}
                onOpenAttachment={open}
                onOpenPicture={openFromText}
              />
            </BubbleContent>
            <Show when={props.aside}>
              <div class="tevu-message-aside">{props.aside}</div>
            </Show>
          </Bubble>
        </Match>
      </Switch>
      <Show when={props.message.imageGeneration}>
        {(request) => (
          <ImageGeneration
            status={imageStatus()}
            prompt={request().prompt}
            aspectRatio={request().aspectRatio}
            error={request().error}
            attachment={generated()[0]}
            address={addressOf(generated()[0])}
            onPreview={open}
            onDownload={action('download')}
            onCopy={action('copy')}
          />
        )}
      </Show>
      <Show when={visual() === undefined}>
        <Switch>
          <Match when={pictures().length > 1}>
            <ImageGallery
              images={pictures()}
              address={addressOf}
              onOpen={open}
              onDownload={action('download')}
              onCopy={action('copy')}
            />
          </Match>
          <Match when={pictures()[0]}>
            {(picture) => (
              <ImageGeneration
                presentation="attachment"
                status="completed"
                prompt={picture().name}
                attachment={picture()}
                address={addressOf(picture())}
                onPreview={open}
                onDownload={action('download')}
                onCopy={action('copy')}
              />
            )}
          </Match>
        </Switch>
        <Show when={files().length > 0}>
          <AttachmentCards attachments={files()} onPreview={open} />
        </Show>
      </Show>
      <Show when={props.message.author === 'agent' && !revealed().isGrowing && scope.loadPictureFile}>
        <NamedPictures text={revealed().text} onOpen={setOpening} />
      </Show>
      <Show when={opening()}>
        {(shown) => (
          <Lightbox
            opening={shown()}
            thumbnail={({ id }) => content?.querySelector<HTMLElement>(`[data-attachment-id="${CSS.escape(id)}"]`) ?? undefined}
            actions={({ id }) => (attachments().some((file) => file.id === id) ? fileActions : [])}
            onAction={scope.onAttachmentAction}
            onClose={() => setOpening(undefined)}
          />
        )}
      </Show>
    </div>
  );
};
