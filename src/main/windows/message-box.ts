import { randomUUID } from 'node:crypto';
import { schemeAddress } from '@tevu/contracts/custom-schemes';
import type { Bounds } from '@tevu/shell/bounds';
import type { SchemeAnswer, SchemeRequest } from '@tevu/shell/schemes';
import type { Windows } from '@tevu/shell/windows';

export interface MessageBox {
  readonly title: string;
  readonly detail: string;
  /** The first one is the default, and the answer when the box is closed. */
  readonly buttons: readonly [string, ...string[]];
  /** The window that it belongs to. */
  readonly over?: Bounds;
}

const PATH = 'message-box/';
const SIZE = { width: 480, height: 260 };

/**
 * Questions that must be asked when no page can: each in a small window of its own. Its page is a plain form without any script,
 * so nothing has to work but the browser.
 */
export class MessageBoxes {
  readonly #windows: Windows;
  readonly #open = new Map<string, { readonly box: MessageBox; readonly choose: (button: number) => void }>();

  constructor(windows: Windows) {
    this.#windows = windows;
  }

  /** Answers the number of the chosen button. */
  async ask(box: MessageBox): Promise<number> {
    const id = randomUUID();
    const { promise, resolve } = Promise.withResolvers<number>();
    this.#open.set(id, { box, choose: resolve });
    const window = await this.#windows.open({ bounds: placeOver(box.over), script: '' });
    try {
      window.onClosed(() => resolve(0));
      window.onCrashed(() => resolve(0));
      await window.load(schemeAddress('app', `${PATH}${id}`));
      return await promise;
    } finally {
      this.#open.delete(id);
      await window.close();
    }
  }

  /** Answers the requests of the boxes' pages; null for any other. */
  respond({ url, method, body }: SchemeRequest): SchemeAnswer | null {
    const open = url.pathname.startsWith(`/${PATH}`) ? this.#open.get(url.pathname.slice(PATH.length + 1)) : undefined;
    if (!open) return null;
    if (method !== 'POST') return { headers: HEADERS, body: draw(open.box) };
    open.choose(Number(new URLSearchParams(new TextDecoder().decode(body ?? undefined)).get('button')));
    return { status: 204 };
  }
}

const placeOver = (parent: Bounds | undefined) =>
  parent
    ? {
        ...SIZE,
        x: parent.x + Math.round((parent.width - SIZE.width) / 2),
        y: parent.y + Math.round((parent.height - SIZE.height) / 3),
      }
    : SIZE;

const HEADERS = {
  'content-type': 'text/html; charset=utf-8',
  'content-security-policy': "default-src 'none'; style-src 'unsafe-inline'; form-action 'self'; base-uri 'none'",
};

const ENTITIES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };
const asHtml = (text: string): string => text.replace(/[&<>"]/g, (sign) => ENTITIES[sign]!);

const draw = ({ title, detail, buttons }: MessageBox): string => `<!doctype html>
<html><head><meta name="color-scheme" content="light dark"><title>${asHtml(title)}</title><style>${STYLE}</style></head>
<body><form method="post"><h1>${asHtml(title)}</h1><p>${asHtml(detail)}</p><footer>${buttons
  .map((label, index) => `<button name="button" value="${index}"${index === 0 ? ' autofocus' : ''}>${asHtml(label)}</button>`)
  .join('')}</footer></form></body></html>`;

const STYLE = `
  :root { font: 14px/1.5 Inter, system-ui, sans-serif; color: light-dark(#141414, #fff); background: light-dark(#fff, #1a1a1a) }
  body { margin: 0 }
  form { box-sizing: border-box; height: 100vh; padding: 24px; display: flex; flex-direction: column; gap: 8px }
  h1 { margin: 0; font-size: 16px; font-weight: 600 }
  p { margin: 0; flex: 1; overflow: auto; white-space: pre-wrap; overflow-wrap: anywhere; color: light-dark(#555, #c4c4c4) }
  footer { display: flex; flex-direction: row-reverse; gap: 8px }
  button { font: inherit; padding: 6px 14px; border: 0; border-radius: 8px; color: inherit; background: light-dark(#0001, #fff2) }
  button:first-child { color: light-dark(#fff, #0d0d0d); background: light-dark(#141414, #c8f55a); font-weight: 600 }
  button:focus-visible { outline: 2px solid light-dark(#141414, #c8f55a); outline-offset: 2px }
`;
