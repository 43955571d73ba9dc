import { safeBrowserUrl } from '@tevu/contracts/external-links';
import { decodeHtmlPreviewMessage, type HtmlPreviewMessage, htmlPreviewDocument } from '@tevu/contracts/html-preview';
import { createMemo, createSignal, onCleanup, onMount } from 'solid-js';
import './html-preview-frame.css';

export interface HtmlPreviewFrameProps {
  readonly html: string;
  readonly title: string;
  /** Fills its place in place of being as high as the page. */
  readonly fill?: boolean | undefined;
  readonly onOpenLink?: ((address: string) => void) | undefined;
}

const readMessage = (data: unknown): HtmlPreviewMessage['htmlPreview'] | null => {
  try {
    return decodeHtmlPreviewMessage(data).htmlPreview;
  } catch {
    return null;
  }
};

/** A page that an agent wrote, without its scripts, drawn by a process of its own. */
export const HtmlPreviewFrame = (props: HtmlPreviewFrameProps) => {
  const [height, setHeight] = createSignal<number>();
  const source = createMemo(() => htmlPreviewDocument(props.html, crypto.randomUUID()));
  let frame: HTMLIFrameElement | undefined;
  const listen = ({ source: sender, data }: MessageEvent): void => {
    if (sender === null || sender !== frame?.contentWindow?.[0]) return;
    const message = readMessage(data);
    if (message?.height !== undefined && !props.fill) setHeight(message.height);
    const address = safeBrowserUrl(message?.link ?? '');
    if (address !== null) props.onOpenLink?.(address);
  };
  onMount(() => addEventListener('message', listen));
  onCleanup(() => removeEventListener('message', listen));
  return (
    <iframe
      ref={frame}
      class="tevu-html-preview"
      data-fill={props.fill ? '' : undefined}
      title={props.title}
      sandbox="allow-scripts"
      srcdoc={source()}
      style={{ '--message-preview-height': height() === undefined ? undefined : `${height()}px` }}
    />
  );
};
