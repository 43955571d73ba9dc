/*
 * Describes the settings as a page of the window. The page's code is imported only when `lazy`
 * first needs it.
 */
import { SettingsIcon } from '@tevu/ui/icon.tsx';
import { lazy } from 'solid-js';
import type { WindowPage } from '../../workspace/pages/window-pages.ts';
import { SETTINGS_PAGE } from '../../workspace/window-page-context.tsx';
import { useSettings } from '../settings-context.tsx';

export default {
  id: SETTINGS_PAGE,
  order: 90,
  title: 'app.settingsPage.title',
  icon: SettingsIcon,
  place: 'end',
  content: lazy(async () => ({ default: (await import('./settings-page.tsx')).SettingsPage })),
  // The context is read while `useRail` runs, because a later press has no component around it to
  // read from.
  useRail: () => {
    const { openAppSettings } = useSettings();
    return { open: (button) => openAppSettings(button) };
  },
} satisfies WindowPage;
