/**
 * A page that an agent wrote, as it is previewed: without its scripts, without a network, and without the application's origin, so
 * that the browser draws it in another process. One that takes forever to draw then stops nothing but itself.
 */
import { type Decoder, decoder, integer, optional, record, type TypeOf, text } from './decoder-kit.ts';
import { INPUT_LIMITS } from './input-limits.ts';

const TALLEST = 1_000_000;

const message = record({
  htmlPreview: record({ height: optional(integer(0, TALLEST)), link: optional(text(INPUT_LIMITS.browserUrl)) }),
});
export interface HtmlPreviewMessage extends TypeOf<typeof message> {}
export const decodeHtmlPreviewMessage: Decoder<HtmlPreviewMessage> = decoder(message, 'Invalid message of a preview.');

/**
 * The only script that runs in such a page. The policy of the application's pages, which holds in it too, names the script by its
 * digest. It tells how high the page is, and which link was pressed.
 */
export const HTML_PREVIEW_SCRIPT = `(() => {
  const tell = (htmlPreview) => parent.parent.postMessage({ htmlPreview }, '*');
  const page = document.documentElement;
  new ResizeObserver(() => tell({ height: Math.ceil(page.getBoundingClientRect().height) })).observe(page);
  const follow = (event) => {
    const link = event.composedPath().find((part) => part instanceof Element && part.matches(':is(a, area):is([href], [*|href])'));
    if (!link) return;
    event.preventDefault();
    const target = link.getAttribute('href') ?? link.getAttribute('xlink:href') ?? '';
    if (!target.startsWith('#')) tell({ link: target });
    else {
      try {
        document.getElementById(decodeURIComponent(target.slice(1)))?.scrollIntoView();
      } catch {}
    }
  };
  addEventListener('click', follow);
  addEventListener('auxclick', follow);
})()`;

const style =
  'html{color-scheme:light;background:Canvas;color:CanvasText}body{margin:0;padding:12px;font-family:system-ui,sans-serif}';
const holderStyle = 'html,body,iframe{display:block;width:100%;height:100%;margin:0;border:0}';

/** A page that sends its reader on would be refused, and the browser would say so in place of the page. */
const redirection = /<meta\b[^>]*http-equiv\s*=\s*["']?refresh\b[^>]*>/gi;

const inAttribute = (value: string): string => value.replaceAll('&', '&amp;').replaceAll('"', '&quot;');

/**
 * The page within one of ours: the policy of a page binds the frames inside it, and so keeps the agent's page from leading its own
 * frame to another address. `nonce` is a new random text each time.
 */
export const htmlPreviewDocument = (html: string, nonce: string): string => {
  const policy = [
    "default-src 'none'",
    `script-src 'nonce-${nonce}'`,
    "style-src 'unsafe-inline'",
    'img-src data:',
    'font-src data:',
    'media-src data:',
    "frame-src 'none'",
    "form-action 'none'",
    "base-uri 'none'",
  ].join('; ');
  const head = `<!doctype html><html><head><meta charset="utf-8"><meta http-equiv="Content-Security-Policy" content="${policy}">`;
  const page =
    `${head}<meta http-equiv="x-dns-prefetch-control" content="off"><meta name="viewport" content="width=device-width, initial-scale=1">` +
    `<style>${style}</style><script nonce="${nonce}">${HTML_PREVIEW_SCRIPT}</script></head><body>${html.replace(redirection, '')}</body></html>`;
  return `${head}<style>${holderStyle}</style></head><body><iframe sandbox="allow-scripts" srcdoc="${inAttribute(page)}"></iframe></body></html>`;
};
