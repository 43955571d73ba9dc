/*
 * Keeps the tab and the focus target of the last request for the personal settings, and opens or
 * closes them through the window page. Whether they are open is not stored here but read from the
 * page's settingsKind. Callers of the context, the keyboard shortcut and the application port go
 * through openAppSettings. The general settings and the analytics choice are spread into the same
 * context value, so a consumer needs one hook.
 */
import { createSignal, onCleanup, onMount } from 'solid-js';
import { appPort } from '../../ports.ts';
import { createSimpleContext } from '../../simple-context.tsx';
import { isModKey } from '../window/platform-context.tsx';
import { useWindowPage } from '../workspace/window-page-context.tsx';
import { createAnalyticsChoice } from './analytics-choice.ts';
import { createGeneralSettings } from './general-settings.ts';

export const isOpenSettingsShortcut = (event: KeyboardEvent): boolean =>
  isModKey(event) && !event.altKey && !event.shiftKey && event.key === ',';

const settings = createSimpleContext({
  name: 'Settings',
  init: () => {
    const { settingsKind, showAgents, showSettings } = useWindowPage();
    const [appSettingsTab, setAppSettingsTab] = createSignal<string | null>(null);
    const [appSettingsRestoreTarget, setAppSettingsRestoreTarget] = createSignal<HTMLElement | null>(null);

    /** The element that asked gets the focus back when the settings close. */
    const openAppSettings = (restoreTarget: HTMLElement | null, tab: string | null = null): void => {
      // Both signals are set before the page switches, so the settings never open with the tab or
      // focus target of an earlier request.
      setAppSettingsRestoreTarget(restoreTarget);
      setAppSettingsTab(tab);
      showSettings('personal');
    };

    onMount(() => {
      const followShortcut = (event: KeyboardEvent): void => {
        if (!isOpenSettingsShortcut(event)) return;
        event.preventDefault();
        // An event target need not be an HTML element; then there is nothing to give the focus
        // back to.
        openAppSettings(event.target instanceof HTMLElement ? event.target : null);
      };
      addEventListener('keydown', followShortcut);
      onCleanup(() => removeEventListener('keydown', followShortcut));
      // The port's subscription returns its own unsubscriber, which goes straight to onCleanup.
      onCleanup(appPort().onOpenSettings(() => openAppSettings(null)));
    });

    return {
      ...createGeneralSettings(),
      ...createAnalyticsChoice(),
      appSettingsOpen: (): boolean => settingsKind() === 'personal',
      // Acts only while the personal settings are shown, so a late call does not leave another
      // page.
      closeAppSettings: (): void => void (settingsKind() === 'personal' && showAgents()),
      /** The tab that was asked for. */
      appSettingsTab,
      appSettingsRestoreTarget,
      openAppSettings,
    };
  },
});
export const SettingsProvider = settings.provider;
export const useSettings = settings.use;
