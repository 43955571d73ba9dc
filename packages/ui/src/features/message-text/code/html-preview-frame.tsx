import { safeBrowserUrl } from '@tevu/contracts/external-links';
import { createSignal, onCleanup } from 'solid-js';
import './html-preview-frame.css';

/** Nothing may be loaded; the page's own styles and pictures inside it still count. */
const policy =
  "default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:; media-src data:; form-action 'none'; base-uri 'none'";
const style =
  'html{color-scheme:light;background:Canvas;color:CanvasText}body{margin:0;padding:12px;font-family:system-ui,sans-serif}';

/** An agent's page as a document of its own. The policy stands first, so that another one can only forbid more. */
export const chatHtmlPreviewDocument = (html: string): string =>
  `<!doctype html><html><head><meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="${policy}">` +
  '<meta http-equiv="x-dns-prefetch-control" content="off">' +
  '<meta name="viewport" content="width=device-width, initial-scale=1"><base target="_blank">' +
  `<style>${style}</style></head><body>${html}</body></html>`;

/** What belongs to another document is no instance of this page's classes. A drawing has links of its own. */
const isLink = (part: EventTarget): part is Element =>
  'matches' in part && (part as Element).matches(':is(a, area):is([href], [*|href])');

const scrollTo = (page: Document, target: string): void => {
  try {
    page.getElementById(decodeURIComponent(target.slice(1)))?.scrollIntoView();
  } catch {
    // A target that is no address leads nowhere.
  }
};

export interface HtmlPreviewFrameProps {
  readonly html: string;
  readonly title: string;
  /** Fills its place in place of being as high as the page. */
  readonly fill?: boolean | undefined;
  readonly onOpenLink?: ((address: string) => void) | undefined;
}

/**
 * A page that an agent wrote, without its scripts. Because none can run there, the frame may share the application's origin,
 * which lets the application measure it and take its links.
 */
export const HtmlPreviewFrame = (props: HtmlPreviewFrameProps) => {
  const [height, setHeight] = createSignal<number>();
  let frame: HTMLIFrameElement | undefined;
  const measure = (): void => {
    const page = frame?.contentDocument?.documentElement;
    if (page && !props.fill) setHeight(Math.ceil(page.getBoundingClientRect().height));
  };
  const follow = (event: MouseEvent): void => {
    const page = frame?.contentDocument;
    const link = event.composedPath().find(isLink);
    if (!page || !link) return;
    event.preventDefault();
    const target = link.getAttribute('href') ?? link.getAttribute('xlink:href') ?? '';
    const address = safeBrowserUrl(target);
    if (target.startsWith('#')) scrollTo(page, target);
    else if (address !== null) props.onOpenLink?.(address);
  };
  const loaded = (): void => {
    measure();
    frame?.contentDocument?.addEventListener('click', follow);
    frame?.contentDocument?.addEventListener('auxclick', follow);
    // A link in a closed part of the page is pressed unseen, and would lead this frame to any server of this computer.
    frame?.contentWindow?.navigation.addEventListener('navigate', (event) => event.preventDefault());
  };
  const observer = new ResizeObserver(measure);
  onCleanup(() => observer.disconnect());
  return (
    <iframe
      ref={(element) => {
        frame = element;
        observer.observe(element);
      }}
      class="tevu-html-preview"
      data-fill={props.fill ? '' : undefined}
      title={props.title}
      sandbox="allow-same-origin"
      srcdoc={chatHtmlPreviewDocument(props.html)}
      style={{ '--message-preview-height': height() === undefined ? undefined : `${height()}px` }}
      onLoad={loaded}
    />
  );
};
