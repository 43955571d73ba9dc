import { randomUUID } from 'node:crypto';
import { type ShellFeature, UnsupportedError } from './features.ts';
import type { Helper } from './helper.ts';
import { Subscription } from './subscription.ts';

export interface NotificationOptions {
  readonly title: string;
  readonly body: string;
  /** PNG bytes. */
  readonly icon?: Uint8Array;
  readonly isSilent?: boolean;
  /** Stays until the person answers it. */
  readonly staysOpen?: boolean;
}

/** One pixel without a colour: the browser demands an icon. */
const EMPTY_ICON =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR42mNgAAIAAAUAAen63NgAAAAASUVORK5CYII=';

/** A notification on the screen. It stays there when nobody holds this any more. */
export class ShownNotification {
  readonly #clicked = new Subscription<void>();
  readonly #closed = new Subscription<void>();
  readonly #helper: Helper;
  readonly #id: string;
  #stops: readonly (() => void)[];
  readonly onClicked = this.#clicked.subscribe;
  /** It went away: clicked, closed by the person or the system, or by `close`. */
  readonly onClosed = this.#closed.subscribe;

  constructor(helper: Helper, id: string) {
    this.#helper = helper;
    this.#id = id;
    this.#stops = [
      helper.on('notificationClicked', (clicked) => {
        if (clicked !== id) return;
        this.#clicked.tell();
        this.close().catch(() => {});
      }),
      helper.on('notificationClosed', (closed) => {
        if (closed === id) this.#end();
      }),
    ];
  }

  async close(): Promise<void> {
    // the browser tells of no closing that was asked for
    this.#end();
    await this.#helper.call((chrome, id) => chrome.notifications.clear(id), this.#id);
  }

  #end(): void {
    if (this.#stops.length === 0) return;
    for (const stop of this.#stops) stop();
    this.#stops = [];
    this.#closed.tell();
  }
}

/** Notifications of the desktop, whose clicks come back. */
export class Notifications {
  readonly #helper: Helper;
  readonly #unsupported: ReadonlySet<ShellFeature>;

  constructor(helper: Helper, unsupported: ReadonlySet<ShellFeature>) {
    this.#helper = helper;
    this.#unsupported = unsupported;
  }

  /** Resolves when the system has taken it, and fails when the system refuses. */
  async show({ title, body, icon, isSilent = false, staysOpen = false }: NotificationOptions): Promise<ShownNotification> {
    if (this.#unsupported.has('notifications')) throw new UnsupportedError('notifications');
    const id = randomUUID();
    const notification = new ShownNotification(this.#helper, id);
    const iconUrl = icon ? `data:image/png;base64,${icon.toBase64()}` : EMPTY_ICON;
    await this.#helper.call((chrome, { key, options }) => chrome.notifications.create(key, options), {
      key: id,
      options: { type: 'basic' as const, title, message: body, iconUrl, silent: isSilent, requireInteraction: staysOpen },
    });
    return notification;
  }
}
