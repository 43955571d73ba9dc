/** What the shell's page parts use of a page; the package is otherwise checked without a page's types. */
export interface PageScope {
  readonly top: unknown;
  readonly self: unknown;
  readonly location: { readonly origin: string; readonly href: string };
  readonly navigator: {
    readonly clipboard: {
      readText(): Promise<string>;
      writeText(text: string): Promise<void>;
      write(items: readonly object[]): Promise<void>;
    };
  };
  readonly ClipboardItem: new (contents: Readonly<Record<string, Blob>>) => object;
  readonly document: { createElement(name: 'input'): PageFileInput };
  open: (address?: string | URL) => null;
  addEventListener(type: string, listener: (event: PageEvent) => void, options?: { readonly capture: boolean }): void;
  removeEventListener(type: string, listener: (event: PageEvent) => void): void;
  getSelection(): unknown;
  reportError(failure: unknown): void;
  [name: string]: unknown;
}

export interface PageEvent {
  readonly type: string;
  readonly isTrusted: boolean;
  readonly defaultPrevented: boolean;
  readonly button: number;
  readonly keyCode: number;
  readonly isComposing: boolean;
  readonly altKey: boolean;
  readonly ctrlKey: boolean;
  readonly metaKey: boolean;
  readonly shiftKey: boolean;
  readonly dataTransfer?: { readonly types: readonly string[]; dropEffect: string };
  composedPath(): readonly {
    readonly closest?: (selector: string) => { readonly href: string; readonly target: string } | null;
  }[];
  preventDefault(): void;
}

export interface PageFileInput {
  type: string;
  multiple: boolean;
  accept: string;
  readonly files: Iterable<object>;
  onchange: (() => void) | null;
  oncancel: (() => void) | null;
  click(): void;
}
