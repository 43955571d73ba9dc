import { randomUUID } from 'node:crypto';
import { schemeAddress } from '@tevu/contracts/custom-schemes';
import type { Bounds } from '@tevu/shell/bounds';
import type { SchemeAnswer, SchemeRequest } from '@tevu/shell/schemes';
import type { Windows } from '@tevu/shell/windows';

interface Message {
  readonly title: string;
  readonly detail: string;
}

export interface Question extends Message {
  /** The first one is the default, and the answer when the box is closed. */
  readonly buttons: readonly [string, ...string[]];
  /** The window that it belongs to. */
  readonly over?: Bounds;
}

/** A message about work that goes on. */
export interface Notice {
  /** From 0 to 1. */
  readonly advance: (share: number) => void;
  readonly close: () => Promise<void>;
}

interface Box {
  readonly draw: () => string;
  readonly choose: (button: number) => void;
}

const PATH = 'message-box/';
const SIZE = { width: 500, height: 320 };

/**
 * What must be said or asked when no page can: each in a small window of its own. Its page is plain text and a form, without any
 * script, so that nothing has to work but the browser.
 */
export class MessageBoxes {
  readonly #windows: Windows;
  readonly #boxes = new Map<string, Box>();

  constructor(windows: Windows) {
    this.#windows = windows;
  }

  /** Answers the number of the chosen button. */
  async ask(question: Question): Promise<number> {
    const { promise, resolve } = Promise.withResolvers<number>();
    const close = await this.#show({ draw: () => drawQuestion(question), choose: resolve }, question.over);
    try {
      return await promise;
    } finally {
      await close();
    }
  }

  async tell(message: Message): Promise<Notice> {
    let done = 0;
    const close = await this.#show({ draw: () => drawNotice(message, done), choose: () => {} });
    return {
      advance: (share) => {
        done = share;
      },
      close,
    };
  }

  /** Answers the requests of the boxes' pages; null for any other. */
  respond({ url, method, body }: SchemeRequest): SchemeAnswer | null {
    const box = url.pathname.startsWith(`/${PATH}`) ? this.#boxes.get(url.pathname.slice(PATH.length + 1)) : undefined;
    if (!box) return null;
    if (method !== 'POST') return { headers: HEADERS, body: box.draw() };
    box.choose(Number(new URLSearchParams(new TextDecoder().decode(body ?? undefined)).get('button')));
    return { status: 204 };
  }

  /** Answers how to close it. A window that the person closes, or that breaks, chooses the first button. */
  async #show(box: Box, over?: Bounds): Promise<() => Promise<void>> {
    const id = randomUUID();
    this.#boxes.set(id, box);
    const window = await this.#windows.open({ bounds: placeOver(over), script: '' });
    window.onClosed(() => box.choose(0));
    window.onCrashed(() => box.choose(0));
    await window.load(schemeAddress('app', `${PATH}${id}`));
    return async () => {
      this.#boxes.delete(id);
      await window.close();
    };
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
  'content-security-policy': "default-src 'none'; style-src 'unsafe-inline'; img-src data:; form-action 'self'; base-uri 'none'",
};

const ENTITIES: Readonly<Record<string, string>> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;' };
const asHtml = (text: string): string => text.replace(/[&<>"]/g, (sign) => ENTITIES[sign]!);

const drawQuestion = ({ buttons, ...message }: Question): string => {
  const drawButton = (label: string, index: number) =>
    `<button name="button" value="${index}"${index === 0 ? ' autofocus' : ''}>${asHtml(label)}</button>`;
  return drawPage(message, `<footer>${buttons.map(drawButton).join('')}</footer>`);
};

/** The page asks for its next picture by itself. */
const drawNotice = (message: Message, done: number): string =>
  drawPage(message, `<progress value="${done}"></progress>`, '<meta http-equiv="refresh" content="1">');

/** The application's own, which cannot be loaded while nothing serves its pages. */
const ICON =
  "data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' viewBox='0 0 64 64'%3E%3Crect width='64' height='64' rx='14.4' fill='%23141414'/%3E%3Cpath fill='%23fff' d='M14 14h20v35a12.5 12.5 0 0 1-12.5-12.5v-10H14z'/%3E%3Cpath fill='%23c8f55a' d='M36.5 14H50a13.5 13.5 0 0 1-13.5 13.5z'/%3E%3C/svg%3E";

const drawPage = ({ title, detail }: Message, end: string, head = ''): string => `<!doctype html>
<html><head><meta name="color-scheme" content="light dark"><link rel="icon" href="${ICON}">${head}<title>${asHtml(title)}</title><style>${STYLE}</style></head>
<body><form method="post"><h1>${asHtml(title)}</h1><p>${asHtml(detail)}</p>${end}</form></body></html>`;

const STYLE = `
  :root { --accent: light-dark(#141414, #c8f55a); font: 14px/1.5 Inter, system-ui, sans-serif }
  :root { color: light-dark(#141414, #fff); background: light-dark(#fff, #1a1a1a) }
  body { margin: 0 }
  form { box-sizing: border-box; height: 100vh; padding: 24px; display: flex; flex-direction: column; gap: 8px }
  h1 { margin: 0; font-size: 16px; font-weight: 600 }
  p { margin: 0; flex: 1; overflow: auto; white-space: pre-wrap; overflow-wrap: anywhere; color: light-dark(#555, #c4c4c4) }
  footer { display: flex; flex-direction: row-reverse; gap: 8px }
  button { font: inherit; padding: 6px 14px; border: 0; border-radius: 8px; color: inherit; background: light-dark(#0001, #fff2) }
  button:first-child { color: light-dark(#fff, #0d0d0d); background: var(--accent); font-weight: 600 }
  button:focus-visible { outline: 2px solid var(--accent); outline-offset: 2px }
  progress { width: 100%; accent-color: var(--accent) }
`;
