import { lazy } from 'solid-js';
import type { Surface } from '../workspace/overlays/surfaces.ts';
import { useWindowPage } from '../workspace/window-page-context.tsx';
import { useServerSettings } from './server-settings-context.tsx';

export default {
  id: 'server-settings',
  order: 60,
  useOpen: () => {
    const { serverSettingsTarget } = useServerSettings();
    const { settingsPlacement } = useWindowPage();
    return () => serverSettingsTarget() !== undefined && settingsPlacement('server') !== null;
  },
  content: lazy(async () => ({ default: (await import('./server-settings-modal.tsx')).ServerSettingsModal })),
} satisfies Surface;
