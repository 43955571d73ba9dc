import type { DeepLink } from './deep-links.ts';

type PageLink = Extract<DeepLink, { kind: 'invite' | 'plugin' }>;

/** Keeps the newest value until somebody takes them. */
class Receiver<Value> {
  #waiting: { readonly value: Value } | null = null;
  #take: ((value: Value) => void) | null = null;

  bind(take: (value: Value) => void): void {
    this.#take = take;
    if (this.#waiting) take(this.#waiting.value);
    this.#waiting = null;
  }

  receive(value: Value): void {
    if (this.#take) this.#take(value);
    else this.#waiting = { value };
  }
}

export interface LinkDeliveryOptions {
  /** Brings the main window to the front. */
  readonly present: () => void;
  /** Hands the link to the main window's page; false when no page heard it. */
  readonly send: (link: PageLink) => boolean;
}

/** Brings deep links to where they belong. One for the page waits until the page says that it listens; a newer one replaces it. */
export class LinkDelivery {
  /** The service that waits for the return of a sign-in binds itself here. */
  readonly mcpSignIns = new Receiver<{ readonly state: string; readonly code: string }>();
  readonly socialTickets = new Receiver<string>();
  readonly #options: LinkDeliveryOptions;
  #pending: PageLink | null = null;
  #isPageListening = false;

  constructor(options: LinkDeliveryOptions) {
    this.#options = options;
  }

  accept(link: DeepLink): void {
    if (link.kind === 'mcp-auth') this.mcpSignIns.receive({ state: link.state, code: link.code });
    else if (link.kind === 'social-auth') this.socialTickets.receive(link.ticket);
    else {
      this.#pending = link;
      if (!this.#isPageListening) return;
      this.#options.present();
      this.#deliver();
    }
  }

  /** The page listens from now on, and takes the invitation that waits for it. */
  takeInvite(): string | null {
    this.#isPageListening = true;
    if (this.#pending?.kind !== 'invite') {
      this.#deliver();
      return null;
    }
    const { url } = this.#pending;
    this.#pending = null;
    return url;
  }

  /** The main window's page is being loaded anew, or is gone. */
  forgetPage(): void {
    this.#isPageListening = false;
  }

  #deliver(): void {
    if (this.#pending && this.#options.send(this.#pending)) this.#pending = null;
  }
}
