import type { AppInfo, ChatWindowTarget } from '@tevu/contracts/app-records';
import { createSignal, onCleanup, onMount } from 'solid-js';
import { appPort } from '../../ports.ts';
import { createSimpleContext } from '../../simple-context.tsx';

/** The page knows its computer itself; the main process may be too busy to say. */
const computer = ((): AppInfo['platform'] => {
  if (/Macintosh|Mac OS/.test(navigator.userAgent)) return 'darwin';
  return navigator.userAgent.includes('Windows') ? 'win32' : 'linux';
})();

export const isMac = computer === 'darwin';
/** The key of the application's shortcuts, as hints show it. */
export const MOD_KEY = isMac ? '⌘' : 'Ctrl';
export const isModKey = (event: KeyboardEvent): boolean =>
  computer === 'darwin' ? event.metaKey && !event.ctrlKey : event.ctrlKey && !event.metaKey;

/** What shows the files of this computer. */
export const useFileManager = (): 'finder' | 'explorer' | 'files' =>
  ({ darwin: 'finder', win32: 'explorer', linux: 'files' })[computer] as 'finder' | 'explorer' | 'files';

/** A finger needs room, and hovers over nothing. */
export const usesTouchLayout = (): boolean => matchMedia('(hover: none) and (pointer: coarse)').matches;

const unknownApp: AppInfo = {
  name: 'Tevu',
  version: 'unavailable',
  platform: computer,
  variant: 'production',
  commit: 'unknown',
  channel: 'prod',
};

export interface PlatformProps {
  readonly appInfo?: AppInfo | undefined;
  readonly landingPreview?: boolean | undefined;
  readonly peopleEnabled?: boolean | undefined;
  readonly chatWindow?: ChatWindowTarget | null | undefined;
}

const platform = createSimpleContext({
  name: 'Platform',
  init: (props: PlatformProps) => {
    const [appInfo, setAppInfo] = createSignal<AppInfo | null>(props.appInfo ?? null);
    const [appInfoLoadedFromHost, setAppInfoLoadedFromHost] = createSignal(false);
    const [appFocused, setAppFocused] = createSignal(document.hasFocus());
    const [appFrame, setAppFrameElement] = createSignal<HTMLElement | null>(null);

    onMount(() => {
      const follow = ({ type }: Event): boolean => setAppFocused(type === 'focus');
      addEventListener('focus', follow);
      addEventListener('blur', follow);
      onCleanup(() => {
        removeEventListener('focus', follow);
        removeEventListener('blur', follow);
      });
      if (props.appInfo) return;
      appPort()
        .getAppInfo()
        .then(
          (info) => {
            setAppInfoLoadedFromHost(true);
            setAppInfo(info);
          },
          () => setAppInfo(unknownApp),
        );
    });

    return {
      /** Null until the main process has answered. */
      appInfo,
      appInfoLoadedFromHost,
      appFocused,
      landingPreview: props.landingPreview === true,
      peopleEnabled: props.peopleEnabled === true,
      /** Null in the main window. */
      chatWindow: props.chatWindow ?? null,
      /** What a view above the whole workspace makes inert. */
      appFrame,
      setAppFrameElement,
    };
  },
});
export const PlatformProvider = platform.provider;
export const usePlatform = platform.use;
