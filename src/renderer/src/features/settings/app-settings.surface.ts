/*
 * Describes the settings modal as an overlay that is open only while its flag is set and the
 * personal settings have a placement in the window. The modal's code loads lazily.
 */
import { lazy } from 'solid-js';
import type { Surface } from '../workspace/overlays/surfaces.ts';
import { useWindowPage } from '../workspace/window-page-context.tsx';
import { useSettings } from './settings-context.tsx';

export default {
  id: 'app-settings',
  order: 70,
  useOpen: () => {
    const { appSettingsOpen } = useSettings();
    const { settingsPlacement } = useWindowPage();
    return () => appSettingsOpen() && settingsPlacement('personal') !== null;
  },
  content: lazy(async () => ({ default: (await import('./settings-modal.tsx')).SettingsModal })),
} satisfies Surface;
