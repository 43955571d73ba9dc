/** The part of the browser's extension interface that the shell calls. Functions that use it run inside the helper extension. */
export interface ExtensionWindow {
  readonly id: number;
  readonly focused: boolean;
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
  readonly state: 'normal' | 'minimized' | 'maximized' | 'fullscreen';
  readonly tabs?: readonly { readonly id: number }[];
}

export interface ExtensionDisplay {
  readonly id: string;
  readonly bounds: { readonly left: number; readonly top: number; readonly width: number; readonly height: number };
  readonly workArea: { readonly left: number; readonly top: number; readonly width: number; readonly height: number };
  readonly isPrimary: boolean;
  readonly isInternal: boolean;
}

interface ExtensionEvent<Values extends readonly unknown[]> {
  addListener(listener: (...values: Values) => void): void;
}

export interface ExtensionApi {
  readonly debugger: { getTargets(): Promise<readonly { readonly id: string; readonly tabId?: number }[]> };
  readonly downloads: {
    download(options: { url: string; filename: string; saveAs: boolean }): Promise<number>;
    search(query: { id: number }): Promise<readonly { readonly state: string; readonly filename: string }[]>;
    cancel(id: number): Promise<void>;
    erase(query: { id: number }): Promise<void>;
  };
  readonly notifications: {
    create(
      id: string,
      options: {
        type: 'basic';
        title: string;
        message: string;
        iconUrl: string;
        silent: boolean;
        requireInteraction: boolean;
      },
    ): Promise<string>;
    clear(id: string): Promise<boolean>;
    readonly onClicked: ExtensionEvent<[id: string]>;
    readonly onClosed: ExtensionEvent<[id: string, byUser: boolean]>;
  };
  readonly power: { requestKeepAwake(level: 'system'): void; releaseKeepAwake(): void };
  readonly system: {
    readonly display: { getInfo(): Promise<readonly ExtensionDisplay[]>; readonly onDisplayChanged: ExtensionEvent<[]> };
  };
  readonly tabs: {
    setZoomSettings(tab: number, settings: { scope: 'per-tab' }): Promise<void>;
    setZoom(tab: number, factor: number): Promise<void>;
  };
  readonly windows: {
    create(options: {
      type: 'popup';
      url: string;
      state?: 'minimized';
      focused?: boolean;
      left?: number;
      top?: number;
      width?: number;
      height?: number;
    }): Promise<ExtensionWindow>;
    get(id: number): Promise<ExtensionWindow>;
    update(
      id: number,
      changes: { state?: 'normal'; focused?: boolean; left?: number; top?: number; width?: number; height?: number },
    ): Promise<ExtensionWindow>;
    readonly onBoundsChanged: ExtensionEvent<[window: ExtensionWindow]>;
    readonly onFocusChanged: ExtensionEvent<[id: number]>;
  };
}
