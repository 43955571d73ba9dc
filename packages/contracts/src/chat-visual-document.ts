/** An agent's page as it is served: with a policy, a plain look and the application's side of the messages in front. */
import {
  CHAT_VISUAL_FRAME_SANDBOX,
  CHAT_VISUAL_METHODS,
  CHAT_VISUAL_THEME_METHOD,
  type ChatVisualTheme,
  themeStyle,
} from './chat-visuals.ts';

/**
 * Scripts run and draw, and nothing goes out: no request and no form. The shell takes away what lets browsers call each other, for
 * which there is no directive.
 */
export const CHAT_VISUAL_POLICY = [
  "default-src 'none'",
  "script-src 'unsafe-inline' 'unsafe-eval' data: blob:",
  "style-src 'unsafe-inline' data: blob:",
  'img-src data: blob:',
  'font-src data: blob:',
  'media-src data: blob:',
  'worker-src data: blob:',
  "form-action 'none'",
  "base-uri 'none'",
].join('; ');

const baseStyle =
  ':root{color-scheme:light dark;font:14px/1.5 system-ui,sans-serif;background:transparent}' +
  'body{margin:0;padding:12px;overflow-wrap:break-word}img,svg,video,canvas{max-width:100%}';

/**
 * Reports the page's height, hands links and the application's shortcuts over, and offers `tevu` to the page's own scripts:
 * each of its calls answers a promise, whose value is null when the application did nothing.
 */
const bootstrap = `(() => {
  const waiting = new Map();
  let last = 0;
  const notify = (method, params) => parent.postMessage({ jsonrpc: '2.0', method, params }, '*');
  const ask = (method, params) => new Promise((settle) => {
    last += 1;
    waiting.set(last, settle);
    parent.postMessage({ jsonrpc: '2.0', id: last, method, params }, '*');
  });
  const words = (text) => [{ type: 'text', text: String(text) }];
  addEventListener('message', ({ source, data }) => {
    if (source !== parent || !data || data.jsonrpc !== '2.0') return;
    if (data.method === '${CHAT_VISUAL_THEME_METHOD}') {
      document.getElementById('tevu-visual-theme').textContent = data.params.style;
      return;
    }
    const settle = waiting.get(data.id);
    waiting.delete(data.id);
    if (settle) settle(data.result);
  });
  let height = -1;
  const measure = () => {
    const now = Math.ceil(document.documentElement.getBoundingClientRect().height);
    if (now !== height) notify('${CHAT_VISUAL_METHODS.sizeChanged}', { height: now });
    height = now;
  };
  new ResizeObserver(measure).observe(document.documentElement);
  addEventListener('load', measure);
  addEventListener('click', (event) => {
    const link = event.target instanceof Element ? event.target.closest('a[href]') : null;
    if (!link || event.defaultPrevented || link.getAttribute('href').startsWith('#')) return;
    event.preventDefault();
    ask('${CHAT_VISUAL_METHODS.openLink}', { url: link.href });
  });
  addEventListener('keydown', (event) => {
    const { key, code, metaKey, ctrlKey, shiftKey, altKey, defaultPrevented } = event;
    if (defaultPrevented || !(metaKey || ctrlKey || key === 'Escape')) return;
    notify('${CHAT_VISUAL_METHODS.keyDown}', { key, code, metaKey, ctrlKey, shiftKey, altKey });
  });
  Object.defineProperty(window, 'tevu', { value: Object.freeze({
    openLink: (url) => ask('${CHAT_VISUAL_METHODS.openLink}', { url: String(url) }),
    setDisplayMode: (mode) => ask('${CHAT_VISUAL_METHODS.requestDisplayMode}', { mode }),
    compose: (text) => ask('${CHAT_VISUAL_METHODS.message}', { role: 'user', content: words(text) }),
    setContext: (text) => ask('${CHAT_VISUAL_METHODS.updateModelContext}', { content: words(text) }),
    openImage: (src, name) => notify('${CHAT_VISUAL_METHODS.openImage}', { src, name }),
  }) });
})()`;

export interface ChatVisualDocumentOptions extends ChatVisualTheme {
  /** Markup behind the base style. */
  readonly head?: string | undefined;
  /** False for a page that only has to be drawn. */
  readonly bootstrap?: boolean | undefined;
}

const preamble = ({ head = '', bootstrap: hasBootstrap = true, ...theme }: ChatVisualDocumentOptions): string =>
  `<meta http-equiv="Content-Security-Policy" content="${CHAT_VISUAL_POLICY}">` +
  '<meta http-equiv="x-dns-prefetch-control" content="off">' +
  '<meta charset="utf-8"><meta name="viewport" content="width=device-width, initial-scale=1">' +
  `<style id="tevu-visual-base">${baseStyle}</style><style id="tevu-visual-theme">${themeStyle(theme)}</style>${head}` +
  (hasBootstrap ? `<script id="tevu-visual-bootstrap">${bootstrap}</script>` : '');

/** From here on a tag may be text: "<head>" inside a comment or a script is not the head. */
const opening = /<!--|<(?:script|style|template|textarea|title)\b/i;

/** The page with the application's part before anything that the agent wrote. */
export const chatVisualDocument = (html: string, options: ChatVisualDocumentOptions = {}): string => {
  const start = html.slice(0, opening.exec(html)?.index ?? html.length);
  const doctype = /<!doctype[^>]*>/i.exec(start);
  // Without one the root element fills the frame, and the page cannot tell its height.
  const mode = doctype ? '' : '<!doctype html>';
  const head = /<head\b[^>]*>/i.exec(start);
  const place = head ?? /<html\b[^>]*>/i.exec(start) ?? doctype;
  if (!place) return `<!doctype html><html><head>${preamble(options)}</head><body>${html}</body></html>`;
  const end = place.index + place[0].length;
  const added = head ? preamble(options) : `<head>${preamble(options)}</head>`;
  return mode + html.slice(0, end) + added + html.slice(end);
};

/** Of the page around an agent's: the frame in it may show other pages of the same place, and nothing else. */
export const chatVisualHolderPolicy = (address: string): string => `${CHAT_VISUAL_POLICY}; frame-src ${new URL(address).origin}`;

const holderStyle =
  ':root{color-scheme:light dark}html,body,iframe{display:block;width:100%;height:100%;margin:0;border:0}body{overflow:hidden}';
const passOn = `const page = frames[0];
addEventListener('message', ({ source, data }) => {
  if (source === page) parent.postMessage(data, '*');
  else if (source === parent) page.postMessage(data, '*');
});`;

/**
 * A page can lead its own frame wherever the page around it lets frames go, and the application must let them go to this computer's
 * own servers. So an agent's page stands in this one, which lets it go nowhere and passes its messages on.
 */
export const chatVisualHolder = (address: string): string =>
  `<!doctype html><html><head><meta charset="utf-8"><style>${holderStyle}</style></head><body>` +
  `<iframe sandbox="${CHAT_VISUAL_FRAME_SANDBOX}" referrerpolicy="no-referrer" src="${address}"></iframe>` +
  `<script>${passOn}</script></body></html>`;
