/** What the shell's page parts use of a page; the package is otherwise checked without a page's types. */
export interface PageScope {
  readonly top: unknown;
  readonly self: unknown;
  readonly location: { readonly origin: string; readonly href: string };
  readonly navigator: { readonly userActivation: { readonly isActive: boolean } };
  open: (address?: string | URL) => null;
  addEventListener(type: string, listener: (event: PageEvent) => void, options?: { readonly capture: boolean }): void;
  removeEventListener(type: string, listener: (event: PageEvent) => void): void;
  reportError(failure: unknown): void;
  [name: string]: unknown;
}

export interface PageEvent {
  readonly isTrusted: boolean;
  readonly defaultPrevented: boolean;
  readonly button: number;
  readonly code: string;
  readonly altKey: boolean;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
  readonly shiftKey: boolean;
  composedPath(): readonly {
    readonly closest?: (selector: string) => { readonly href: string; readonly target: string } | null;
  }[];
  preventDefault(): void;
}
