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

const EMPTY_ICON =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==';

/** A notification on the screen. It stays there when nobody holds this any more. */
export class ShownNotification {
  readonly #clicked = new Subscription<void>();
  readonly #closed = new Subscription<void>();
  readonly #close: () => Promise<void>;
  readonly onClicked = this.#clicked.subscribe;
  /** It went away: clicked, closed by the person or the system, or by `close`. */
  readonly onClosed = this.#closed.subscribe;

  constructor(helper: Helper, id: string) {
    this.#close = async () => {
      await helper.call((chrome, closed) => chrome.notifications.clear(closed), id);
    };
    const stops = [
      helper.on('notificationClicked', (clicked) => {
        if (clicked !== id) return;
        this.#clicked.tell();
        this.#close().catch(() => {});
      }),
      helper.on('notificationClosed', (closed) => {
        if (closed !== id) return;
        for (const stop of stops) stop();
        this.#closed.tell();
      }),
    ];
  }

  close(): Promise<void> {
    return this.#close();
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
